#pragma once
// The short lists from which the user picks what a finger, the eraser end or a button of the stylus does.

#include "kit/controller.h"

class QuilloraStylusButtonActionsViewController;

struct QuilloraStylusButtonActionsViewControllerDelegate {
  virtual ~QuilloraStylusButtonActionsViewControllerDelegate() = default;
  virtual void stylusButtonControllerDidSelectAction(QuilloraStylusButtonActionsViewController&, int /*action*/) {}
};

class QuilloraStylusButtonActionsViewController : public Controller {
 public:
  enum class Kind { Button = 0, Finger = 1, Connect = 3 };
  static QStringList titles(Kind kind);  // translated; an action's number is its place

  QuilloraStylusButtonActionsViewController(Kind kind, const QString& caption, int chosen = -1);
  Delegate<QuilloraStylusButtonActionsViewControllerDelegate> delegate;

 private:
  void select(int action);
};

// What can be given an action of the user's choice.
enum class StylusPart { Finger, EraserEnd, Button1, Button2 };
Ref<QuilloraStylusButtonActionsViewController> makeActionListFor(StylusPart part);
QString captionOf(StylusPart part);
QString actionTitleOf(StylusPart part);
void setActionOf(StylusPart part, int action);  // and stores it

// Rows of a list in a popover, 200 points wide, below a caption that is as high as one of them.
void addListCaption(View& list, const QString& caption);
void addListRow(View& list, int row, const QString& title, bool chosen, std::function<void()> action);
inline constexpr double kListWidth = 200, kListRow = 36;

// As large as its view is, pointing at `source`. The content hears that it has gone by disappearing.
void presentInPopover(const Ref<Controller>& content, View& source);
void dismissPopoverOf(Controller& content);
