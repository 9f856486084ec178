#include "ui/tools/preset_tip.h"

#include <QFile>
#include <QXmlStreamReader>

#include "services/app.h"

std::optional<PresetTip> readPresetTip(const PresetName& preset) {
  QFile file(app().bundle.path(preset.path()));
  if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly)) return {};
  QXmlStreamReader xml(&file);
  while (!xml.atEnd())
    if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"Preset")
      return PresetTip{xml.attributes().value("tipName").toString(), xml.attributes().value("tipImage").toString()};
  return {};
}
