#include "screens/gallery/feedback.h"

#include "kit/controls/alert.h"
#include "services/app.h"

void say(const QString& title, const QString& text) {
  auto alert = make<QuilloraAlertView>(title, text);
  alert->button(tr("OK"));
  alert->show();
}

void askToOpenTooLarge(std::function<void()> open) {
  auto question =
      make<QuilloraAlertView>(tr("This drawing needs more memory than this computer has."),
                              tr("The computer may become slow, or end Quillora. The drawing itself stays as it is."));
  question->button(tr("Cancel"), QuilloraAlertView::CancelButton);
  question->button(tr("Open all the same"), QuilloraAlertView::Normal, std::move(open));
  question->show();
}
