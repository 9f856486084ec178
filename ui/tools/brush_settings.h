#pragma once
// The user's settings of every brush preset, kept over restarts. It is also who hears from the engine that a preset has
// been loaded: it then gives the engine the user's settings, or the preset's own.

#include <QHash>
#include <QString>

#include "engine/engine.h"
#include "ui/common/preset_name.h"

struct BrushRecord {
  float opacity = 1, size = 0.5f, texture = 1, contrast = 1;  // 0 to 1
  bool colorBlending = true, textureEnabled = true;
  bool operator==(const BrushRecord&) const = default;
};

// Erasing, smudging and cutting leave no ink. For tools and for the families of their presets.
bool takesInkBlending(const QString& tool);

// What the engine told of the preset loaded last.
struct PresetReport {
  bool loaded = false;
  float opacity = 0, layerOpacity = 0, size = 0;
  int compositingMode = 0;
  bool driedPaint = false;
};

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
  static Key currentKey();
  bool isFill(const QString& key) const { return fillKeys_.contains(key); }

  BrushRecord record(const QString& key) const;  // with the defaults for what is missing
  bool colorBlendingForPreset(const QString& key) const;
  // Stores; when the key is the current preset's the engine follows at once. synchronize() keeps it for the next start.
  void set(const BrushRecord& record, const QString& key);
  void synchronize();

  int compositingMode() const { return compositingMode_; }  // 0 normal, 5 multiply
  void setCompositingMode(int mode);

  void onPresetLoaded(bool loaded, float opacity, float layerOpacity, float size, int mode, bool driedPaint);
  void setup(const PresetReport& report);  // gives the engine the settings of the preset that was just loaded
  const PresetReport& lastReport() const { return lastReport_; }

  // Cells of a pixelator are 1, 2, 4 … 64 pixels wide.
  static float pixelWidth(float size);
  static float sizeOfPixelWidth(float width);

 protected:
  HostMethods hostMethods() override;

 private:
  void apply(const BrushRecord& record, const Key& key);
  QHash<QString, QVariantList> records_;
  QStringList fillKeys_;
  int compositingMode_ = 0;
  PresetReport lastReport_;
};
