#pragma once
// The application's small card, for a question before a drawing is shared. It can also be swiped away to the left.

#include "ui/common/widgets/dialog.h"

class Pan;
class QuilloraShareDialogViewController;

struct QuilloraShareDialogViewControllerDelegate {
  using Card = QuilloraShareDialogViewController;
  virtual ~QuilloraShareDialogViewControllerDelegate() = default;
  // Either way the delegate hides the card.
  virtual void shareDialogCancelledByUser(Card&) {}
  virtual void shareDialogAcceptedByUser(Card&) {}
  virtual void shareDialogDidSelect(Card&, qint64 /*tag*/) {}
  virtual void shareDialogDidUnselect(Card&, qint64 /*tag*/) {}
  virtual void shareDialogDidEditTextField(Card&, qint64 /*tag*/, const QString& /*text*/) {}
};

class QuilloraShareDialogViewController : public QuilloraDialogViewController,
                                          public QuilloraDialogViewControllerDelegate {
 public:
  QuilloraShareDialogViewController(const QString& title, const QString& text, DialogStyle style,
                                    DialogAlignment alignment = DialogAlignment::Center, int margin = 0);
  Delegate<QuilloraShareDialogViewControllerDelegate> shareDelegate;
  View& dialogView() { return panel(); }

 private:
  using Dialog = QuilloraDialogViewController;
  void panGestureRecognizerAction(Pan& pan);
  void moveCardTo(double x) { panel().setCenter({x + panel().width() / 2, panel().center().y()}); }

  void dialogCancelledByUser(Dialog&) override { shareDelegate->shareDialogCancelledByUser(*this); }
  void dialogAcceptedByUser(Dialog&) override { shareDelegate->shareDialogAcceptedByUser(*this); }
  void dialogDidSelect(Dialog&, qint64 tag) override { shareDelegate->shareDialogDidSelect(*this, tag); }
  void dialogDidUnselect(Dialog&, qint64 tag) override { shareDelegate->shareDialogDidUnselect(*this, tag); }
  void dialogDidEditTextField(Dialog&, qint64 tag, const QString& text) override {
    shareDelegate->shareDialogDidEditTextField(*this, tag, text);
  }

  double restingX_;
};
