#include "ui/tools/brushes/preset_tip.h"

#include <QFile>
#include <cmath>

#include "services/app.h"

namespace {
double factor(const QXmlStreamAttributes& preset, const char* name) {
  bool isNumber = false;
  const float number = preset.value(name).toFloat(&isNumber);
  return isNumber && std::isfinite(number) ? number : QuilloraPresetXMLParserDelegate::kAbsent;
}
}  // namespace

QuilloraTipXMLParserDelegate::QuilloraTipXMLParserDelegate(const QXmlStreamAttributes& preset)
    : tipImage(preset.value("tipImage").toString()) {}

QuilloraTipNameXMLParserDelegate::QuilloraTipNameXMLParserDelegate(const QXmlStreamAttributes& preset)
    : tipName(preset.value("tipName").toString()) {}

QuilloraPresetXMLParserDelegate::QuilloraPresetXMLParserDelegate(const QXmlStreamAttributes& preset)
    : layerLowWidth(factor(preset, "layerLowWidth")),
      layerHighWidth(factor(preset, "layerHighWidth")),
      layerLowOpacity(factor(preset, "layerLowOpacity")),
      layerHighOpacity(factor(preset, "layerHighOpacity")) {}

QuilloraSoundsXMLParserDelegate::QuilloraSoundsXMLParserDelegate(const QXmlStreamAttributes& soundEngine)
    : canRestartSoundLoop(soundEngine.value("restartSoundLoop") == u"true"),
      soundLoop1(soundEngine.value("soundLoop1").toString()),
      soundLoop2(soundEngine.value("soundLoop2").toString()) {}

QStringList QuilloraSoundsXMLParserDelegate::files() const {
  QStringList names{soundLoop1, soundLoop2};
  names.removeAll(QString());
  return names;
}

QuilloraPatternPreviewXMLParserDelegate::QuilloraPatternPreviewXMLParserDelegate(const QXmlStreamAttributes& descriptor)
    : image(imageNamed(descriptor.value("file").toString())),
      size(descriptor.value("width").toFloat(), descriptor.value("height").toFloat()) {}

std::optional<QXmlStreamAttributes> attributesOfPreset(const PresetName& preset) {
  return attributesOfElement(preset.path(), u"Preset");
}

std::optional<QXmlStreamAttributes> attributesOfElement(const QString& asset, QStringView element) {
  QFile file(app().bundle.path(asset));
  if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly)) return {};
  QXmlStreamReader xml(&file);
  while (!xml.atEnd())
    if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == element) return xml.attributes();
  return {};
}
