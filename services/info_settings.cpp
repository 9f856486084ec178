#include "services/info_settings.h"

#include <algorithm>

#include "services/app.h"
#include "services/plist.h"

namespace {

using Settings = QuilloraInfoSettings;

constexpr float kLeastPressureRange = 5;  // percent

constexpr std::pair<const char*, bool Settings::*> kSwitches[] = {
    {"QuilloraInfoPlayAudio", &Settings::playAudio},
    {"QuilloraInfoButtonBackground", &Settings::buttonBackground},
    {"QuilloraInfoUndoRedo", &Settings::undoRedoButtons},
    {"QuilloraInfoUndoTap", &Settings::undoTap},
    {"QuilloraInfoEnableSwipeToUndo", &Settings::enableSwipeToUndo},
    {"QuilloraInfoLineTrigger", &Settings::lineTrigger},
    {"QuilloraInfoRuler45", &Settings::ruler45},
    {"QuilloraInfo3DTouch", &Settings::touch3D},
    {"QuilloraInfoSmartBorders", &Settings::smartBorders},
    {"QuilloraInfoEnableColoringBooks", &Settings::enableColoringBooks},
    {"QuilloraInfoBackupToPhotos", &Settings::backupToPhotos},
    {"QuilloraInfoEnableColorEyedropper", &Settings::enableColorEyedropper},
    {"QuilloraInfoAutoSave", &Settings::autoSave},
    {"QuilloraInfoDisplayColorMix", &Settings::displayColorMix},
    {"QuilloraInfoCanvasHelp", &Settings::canvasHelp},
    {"QuilloraInfoEnableColorByTool", &Settings::enableColorByTool},
    {"QuilloraInfoSwipeToDisplayLayers", &Settings::swipeToDisplayLayers},
    {"QuilloraInfoAlwaysDisplayColorsTool", &Settings::alwaysDisplayColorsTool},
    {"QuilloraInfoEnable3DTools", &Settings::enable3DTools},
    {"hideStylusButton", &Settings::stylusButtonHidden},
};

constexpr std::pair<const char*, int Settings::*> kChoices[] = {
    {"QuilloraInfoLegacyShare", &Settings::legacyShare},
    {"QuilloraInfoConnectedStylus", &Settings::connectedStylus},
    {"QuilloraInfoFingerAction", &Settings::fingerAction},
    {"QuilloraInfoEraserAction", &Settings::eraserAction},
    {"QuilloraInfoButton1Action", &Settings::button1Action},
    {"QuilloraInfoButton2Action", &Settings::button2Action},
};

constexpr std::pair<const char*, float Settings::*> kAmounts[] = {
    {"QuilloraInfoMinimumPressure", &Settings::minimumPressure},
    {"QuilloraInfoMaximumPressure", &Settings::maximumPressure},
    {"QuilloraInfoPressureGamma", &Settings::pressureGamma},
    {"QuilloraInfoToolSoundVolume", &Settings::toolSoundVolume},
};

constexpr const char *kAutoHide = "QuilloraInfoEnableAutoHide", *kAutoHideOnTablet = "QuilloraInfoEnableAutoHide~ipad";

QVariant preference(App& app, const QString& key) {
  if (QVariant stored = app.defaults.value(key); stored.isValid()) return stored;
  QVariant shipped = readPlistFile(app.bundle.path("com.morvane.quillorapro", "plist")).toMap().value(key);
  if (!shipped.isValid()) qWarning("The defaults list has no value for %s", qPrintable(key));
  app.defaults.set(key, shipped);
  return shipped;
}

}  // namespace

bool getBoolPreferenceForKey(App& app, const QString& key) { return preference(app, key).toBool(); }
float getFloatPreferenceForKey(App& app, const QString& key) { return preference(app, key).toFloat(); }

void QuilloraInfoSettings::read(App& app) {
  for (auto [key, field] : kSwitches) this->*field = getBoolPreferenceForKey(app, key);
  for (auto [key, field] : kChoices) this->*field = preference(app, key).toInt();
  for (auto [key, field] : kAmounts) this->*field = getFloatPreferenceForKey(app, key);
  enableAutoHide = getBoolPreferenceForKey(app, app.device.isPhone() ? kAutoHide : kAutoHideOnTablet);

  undoTap |= !undoRedoButtons;  // one way to undo must be left
  if (minimumPressure + kLeastPressureRange > maximumPressure) {
    if (minimumPressure < kLeastPressureRange)
      maximumPressure = minimumPressure + kLeastPressureRange;
    else
      minimumPressure = maximumPressure - kLeastPressureRange;
  }
}

bool QuilloraInfoSettings::isRead(const QString& key) {
  const auto holds = [&](const auto& rows) {
    return std::any_of(std::begin(rows), std::end(rows), [&](const auto& row) { return key == row.first; });
  };
  return holds(kSwitches) || holds(kChoices) || holds(kAmounts) || key == kAutoHide || key == kAutoHideOnTablet;
}

QuilloraInfoSettings& QuilloraInfoSettings::shared() { return app().shared<QuilloraInfoSettings>(); }

Signal<const QuilloraInfoSettings&>& QuilloraInfoSettings::changed() {
  return app().shared<Signal<const QuilloraInfoSettings&>>();
}
