#include "ui/help/promotion/ad_parser.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

#include "ui/help/promotion/app_ads.h"

Q_LOGGING_CATEGORY(adLog, "quillora.promotion", QtWarningMsg)

namespace {
using Record = AdMorvaneAppAds;
constexpr int kMostAds = 64;  // of one application; each costs up to three downloads

struct Field {
  QString app, tag, text;  // no application: one of the settings
};

void readFields(QXmlStreamReader& xml, const QString& app, QList<Field>& fields) {
  while (xml.readNextStartElement()) {
    const QString tag = xml.name().toString(), text = xml.readElementText(QXmlStreamReader::SkipChildElements);
    if (!text.isEmpty()) fields << Field{app, tag, text};
  }
}

void readSection(QXmlStreamReader& xml, QList<Field>& fields) {
  if (xml.name() == u"settings") return readFields(xml, {}, fields);
  if (xml.name() != u"ads") return xml.skipCurrentElement();
  while (xml.readNextStartElement()) {
    const QString app = xml.name().toString();
    if (Record::isKeyName(app))
      readFields(xml, app, fields);
    else
      xml.skipCurrentElement();
  }
}

void setDate(QDate& date, const QString& text) {
  static const QRegularExpression form(R"(\A(\d\d).(\d\d).(\d{4}))");
  const auto match = form.match(text);
  const QDate read(match.captured(3).toInt(), match.captured(1).toInt(), match.captured(2).toInt());
  if (read.isValid()) date = read;
}

void apply(const Field& field, Record& app) {
  static const QRegularExpression digits(R"(\A[0-9]{1,18}\z)");
  const auto& [name, tag, text] = field;
  app.version = std::max(app.version, 0);
  if (tag == "id" || tag == "ipad-id") {
    if (!text.contains(digits)) return;
    if (tag == "id") app.appId = text;
    if (tag == "ipad-id") app.setIPadAppId(text);
  } else if (tag == "regular-ad" || tag == "fullscreen-ad") {
    if (Record::isKeyName(text) && app.ads.size() < kMostAds)
      app.addAd(text, tag == "regular-ad" ? Record::AdType::Regular : Record::AdType::Fullscreen);
  } else if (tag == "title") {
    app.appTitle = text;
  } else if (tag == "description") {
    app.appDescription = text;
  } else if (tag == "free" || tag == "new" || tag == "iphone5-ready") {
    (tag == "free" ? app.isFree : tag == "new" ? app.isNew : app.isIPhone5Ready) = text == "true";
  } else if (tag == "version") {
    app.version = text.toInt();
  } else if (tag == "date" || tag == "end-date") {
    setDate(tag == "date" ? app.date : app.enddate, text);
  } else {
    qCInfo(adLog, "Unknown attribute: %s", qPrintable(tag));
  }
}

void apply(const Field& field, AdPlaces& places) {
  if (field.tag == "images-url") places.imagesURL = field.text;
  if (field.tag == "landscape-folder") places.landscapeFolder = field.text;
  if (field.tag == "portrait-folder") places.portraitFolder = field.text;
}
}  // namespace

bool parseAdData(const QByteArray& data, bool local, AdPlaces& places) {
  QXmlStreamReader xml(data);
  QList<Field> fields;
  if (xml.readNextStartElement() && xml.name() != u"ad-manager") xml.raiseError("This is no catalogue.");
  while (!xml.hasError() && xml.readNextStartElement()) readSection(xml, fields);
  while (!xml.atEnd()) xml.readNext();
  if (xml.hasError()) {
    qCInfo(adLog, "XML parsing error: %s (line #%d)", qPrintable(xml.errorString()), int(xml.lineNumber()));
    return false;
  }
  for (const Field& field : fields)
    field.app.isEmpty() ? apply(field, places) : apply(field, Record::morvaneAppAdsWithName(field.app, local));
  qCInfo(adLog, "XML parsing ok");
  return true;
}
