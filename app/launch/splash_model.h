#pragma once
// The logic of the splash: the tasks of the launch, and the way through the pages of the first start.

#include "services/analytics/app_configuration.h"

class SplashViewController;

class SplashViewModel : public Object {
 public:
  enum class Step { Splash, Onboarding1, Onboarding2, Onboarding3 };
  explicit SplashViewModel(SplashViewController& controller) : controller_(controller) {}

  void start();
  void continueTapped();
  void reset();  // test mode: as if this were the first start

 private:
  void runLaunchTasks();
  void finishLaunchTasks(const std::optional<AppConfiguration>& configuration);
  void showFirstOnboardingPage();

  SplashViewController& controller_;  // which owns it
  Step currentStep_ = Step::Splash;
  bool wasTapped_ = false;
};
