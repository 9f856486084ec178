#pragma once
// What the application shows over its screens by itself: the splash, requests for a review, a promotion.

#include <functional>

#include "services/base.h"

class ShellBridge : public Object {
 public:
  static ShellBridge& shared();

  void setupAppDelegate();  // once, before anything is reported
  void showSplashViewController(std::function<void()> completion = {});
  void showReview();  // a drawing has been opened from the gallery
  void showAdView();  // the gallery has come on screen

  bool hasSplashDismissed = false;  // from the first tap on Continue
};
