#include "ui/tools/brushes/brush_settings.h"

#include <cmath>

#include "services/app.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/play_audio.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/preset_tip.h"

namespace {
const QString kSettings = "Settings", kVersion = "SettingsVersion", kContrastIsSound = "SettingsContrastIsSound";
constexpr double kCurrentVersion = 2.0;
constexpr double kBeforeFirstLine = 0.22;  // seconds; tab and box have come to rest
constexpr double kBetweenSteps = 0.02;     // a frame has its turn
constexpr float kPixelSteps = 7.99f;       // doublings along the size slider
constexpr BrushRecord kDefaults;

float share(const QVariant& value, float otherwise) {
  bool isNumber = false;
  const float number = value.toFloat(&isNumber);
  return isNumber && std::isfinite(number) ? std::clamp(number, 0.0f, 1.0f) : otherwise;
}

// A tool is chosen a moment before it is used: time enough for what its first line would have to wait for.
void rehearse(double delay, int programs) {
  loop().after(delay, toolHost()->quilloraView(), "getReady", [programs] {
    if (app().inBackground()) return;
    if (const int next = Engine_Rehearse(programs)) rehearse(kBetweenSteps, next);
  });
}

void makeLayersAndRehearse(double waited = 0) {
  loop().after(kBetweenSteps, toolHost()->quilloraView(), "getReady", [waited] {
    if (app().inBackground()) return;
    if (Engine_MakeNextSurface()) return makeLayersAndRehearse(waited + kBetweenSteps);
    rehearse(std::max(kBeforeFirstLine - waited, kBetweenSteps), 1);
  });
}
}  // namespace

float pixelWidthOfSize(float size) {
  // The small addition keeps 2, 4, 8 … what they were when they were stored as single-precision logarithms.
  return std::exp2(std::floor(size * kPixelSteps + 0.0001f)) / 2;
}

float sizeOfPixelWidth(float width) { return std::log2(std::max(width, 0.5f) * 2) / kPixelSteps; }

QuilloraSettings::QuilloraSettings() {
  if (app().defaults.doubleForKey(kVersion) != kCurrentVersion) return;
  const QVariantMap kept = app().defaults.value(kSettings).toMap();
  for (const auto [key, record] : kept.asKeyValueRange())
    if (const QVariantList list = record.toList(); list.size() > Size) settings_[key] = list;
  if (!app().defaults.boolForKey(kContrastIsSound)) giveContrastBack();
}

// Brushes with a mask once lost theirs when they were first taken up on a locked layer, or while the bar erased.
void QuilloraSettings::giveContrastBack() {
  for (auto&& [key, record] : settings_.asKeyValueRange()) {
    if (record.size() <= Contrast || contrastForPreset(key) != 0) continue;
    if (const auto own = attributesOfElement(key, u"Dual")) record[Contrast] = own->value("alphaModeLevel").toFloat();
  }
}

std::shared_ptr<QuilloraSettings> QuilloraSettings::sharedSettings() {
  struct Shared {
    std::shared_ptr<QuilloraSettings> settings = std::make_shared<QuilloraSettings>();
  };
  return app().shared<Shared>().settings;
}

HostMethods QuilloraSettings::hostMethods() { return {{"onPresetLoaded", this, &QuilloraSettings::onPresetLoaded}}; }

// --- Reading ---------------------------------------------------------------------------------------------------------

QuilloraSettings::Key QuilloraSettings::presetIsFill() {
  const PresetName preset = currentPresetName();
  Key key{preset.path(), preset.bare == "fill", toolOf(preset).hasCells};
  if (!key.fill) return key;
  const QuilloraView* canvas = toolHost()->quilloraView();
  if (canvas && !canvas->filling.grains.isEmpty())
    key.text = "xmls/" + QString::number(canvas->filling.rotation, 'f', 6) + "." + canvas->filling.grains.first();
  if (!isFill(key.text)) sharedSettings()->fillKeys_ << key.text;
  return key;
}

float QuilloraSettings::opacityForPreset(const QString& key) const {
  return share(stored(key, Opacity), kDefaults.opacity);
}

float QuilloraSettings::sizeForPreset(const QString& key) const { return share(stored(key, Size), kDefaults.size); }

float QuilloraSettings::textureForPreset(const QString& key) const {
  return share(stored(key, Texture), kDefaults.texture);
}

float QuilloraSettings::contrastForPreset(const QString& key) const {
  return share(stored(key, Contrast), kDefaults.contrast);
}

float QuilloraSettings::pressureTextureForPreset(const QString& key) const {
  return share(stored(key, PressureTexture), kDefaults.texture);
}

