#include "app/prompts/review.h"

#include "app/prompts/leave_review.h"
#include "app/prompts/prompt_views.h"
#include "kit/controls/alert.h"
#include "services/analytics/app_configuration.h"
#include "services/analytics/data_analytics.h"
#include "services/app.h"
#include "services/bundle_info.h"
#include "ui/common/helpers/controllers.h"
#include "ui/preferences/panel/maker_links.h"

namespace {

const QString kEdits = "edits_counter", kRatings = "rating_counter", kAnswered = "no_review_tapped";
const QString kAskedInVersion = "rating_asked_in_version";
constexpr qint64 kStandardRatingMultiple = 5;

void sendEvent(const QString& name) { KWDataAnalytics::shared().sendEvent(name); }

// A desktop has no prompt of its own that would see to it that nobody is asked too often.
void askOncePerVersion() {
  if (app().defaults.stringForKey(kAskedInVersion) == versionNumber(app().bundle)) return;
  app().defaults.set(kAskedInVersion, versionNumber(app().bundle));
  make<QuilloraAlertView>(tr("Do you enjoy Quillora?"), tr("A few words from you help others to find it."))
      ->button(tr("Not now"), QuilloraAlertView::CancelButton)
      .button(tr("Rate Quillora"), QuilloraAlertView::Normal, [] { openPage(reviewPage()); })
      .show();
}

}  // namespace

void Review::show() {
  if (reviewPage().isEmpty()) return;
  if (app().defaults.boolForKey(kAnswered)) {
    sendEvent("not_showing_no_review_tapped");
    return Ratings(kRatings).countAndRequest();
  }
  const qint64 edits = app().defaults.integerForKey(kEdits) + 1;
  app().defaults.set(kEdits, edits);
  ConfigurationManager::shared().get(false, [edits](const std::optional<AppConfiguration>& configuration) {
    const auto multiple = configuration.value_or(AppConfiguration()).leaveReviewMultiple;
    const bool isDue = multiple && isMultiple(edits, *multiple);
    sendEvent(isDue ? "ce_counter_multiple" : "ce_counter_not_multiple");
    if (isDue)
      presentLeaveReview();
    else
      Ratings(kRatings).countAndRequest();
  });
}

void Review::setNoReviewTapped() { app().defaults.set(kAnswered, true); }

void Review::reset() {
  for (const QString& key : {kAnswered, kEdits, kRatings, kAskedInVersion}) app().defaults.remove(key);
}

void Review::presentLeaveReview() {
  sendEvent("ce_will_present_ask_review_popup");
  presentDissolving(make<LeaveReviewViewController>(), Presentation::FormSheet);
}

qint64 Ratings::count() const { return app().defaults.integerForKey(key_); }

void Ratings::countAndRequest() const {
  app().defaults.set(key_, count() + 1);
  ConfigurationManager::shared().get(false, [counted = count()](const std::optional<AppConfiguration>& fetched) {
    const AppConfiguration configuration = fetched.value_or(AppConfiguration());
    if (isMultiple(counted, configuration.ratingMultiple.value_or(kStandardRatingMultiple))) requestSystemReview();
  });
}

void Ratings::requestSystemReview() {
  sendEvent("ce_showing_rating_alert");
  askOncePerVersion();
  showTestAlertIfNeeded();
}

void Ratings::showTestAlertIfNeeded() {
  ConfigurationManager::shared().get(false, [](const std::optional<AppConfiguration>& configuration) {
    if (configuration && configuration->isTestMode()) showAlert("Showing rating alert", {}, tr("Ok"));
  });
}
