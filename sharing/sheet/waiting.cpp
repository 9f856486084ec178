#include "sharing/sheet/waiting.h"

#include "kit/controls/alert.h"
#include "kit/window/window.h"
#include "services/app.h"
#include "ui/help/popups/help_popup.h"

namespace {
constexpr double kPatience = 2;  // seconds
}

Waiting::Waiting(const QString& title, const QString& text)
    : alert_(make<QuilloraAlertView>(title.isEmpty() ? tr("Processing...") : title, text)),
      task_(app().beginBackgroundTask()) {
  alert_->show();
}

Waiting Waiting::beforeQuestion() {
  Waiting waiting;
  waiting.endsWithWindow_ = true;
  return waiting;
}

void Waiting::offerCancel(std::function<void()> cancel) const {
  const auto giveUp = [cancel = std::move(cancel), task = task_] {
    cancel();
    app().endBackgroundTask(task);  // a call into a drive that hangs may never come back
  };
  loop().after(kPatience, alert_.get(), "cancel", [alert = alert_.get(), giveUp] {
    if (alert->isShown()) alert->button(tr("Cancel"), QuilloraAlertView::CancelButton, giveUp);
  });
  if (endsWithWindow_) app().willTerminate.connect(alert_.get(), "cancel", giveUp);
}

void Waiting::end() const {
  alert_->dismiss();
  app().willTerminate.disconnect(alert_.get(), "cancel");
  app().endBackgroundTask(task_);
}

void workBehind(const Waiting& waiting, std::function<std::optional<Error>()> job, std::function<void(bool)> done) {
  const auto error = std::make_shared<std::optional<Error>>();
  loop().work(
      Priority::Low, [job = std::move(job), error] { *error = job(); },
      [waiting, error, done = std::move(done)] {
        waiting.end();
        if (*error) tellError(**error);
        done(!*error);
      });
}

void showDone(const QString& icon, const QString& title, const QString& subtext) {
  constexpr double kSeconds = 1, kSecondsToRead = 2.5;
  QuilloraHelpPopup::showFeedbackInView(keyWindow()->root(), title, subtext, imageNamed(icon),
                                        subtext.isEmpty() ? kSeconds : kSecondsToRead);
}

void tellError(const Error& error) {
  if (error.code != ECANCELED) tellError(tr("Error"), tr(QString::fromStdString(error.text)));
}

void tellError(const QString& title, const QString& text, std::function<void()> whenRead) {
  const auto alert = make<QuilloraAlertView>(title, text);
  alert->button(tr("OK"));
  if (whenRead) alert->completion = [whenRead](auto&, int) { whenRead(); };
  alert->show();
}
