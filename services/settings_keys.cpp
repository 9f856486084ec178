#include "services/settings.h"

// Each has its row in docs/settings.md.
const std::vector<SettingKey>& settingKeys() {
  using enum SettingKind;
  static const std::vector<SettingKey> keys{
      // clang-format off
      {"photos/folder", Path},
      {"records/database", Text},
      {"records/certificate", Path},
      {"community/licence_host", Address},
      {"contest/server", Address},
      // clang-format on
  };
  return keys;
}
