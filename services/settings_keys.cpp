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
      {"maker/site", Address},
      {"store/site", Address},
      {"store/app_id", Number},
      {"store/companion_id", Number},
      {"store/lookup", Address},
      {"promotion/server", Address},
      {"logging/webhookURL", Address},
      {"placeholder/address", Address},
      // clang-format on
  };
  return keys;
}
