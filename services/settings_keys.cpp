#include "services/settings.h"

// Each has its row in docs/settings.md.
const std::vector<SettingKey>& settingKeys() {
  using enum SettingKind;
  static const std::vector<SettingKey> keys{
      // clang-format off
      {"cloud/folder", Path},
      {"photos/folder", Path},
      {"records/database", Text},
      {"records/certificate", Path},
      {"community/licence_host", Address},
      {"contest/server", Address},
      {"stylus/pen_page", Address},
      {"stylus/adonit_support", Address},
      {"stylus/adonit_help", Address},
      {"stylus/wacom_support", Address},
      {"stylus/wacom_help", Address},
      {"store/site", Address},
      {"store/app_id", Number},
      {"store/companion_id", Number},
      {"store/lookup", Address},
      {"promotion/server", Address},
      {"maker/site", Address},
      {"maker/facebook", Address},
      {"maker/instagram", Address},
      {"maker/contact", Text},
      {"maker/support", Text},
      {"maker/faq", Address},
      {"maker/terms", Address},
      {"maker/policy", Address},
      {"configuration/server", Address},
      {"configuration/document", Text},
      {"analytics/address", Address},
      {"push/server", Address},
      {"push/link_hosts", Text},
      {"logging/webhookURL", Address},
      {"placeholder/address", Address},
      // clang-format on
  };
  return keys;
}
