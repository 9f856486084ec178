#pragma once
// The user's settings of every brush preset, kept over restarts. It is also who hears from the engine that a preset has
// been loaded: it then gives the engine the user's settings, or the preset's own.

#include <QHash>
#include <QVariantMap>

#include "engine/engine.h"
#include "ui/common/preset_name.h"
#include "ui/tools/tool_host.h"

struct BrushRecord {
  float opacity = 1, size = 0.5f, texture = 1, contrast = 1;  // 0 to 1; the texture shows least at 1
  bool colorBlending = true, textureEnabled = true;
  bool operator==(const BrushRecord&) const = default;
};

// What the engine told of the preset loaded last.
struct PresetReport {
  bool loaded = false;
  float opacity = 0, size = 0;  // the preset's own, 0 to 1
};

// Cells of a pixelator are 1, 2, 4 … 64 pixels wide.
float pixelWidthOfSize(float size);
float sizeOfPixelWidth(float width);

// Brushes: size, opacity and the like, as the user has set them for each preset. (Addresses of outside services are
// Settings, the preferences QuilloraInfoSettings.)
class QuilloraSettings : public HostReceiver {
 public:
  static constexpr const char* kDidChange = "QuilloraSettingsDidChangeNotification";
  QuilloraSettings();
  static std::shared_ptr<QuilloraSettings> sharedSettings();

  // Settings are kept under the preset's path; those of fills also per grain and angle.
  struct Key {
    QString text;
    bool fill = false, pixel = false;
  };
  static Key presetIsFill();  // the key of the preset in hand, and what kind it is
  static bool isFill(const QString& key) { return sharedSettings()->fillKeys_.contains(key); }

  // Each answers its default where nothing, or nothing sound, is stored.
  float opacityForPreset(const QString& key) const;
  float sizeForPreset(const QString& key) const;
  float textureForPreset(const QString& key) const;
  float contrastForPreset(const QString& key) const;
  float pressureTextureForPreset(const QString& key) const;
  bool colorBlendingForPreset(const QString& key) const;
  bool isTextureEnabledForPreset(const QString& key) const;
  BrushRecord record(const QString& key) const;  // all of them

  // Stores; when the key is the current preset's the engine follows at once. synchronize() keeps it for the next start.
  void set(const BrushRecord& record, const QString& key);
  void synchronize();

  ToolCompositing compositingMode() const { return compositingMode_; }
  void setCompositingMode(ToolCompositing mode);  // the engine is told by the screen

  void onPresetLoaded(bool loaded, float opacity, float layerOpacity, float size, int mode, bool driedPaint);
  void setup(const PresetReport& report);  // gives the engine the settings of the preset that was just loaded
  const PresetReport& lastReport() const { return lastReport_; }

 protected:
  HostMethods hostMethods() override;

 private:
  // Places in a stored record. Older ones end early.
  enum Place { Opacity, Size, Texture, Contrast, PressureTexture, ColorBlending, TextureEnabled };
  void giveContrastBack();
  QVariant stored(const QString& key, Place place) const { return settings_.value(key).value(place); }
  void apply(const BrushRecord& record, const Key& key);
  void notifyWithUserInfo(const QVariantMap& info);

  QHash<QString, QVariantList> settings_;
  QStringList fillKeys_;  // of this run
  ToolCompositing compositingMode_ = ToolCompositing::Normal;
  PresetReport lastReport_;
};
