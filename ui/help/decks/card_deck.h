#pragma once
// Cards side by side over a darkened screen, one of them in the middle. A drag, the wheel or Return turns to the next;
// Escape or a tap beside the card puts them away. Help and promotions differ in their cards and in when they may show.

#include "kit/input/gesture.h"
#include "ui/help/decks/wheel_steps.h"

class PageControl;

class CardDeck : public View {
 public:
  using Completion = std::function<void(bool wasShown)>;
  Completion completionHandler;
  static Signal<bool>& shownChanged();  // of any deck, as it begins to come or to leave

  QString key() const { return key_; }
  const QList<Ref<View>>& views() const { return views_; }
  int currentPage() const { return page_; }
  View* previousView() const { return views_.value(page_ - 1).get(); }
  View* currentView() const { return views_.value(page_).get(); }
  View* nextView() const { return views_.value(page_ + 1).get(); }

  void animateToView(View* card);  // the previous, current or next one; none: back to the current one
  void hide() { leave(true); }
  bool wheelMoved(const Wheel& wheel) override;

 protected:
  // Among the views that a deck is made of, these tags mark those that aren't ordinary pages.
  static constexpr int kBackdropTag = -1, kCompactPageTag = -2;
  static constexpr double kSlideSeconds = 0.6;

  explicit CardDeck(QString key) : key_(std::move(key)) {}
  void layOut(View& host, const QList<Ref<View>>& parts, int firstPage);  // it is in the host then, but not yet seen
  void connectDots(PageControl& dots);
  Ref<View> controls() const { return controls_; }  // lies over the cards, and fades with the backdrop
  void fadeIn();
  void slideIn();
  void leave(bool removes);  // one that stays in its host can be shown again
  void finish();             // runs the completion, once

  virtual void subviewLoaded(View&) {}
  virtual void loaded() {}
  virtual void currentViewDidChange() {}
  virtual void dismiss() { finish(); }  // when it has left

 private:
  double spacing() const;
  void placePages(double currentX);
  void panGestureRecognized(Pan& pan);
  void bounce(View& card, double direction);

  const QString key_;
  QList<Ref<View>> views_;
  Ref<View> backgroundView_, controls_;
  int page_ = 0;
  bool turning_ = false, leaving_ = false;
  WheelSteps wheel_;
};
