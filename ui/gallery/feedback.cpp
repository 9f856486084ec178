#include "ui/gallery/feedback.h"

#include "kit/controls/alert.h"
#include "services/app.h"

void say(const QString& title, const QString& text) {
  auto alert = make<QuilloraAlertView>(title, text);
  alert->button(tr("OK"));
  alert->show();
}
