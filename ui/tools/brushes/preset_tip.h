#pragma once
// What a preset's file tells the interface about it. Each reader takes what it needs from the element "Preset",
// unless it names another.

#include <QXmlStreamAttributes>
#include <optional>

#include "kit/paint/image.h"
#include "ui/common/preset_name.h"

struct QuilloraTipXMLParserDelegate {
  explicit QuilloraTipXMLParserDelegate(const QXmlStreamAttributes& preset);
  QString tipImage;  // its stroke is "<tipImage>.on.png" and "<tipImage>.off.png"; may be empty
};

struct QuilloraTipNameXMLParserDelegate {
  explicit QuilloraTipNameXMLParserDelegate(const QXmlStreamAttributes& preset);
  QString tipName;  // what people call it, a key of the texts; may be empty
};

// Factors that make a thin and a bold variant of the preset.
struct QuilloraPresetXMLParserDelegate {
  static constexpr double kAbsent = -1;
  explicit QuilloraPresetXMLParserDelegate(const QXmlStreamAttributes& preset);
  double layerLowWidth, layerHighWidth, layerLowOpacity, layerHighOpacity;
};

// From the element "SoundEngine".
struct QuilloraSoundsXMLParserDelegate {
  explicit QuilloraSoundsXMLParserDelegate(const QXmlStreamAttributes& soundEngine);
  QStringList files() const;  // those that are named
  bool canRestartSoundLoop;
  QString soundLoop1, soundLoop2;
};

// From the element "Image" of a pattern's descriptor.
struct QuilloraPatternPreviewXMLParserDelegate {
  explicit QuilloraPatternPreviewXMLParserDelegate(const QXmlStreamAttributes& descriptor);
  Image image;
  QSizeF size;  // pixels that one repeat of it takes
};

// None when the file can't be read or lacks the element.
std::optional<QXmlStreamAttributes> attributesOfElement(const QString& asset, QStringView element);
std::optional<QXmlStreamAttributes> attributesOfPreset(const PresetName& preset);
