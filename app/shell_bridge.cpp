#include "app/shell_bridge.h"

#include "app/launch/app_data.h"
#include "app/launch/splash_screen.h"
#include "app/prompts/popup_ad.h"
#include "app/prompts/prompt_views.h"
#include "app/prompts/review.h"
#include "services/analytics/app_configuration.h"
#include "services/analytics/data_analytics.h"

namespace {
const QString kAdCounter = "show_quillora_ad_counter_key";
constexpr double kReviewDelay = 1;  // seconds
}  // namespace

ShellBridge& ShellBridge::shared() { return app().shared<ShellBridge>(); }

void ShellBridge::setupAppDelegate() {
  KWDataAnalytics& analytics = KWDataAnalytics::shared();
  analytics.setUserProperty("cp_session_count", app().defaults.integerForKey("sessionCount") + 1);
  analytics.sendEvent("ce_session_start");
}

void ShellBridge::showSplashViewController(std::function<void()> completion) {
  presentOnTop(make<SplashViewController>(std::move(completion)), Presentation::OverFullScreen, false);
}

void ShellBridge::showReview() { loop().after(kReviewDelay, this, "review", Review::show); }

void ShellBridge::showAdView() {
  const qint64 multiple = ConfigurationManager::shared().quilloraAdMultiple();
  if (!hasSplashDismissed || AppData::didSeeQuilloraAd() || app().device.isPhone()) return;
  if (multiple == 0 || PopupAdView::quilloraPage().isEmpty()) return;
  const qint64 count = app().defaults.integerForKey(kAdCounter) + 1;
  app().defaults.set(kAdCounter, count);
  if (!isMultiple(count, multiple)) return;
  loop().after(0, this, "promotion",
               [] { presentDissolving(make<PopupAdView>(AppData::setDidSeeQuilloraAd), Presentation::FullScreen); });
}
