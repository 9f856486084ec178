#pragma once
// Hints and toasts. Everything goes by a help key that the screen chooses: it asks the gate, and shows in the gate's
// completion. The show operations themselves never count and never refuse. Texts are given translated.
//
//   QuilloraHelpPopup::showHelpForKey("QuilloraDryHelp", 3, [&](qint64) {
//     QuilloraHelpPopup::showArrowBoxHelpForKey("QuilloraDryHelp", *button, view(), Arrow::Left, {8, 0}, tr("…"));
//   });
//
// A Stage starts with all hints used up, unless its setup says `.hints = true`.

#include "kit/view.h"
#include "ui/help/popups/arrow_layout.h"

enum class HelpStyle { Blue, Plain };  // blue says what to try, plain what happened

class QuilloraHelpPopup : public Object {
 public:
  using Action = std::function<void()>;
  using Completion = std::function<void(qint64 displayCount)>;
  static constexpr qint64 kUnlimited = -1;  // as a maximum: until the hint is tapped or disabled
  static constexpr double kStays = -1;      // as a display time: until it is tapped or dismissed

  // The gate. Answers whether the completion ran. Afterwards the key's views go on a tap or after ten seconds; who
  // wants it otherwise sets the dismiss mode when the gate has returned.
  static bool showHelpForKey(const QString& key, qint64 maxCount, const Completion& completion);
  static bool showNewHelp(bool whatsNew, const QString& key, qint64 maxCount, const Completion& completion);
  static void disableHelpForKey(const QString& key);
  static void enableHelpForKey(const QString& key);
  static qint64 helpKeydisplayCount(const QString& key);
  static bool helpKeyIsDisabled(const QString& key);
  static void checkHelpAvailable();  // once at launch, before "sessionCount" grows
  static int compareVersion(const QString& version, const QString& other);

  // The registry.
  static QuilloraHelpPopup* helpPopupForKey(const QString& key);
  static void addHelpPopup(Ref<QuilloraHelpPopup> popup, const QString& key);
  static bool isHelpPopupDisplayeForKey(const QString& key);
  static QList<QRectF> placesOfHintsIn(const View& container);  // of those with an arrow, from the top

  static void dismissHelpForKey(const QString& key, bool animated);
  static void dismissAllHelpAnimated(bool animated);
  static void setDismissModeForKeyWithTap(const QString& key, bool tap, double displayTime);
  static void setDismissModeForKeyWithAction(const QString& key, Action afterTap, double displayTime);
  static void setPassThrough(bool passThrough, const QString& key);  // touches reach what lies below its views

  // Hints. An exclusive one takes the place of the key's other views.
  // The arrow's tip stands `offset` away from the point; the direction gives way to the container's edges.
  static void showArrowBoxHelpForKey(const QString& key, View& container, QPointF point, Arrow direction, double offset,
                                     const QString& title, bool exclusive = true);
  // At a side of the target, moved by `offset`. With an action, the box has a help button.
  static void showArrowBoxHelpForKey(const QString& key, View& target, View& container, Arrow direction, QPointF offset,
                                     const QString& title, Action action = {}, bool exclusive = true);
  // The same in the target's superview.
  static void showArrowBoxHelpForKey(const QString& key, View& target, Arrow direction, QPointF offset,
                                     const QString& title, Action action = {}, bool exclusive = true);
  static void showCircleHelpForKey(const QString& key, View& container, QPointF point, bool exclusive = true);
  static void showBoxHelpForKey(const QString& key, View& target, Arrow direction, const QString& title,
                                bool exclusive = true);
  static void showInfoBoxForKey(const QString& key, View& container, bool exclusive = true);

  // Cards. Subtext, icon and action may be empty. One at a time stands at the top, and one at the bottom.
  static void showCenteredOverlayForKey(const QString& key, HelpStyle style, View& container, const QString& title,
                                        const QString& subtext, const Image& icon, double displayTime,
                                        Action action = {});
  static void showAlertForKey(const QString& key, HelpStyle style, View& container, const QString& title,
                              const Image& icon, double displayTime, const QString& actionTitle1, Action action1,
                              const QString& actionTitle2 = {}, Action action2 = {});
  static void showBottomCenteredBlurredBackgroundOverlayForKey(const QString& key, View& container,
                                                               const QString& title, const QString& subtext,
                                                               const Image& icon, double displayTime,
                                                               Action action = {});
  // The toast: says what has just happened, and takes no touch.
  static void showFeedbackInView(View& container, const QString& title, const QString& subtext = {},
                                 const Image& icon = {}, double displayTime = 0.3);

  static QColor helpBlueColor();

  // One popup: the views of one key.
  QString key;
  bool dismissOnTap = true;
  double fadeOutTime = 0.3;
  const QList<Ref<View>>& helpViews() const { return helpViews_; }
  void dismissAllHelpViewAnimated(bool animated);
  void fadeOutAllHelpViews(double duration);
  void setDismissTimer(double seconds);  // 0 or less: none
  void setPassThrough(bool passThrough);
  void quilloraHelpPopupControlWasTouched();

 private:
  static QuilloraHelpPopup& registered(const QString& key);
  static QuilloraHelpPopup& readyToShow(const QString& key, bool exclusive);
  void addHelpView(Ref<class QuilloraHelpPopupControl> view, View& container, bool fadeIn = true);
  void addCard(Ref<class QuilloraHelpPopupControl> card, View& container, double displayTime);

  QList<Ref<View>> helpViews_;
  Action dismissHandler_;
};
