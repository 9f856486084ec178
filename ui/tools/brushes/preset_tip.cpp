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

std::optional<QXmlStreamAttributes> attributesOfPreset(const PresetName& preset) {
  QFile file(app().bundle.path(preset.path()));
  if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly)) return {};
  QXmlStreamReader xml(&file);
  while (!xml.atEnd())
    if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"Preset") return xml.attributes();
  return {};
}