bool QuilloraSettings::colorBlendingForPreset(const QString& key) const {
  if (const QVariant value = stored(key, ColorBlending); value.isValid()) return value.toBool();
  return toolOf(PresetName::fromFile(key)).blendsColors;
}

bool QuilloraSettings::isTextureEnabledForPreset(const QString& key) const {
  const QVariant value = stored(key, TextureEnabled);
  return value.isValid() ? value.toBool() : kDefaults.textureEnabled;
}

BrushRecord QuilloraSettings::record(const QString& key) const {
  return {opacityForPreset(key),  sizeForPreset(key),          textureForPreset(key),
          contrastForPreset(key), colorBlendingForPreset(key), isTextureEnabledForPreset(key)};
}

// --- Writing ---------------------------------------------------------------------------------------------------------

void QuilloraSettings::set(const BrushRecord& record, const QString& key) {
  const float pressureTexture = record.texture;  // has no control of its own
  settings_[key] = {record.opacity,  record.size,          record.texture,       record.contrast,
                    pressureTexture, record.colorBlending, record.textureEnabled};
  if (const Key current = presetIsFill(); current.text == key) apply(record, current);
  notifyWithUserInfo({{"preset", key},
                      {"opacity", record.opacity},
                      {"size", record.size},
                      {"texture", record.texture},
                      {"pressure-texture", pressureTextureForPreset(key)},
                      {"contrast", record.contrast},
                      {"color-blending", record.colorBlending},
                      {"texture-enabled", record.textureEnabled}});
}

void QuilloraSettings::apply(const BrushRecord& record, const Key& key) {
  QuilloraView* canvas = toolHost()->quilloraView();
  if (key.fill && canvas) {
    canvas->filling.opacity = record.opacity;
    canvas->filling.scale = record.size;
  } else {
    Engine_SetOpacity(record.opacity);
    Engine_SetSize(key.pixel ? pixelWidthOfSize(record.size) : record.size);
  }
  toolHost()->setSelectedPresetWidth(record.size);
  toolHost()->setSelectedPresetOpacity(record.opacity);
  Engine_SetTextureEnabled(record.textureEnabled);
  Engine_SetTexture(record.texture);
  Engine_SetContrast(record.contrast);
  Engine_SetColorBlending(record.colorBlending);
}

void QuilloraSettings::synchronize() {
  QVariantMap kept;
  for (const auto [key, record] : settings_.asKeyValueRange()) kept[key] = record;
  app().defaults.set(kVersion, kCurrentVersion);
  app().defaults.set(kSettings, kept);
  app().defaults.set(kContrastIsSound, true);
}

void QuilloraSettings::setCompositingMode(ToolCompositing mode) {
  compositingMode_ = mode;
  notifyWithUserInfo({{"blending", int(mode)}});
}

void QuilloraSettings::notifyWithUserInfo(const QVariantMap& info) { app().notices.post({kDidChange, {}, info}); }

// --- A preset has been loaded ----------------------------------------------------------------------------------------

void QuilloraSettings::onPresetLoaded(bool loaded, float, float layerOpacity, float size, int, bool driedPaint) {
  if (!loaded) return toolHost()->cantCompletePresetLoading();
  lastReport_ = {.loaded = true, .opacity = layerOpacity, .size = size};
  setup(lastReport_);
  if (driedPaint) playAudio("swipe 02", "aiff");
  toolHost()->onPresetLoaded(lastReport_);
  makeLayersAndRehearse();
}

void QuilloraSettings::setup(const PresetReport& report) {
  if (!report.loaded) return;  // zeros would be kept for ever
  const Key key = presetIsFill();
  const auto lacks = [&](Place place) { return !stored(key.text, place).isValid(); };
  const QuilloraView* canvas = toolHost()->quilloraView();

  BrushRecord settings = record(key.text);
  if (key.fill && canvas && (lacks(Opacity) || key.text.endsWith("fill.xml"))) {
    settings.opacity = canvas->filling.opacity;
    settings.size = canvas->filling.scale;
  } else if (lacks(Opacity)) {
    settings.opacity = share(report.opacity, kDefaults.opacity);
    settings.size = key.pixel ? sizeOfPixelWidth(Engine_GetSize()) : share(report.size, kDefaults.size);
  }
  if (lacks(Texture) && Engine_HasTexture()) settings.texture = share(Engine_GetTexture(), kDefaults.texture);
  if (lacks(Contrast)) settings.contrast = share(Engine_GetContrast(), kDefaults.contrast);
  if (lacks(TextureEnabled)) settings.textureEnabled = Engine_HasTexture();
  set(settings, key.text);
  synchronize();
  Engine_SetStrokeCompositingMode(int(compositingMode_));
}
