#include "ui/tools/brush_settings.h"

#include <cmath>

#include "services/app.h"
#include "services/info_settings.h"
#include "ui/canvas/quillora_view.h"
#include "ui/tools/host.h"

namespace {
const QString kSettings = "Settings", kVersion = "SettingsVersion";
constexpr double kCurrentVersion = 2.0;
constexpr double kBeforeFirstLine = 0.1;  // seconds

QVariantList toList(const BrushRecord& r) {
  // The fifth place once was the texture under pressure; it always equals the texture.
  return {r.opacity, r.size, r.texture, r.contrast, r.texture, r.colorBlending, r.textureEnabled};
}

float sane(float value, float otherwise) { return std::isfinite(value) ? std::clamp(value, 0.0f, 1.0f) : otherwise; }
}  // namespace

bool takesInkBlending(const QString& tool) {
  return !QStringList{"eraser", "smudge", "pixelator", "cutter"}.contains(tool);
}

QuilloraSettings::QuilloraSettings() {
  if (app().defaults.doubleForKey(kVersion) != kCurrentVersion) return;
  const QVariantMap stored = app().defaults.value(kSettings).toMap();
  for (auto entry = stored.begin(); entry != stored.end(); ++entry)
    if (QVariantList list = entry->toList(); list.size() > 1) records_[entry.key()] = list;
}

std::shared_ptr<QuilloraSettings> QuilloraSettings::sharedSettings() {
  struct Place {
    std::shared_ptr<QuilloraSettings> settings = std::make_shared<QuilloraSettings>();
  };
  return app().shared<Place>().settings;
}

HostMethods QuilloraSettings::hostMethods() { return {{"onPresetLoaded", this, &QuilloraSettings::onPresetLoaded}}; }

QuilloraSettings::Key QuilloraSettings::currentKey() {
  const PresetName preset = PresetName::fromFile(drawingScreen()->previousPreset());
  Key key{preset.path(), preset.bare == "fill", preset.isPixelator()};
  if (!key.fill) return key;
  const QuilloraView* canvas = drawingScreen()->quilloraView();
  if (canvas && !canvas->filling.grains.isEmpty())
    key.text = "xmls/" + QString::number(canvas->filling.rotation, 'f', 6) + "." + canvas->filling.grains.first();
  auto& fillKeys = sharedSettings()->fillKeys_;
  if (!fillKeys.contains(key.text)) fillKeys << key.text;
  return key;
}

bool QuilloraSettings::colorBlendingForPreset(const QString& key) const {
  const QVariantList stored = records_.value(key);
  if (stored.size() > 5) return stored[5].toBool();
  const PresetName preset = PresetName::fromFile(key);
  return preset.family() != "pastel" || preset.bare == "pastel.01" || preset.bare == "pastel.02";
}

BrushRecord QuilloraSettings::record(const QString& key) const {
  const QVariantList stored = records_.value(key);
  const BrushRecord defaults;
  auto number = [&](int index, float otherwise) {
    return stored.size() > index ? sane(stored[index].toFloat(), otherwise) : otherwise;
  };
  return {number(0, defaults.opacity), number(1, defaults.size),
          number(2, defaults.texture), number(3, defaults.contrast),
          colorBlendingForPreset(key), stored.size() > 6 ? stored[6].toBool() : defaults.textureEnabled};
}

float QuilloraSettings::pixelWidth(float size) {
  // The small addition keeps 2, 4, 8 … what they were when they were stored as single-precision logarithms.
  return std::exp2(std::floor(size * 7.99f + 0.0001f)) / 2;
}
float QuilloraSettings::sizeOfPixelWidth(float width) { return std::log2(std::max(width, 0.5f) * 2) / 7.99f; }

void QuilloraSettings::set(const BrushRecord& record, const QString& key) {
  records_[key] = toList(record);
  if (const Key current = currentKey(); current.text == key) apply(record, current);
  app().notices.post({kDidChange,
                      {},
                      {{"preset", key},
                       {"opacity", record.opacity},
                       {"size", record.size},
                       {"texture", record.texture},
                       {"pressure-texture", record.texture},
                       {"contrast", record.contrast},
                       {"color-blending", record.colorBlending},
                       {"texture-enabled", record.textureEnabled}}});
}

void QuilloraSettings::apply(const BrushRecord& record, const Key& key) {
  QuilloraView* canvas = drawingScreen()->quilloraView();
  if (key.fill && canvas) {
    canvas->filling.opacity = record.opacity;
    canvas->filling.setCalibratedScale(record.size);
  } else {
    Engine_SetOpacity(record.opacity);
    Engine_SetSize(key.pixel ? pixelWidth(record.size) : record.size);
  }
  drawingScreen()->setSelectedPresetWidth(record.size);
  drawingScreen()->setSelectedPresetOpacity(record.opacity);
  Engine_SetTextureEnabled(record.textureEnabled);
  Engine_SetTexture(record.texture);
  Engine_SetContrast(record.contrast);
  Engine_SetColorBlending(record.colorBlending);
}

void QuilloraSettings::synchronize() {
  QVariantMap stored;
  for (auto entry = records_.begin(); entry != records_.end(); ++entry) stored[entry.key()] = *entry;
  app().defaults.set(kVersion, kCurrentVersion);
  app().defaults.set(kSettings, stored);
}

void QuilloraSettings::setCompositingMode(int mode) {
  compositingMode_ = mode;
  app().notices.post({kDidChange, {}, {{"blending", mode}}});
}

void QuilloraSettings::onPresetLoaded(bool loaded, float opacity, float layerOpacity, float size, int mode,
                                      bool driedPaint) {
  if (!loaded) return drawingScreen()->cantCompletePresetLoading();
  lastReport_ = {loaded, opacity, layerOpacity, size, mode, driedPaint};
  setup(lastReport_);
  if (driedPaint && QuilloraInfoSettings::shared().playAudio) app().sounds->play("swipe 02", "aiff");
  drawingScreen()->onPresetLoaded();
  // A tool is chosen a moment before it is used: time enough for what its first line would have to wait for.
  loop().after(kBeforeFirstLine, drawingScreen()->quilloraView(), "rehearse", [] {
    if (!app().inBackground()) Engine_Rehearse();
  });
}

void QuilloraSettings::setup(const PresetReport& report) {
  if (!report.loaded) return;  // zeros would be kept for ever
  const Key key = currentKey();
  const QVariantList stored = records_.value(key.text);
  const QuilloraView* canvas = drawingScreen()->quilloraView();

  BrushRecord settings = record(key.text);
  const bool fillDefaults = key.fill && canvas && (stored.isEmpty() || key.text.endsWith("fill.xml"));
  if (fillDefaults) {
    settings.opacity = canvas->filling.opacity;
    settings.size = canvas->filling.calibratedScale();
  } else if (stored.isEmpty()) {
    settings.opacity = sane(report.layerOpacity, 1);
    settings.size = key.pixel ? sizeOfPixelWidth(Engine_GetSize()) : sane(report.size, 0.5f);
  }
  if (stored.size() < 3) settings.texture = Engine_HasTexture() ? sane(Engine_GetTexture(), 1) : 1;  // 1: none shows
  if (stored.size() < 4) settings.contrast = sane(Engine_GetContrast(), 1);
  if (stored.size() < 7) settings.textureEnabled = Engine_HasTexture();
  set(settings, key.text);
  synchronize();
  Engine_SetStrokeCompositingMode(compositingMode_);
}
