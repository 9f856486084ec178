#include "app/launch/splash_model.h"

#include "app/launch/app_data.h"
#include "app/launch/splash_screen.h"
#include "app/prompts/review.h"
#include "app/shell_bridge.h"
#include "services/analytics/data_analytics.h"
#include "services/analytics/log_config.h"
#include "services/bundle_info.h"
#include "services/haptics.h"

namespace {

// Seconds. The tasks go on afterwards, but nobody waits for a keyring or a network in order to draw.
constexpr double kLongestWait = 0.7;

void checkPreviousInstallation() {
  auto& analytics = KWDataAnalytics::shared();
  if (!analytics.keychainID().isEmpty() && !analytics.didCheckIfHadPreviousVersion())
    analytics.sendEvent("ce_user_installed_before_has_keychain");
  analytics.setDidCheckIfHadPreviousVersion();
  analytics.installInfo();  // afterwards, as it makes the identifier
}

QString summaryOf(const AppConfiguration& configuration) {
  auto number = [](std::optional<qint64> value) { return value ? QString::number(*value) : "–"; };
  return QStringList{versionAndBuild(app().bundle) + ", logs: " + rawValue(KWLogConfig::slackType()),
                     "user " + KWDataAnalytics::shared().userID(),
                     QString("rating %1, review %2, promotion %3")
                         .arg(number(configuration.ratingMultiple), number(configuration.leaveReviewMultiple),
                              number(configuration.quilloraAdMutiple))}
      .join('\n');
}

}  // namespace

void SplashViewModel::start() {
  loop().after(kLongestWait, this, "wait", [this] { finishLaunchTasks({}); });
  loop().after(0, this, "tasks", [this] { runLaunchTasks(); });
}

// They outlive the screen, if the user is quicker.
void SplashViewModel::runLaunchTasks() {
  KWDataAnalytics::shared().readKeychain([self = Weak<SplashViewModel>(this)] {
    checkPreviousInstallation();
    ConfigurationManager::shared().get(false, [self](const std::optional<AppConfiguration>& configuration) {
      const QString logsType = configuration.value_or(AppConfiguration()).logsType.value_or("logs");
      KWLogConfig::configure(slackTypeFromRemoteValue(logsType), KWDataAnalytics::shared().userID());
      if (self) self->finishLaunchTasks(configuration);
    });
  });
}

void SplashViewModel::finishLaunchTasks(const std::optional<AppConfiguration>& configuration) {
  controller_.setContinueHidden(false);
  if (configuration && configuration->isTestMode() && !wasTapped_) controller_.showTestViews(summaryOf(*configuration));
}

void SplashViewModel::continueTapped() {
  ShellBridge::shared().hasSplashDismissed = true;
  if (!std::exchange(wasTapped_, true)) controller_.setTestViewsHidden(true);
  playImpact();
  if (currentStep_ == Step::Onboarding3) AppData::setDidSeeOnboarding();
  if (AppData::didSeeOnboarding()) return controller_.finish();
  currentStep_ = Step(int(currentStep_) + 1);
  if (currentStep_ != Step::Onboarding1) return controller_.showPage(int(currentStep_));
  controller_.fadeOutSplashTexts([self = Weak<SplashViewModel>(this)] {
    if (self) self->showFirstOnboardingPage();
  });
}

void SplashViewModel::showFirstOnboardingPage() {
  if (currentStep_ == Step::Onboarding1) controller_.showPage(1);  // a quick hand is further already
  loop().after(0.2, this, "page", [this] {
    controller_.setOnboardingTextsVisible(true);
    controller_.fadeInOnboardingContent();
  });
}

void SplashViewModel::reset() {
  Review::reset();
  KWDataAnalytics::shared().resetIdentity();
  AppData::clear();
  start();
}
