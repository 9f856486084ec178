#pragma once
// What the user has been shown once, and needn't see again.

#include "services/app.h"

struct AppData {
  static bool didSeeOnboarding() { return app().defaults.boolForKey("didSeeOnboarding"); }
  static void setDidSeeOnboarding() { app().defaults.set("didSeeOnboarding", true); }
  static bool didSeeQuilloraAd() { return app().defaults.boolForKey("didSeeQuilloraAd"); }
  static void setDidSeeQuilloraAd() { app().defaults.set("didSeeQuilloraAd", true); }
  static void clear() {
    for (const char* key : {"didSeeOnboarding", "didSeeQuilloraAd", "firstInstallDate"}) app().defaults.remove(key);
  }
};
