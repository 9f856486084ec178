#pragma once
// The bar at the foot of the gallery. It shows what can be done now; deleting and moving take two steps: choose the
// action, tick drawings, confirm. What it does is the delegate's business.

#include <QStringList>

#include "kit/controller.h"
#include "ui/common/button.h"

class QuilloraDeskToolbarController;

struct QuilloraMultiSelectingDelegate {
  virtual ~QuilloraMultiSelectingDelegate() = default;
  // False: nothing starts; the gallery may have acted by itself.
  virtual bool multiSelectingShouldActivateActionType(QuilloraDeskToolbarController&, int) { return true; }
  virtual void multiSelectingExecuteActionType(QuilloraDeskToolbarController&, int, std::function<void(bool)>) {}
  virtual void multiSelectingDidActivate(QuilloraDeskToolbarController&, bool) {}
  virtual void multiSelectingDidCancelAction(QuilloraDeskToolbarController&) {}
};

class QuilloraDeskToolbarController : public Controller {
 public:
  enum Action { Delete = 1, Move = 2, Share = 4, Import = 8, Help = 16, Hide = 32 };
  Delegate<QuilloraMultiSelectingDelegate> delegate;
  bool twoStepsActionEnabled = false;
  QStringList selectedItems;  // packages, so that a refresh in between can't mix drawings up

  // On the way from one set of actions to another: those in both move to their places, the others fade.
  void showActionTypesWithPercentage(int from, int to, double percent);
  void showActionTypesAnimated(int mask, bool animated);
  void cancelCurrentAction();
  bool selectionActive() const { return selectionActive_; }
  void selectionDidChange();  // nothing can be confirmed while nothing is ticked
  // While a target folder is chosen there is only the way back.
  void setUserInteractionEnabled(bool enabled);
  static QString titleForActionType(int action);  // of the button that confirms
  DrawingPimmButton* buttonFor(int action) const;

  void loadView() override;

 private:
  void startAction(int action);
  void showActionType(int action);
  void executeAction();
  void activateSelection(bool active);
  void hideActionViewAnimated();
  QPointF placeOf(int action, int mask) const;
  std::map<int, Ref<DrawingPimmButton>> buttons_;
  Ref<View> row_, actionView_;
  Ref<DrawingPimmButton> actionButton_, backButton_;
  Ref<Label> title_;
  bool selectionActive_ = false;
  int actionType_ = 0, shown_ = 0;
};
