#include "sharing/community/activities/activity_store.h"

#include <QDir>
#include <QImageReader>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPainter>

#include "services/app.h"
#include "services/bundle_info.h"
#include "services/logical_screen.h"
#include "sharing/community/records/pictures.h"

namespace {

constexpr const char* kInfoKey = "QuilloraCKActivity";

struct BuiltIn {
  const char *name, *title, *picture;
};
constexpr BuiltIn kBuiltIn[] = {
    {"10579714-4290-7898-B3CC-10A4027BEAF7", "Draw a smiling face", "activities/faces.svg"},
    {"55D737A2-3390-4906-57A0-AFAE36E2FE73", "Draw the plants", "activities/pots.svg"},
    {"614AE4E8-9C43-783C-660D-45A1B4B0D03B", "Draw the windows", "activities/houses.svg"},
    {"CB7F3523-FE4B-DEC2-2804-224E7BCB9C6A", "Color Pimm!", "coloring/pimm/breakfast.outline@2x.png"}};

QSize packageSize(const Device& device) {
  QSizeF size = sceneOf(device);
  if (device.isPhone() == (size.width() > size.height())) size.transpose();
  if (device.isPhone()) size.rheight() -= device.safeArea.top() + device.safeArea.bottom();
  return (size * device.scale).toSize();
}

// Our own are whole on a page of any shape.
QImage builtInPicture(const QString& file, QSize size) {
  QImage page(size, QImage::Format_ARGB32_Premultiplied);
  page.fill(Qt::transparent);
  QImageReader reader(file);
  reader.setScaledSize(reader.size().scaled(size, Qt::KeepAspectRatio));
  const QImage picture = reader.read();
  QPainter(&page).drawImage(page.rect().center() - picture.rect().center(), picture);
  return page;
}

QVariantMap entryOf(const Record& record) {
  const QJsonDocument json = QJsonDocument::fromJson(record.text("title").toUtf8());
  const QString title = json.isObject() ? json["en"].toString() : record.text("title");
  return {{"title", title},
          {"localizedTitle", json[tr("lang")].toString(title)},
          {"author", record.fields.value("author")},
          {"link", record.fields.value("link")},
          {"availability", record.fields.value("availability")}};
}

QVariant toPropertyValue(const QVariant& value) {
  if (value.typeId() == QMetaType::QVariantMap) return QuilloraCKActivity::toPropertyObject(value.toMap());
  if (value.typeId() == QMetaType::QVariantList) return QuilloraCKActivity::toPropertyList(value.toList());
  return value.toString();
}

}  // namespace

QuilloraCKActivity::QuilloraCKActivity()
    : idle(tollenVersion(app().bundle)),
      path_(app().files.documents + "/activities"),
      paper_{packageSize(app().device), app().device.scale, app().bundle.path("papers/finegrain.paper.png")},
      info_(app().defaults.value(kInfoKey).toMap()),
      writes_(make<Queue>()) {}

QuilloraCKActivity& QuilloraCKActivity::sharedInstance() { return app().shared<QuilloraCKActivity>(); }

void QuilloraCKActivity::prepare() {
  if (idle || !QDir().mkpath(path_)) return;
  for (const BuiltIn& each : kBuiltIn) {
    remember(each.name, {{"title", each.title}, {"localizedTitle", tr(each.title)}, {"author", "Quillora"}});
    write(each.name,
          [file = app().bundle.path(each.picture), size = paper_.size] { return builtInPicture(file, size); });
  }
}

void QuilloraCKActivity::fetch() {
  if (idle) return;
  QStringList here;
  for (const QString& package : QDir(path_).entryList({"*.qlk"})) here << activityRecordId(package);
  RecordQuery query{.type = "Activity", .conditions = {{"id", RecordQuery::Is::NotIn, here}}, .newestFirst = false};
  RecordDatabase::shared().query(this, query, [this](RecordPage page, Failure) {
    for (const Record& record : page.records) saveRecord(record);
  });
}

void QuilloraCKActivity::saveRecord(const Record& record) {
  if (!record.has("media") || record.id.isEmpty() || Files::plainName(record.id) != record.id) return;
  remember(record.id, entryOf(record));
  const QString key = app().device.isPhone() ? "iPhone" : "iPad";
  RecordDatabase::shared().fetch(this, "ActivityMedia", record.text("media"), {key}, [=, this](Record media, Failure) {
    if (!media.has(key)) return;
    RecordDatabase::shared().fetchAssets(this, {media.text(key)}, [=, this](QMap<QString, QByteArray> assets, Failure) {
      write(record.id, [file = assets.value(media.text(key))] { return community::decodePicture(file); });
    });
  });
}

void QuilloraCKActivity::remember(const QString& name, const QVariantMap& entry) {
  info_[name] = toPropertyObject(entry);
  app().defaults.set(kInfoKey, info_);
}

void QuilloraCKActivity::write(const QString& name, std::function<QImage()> picture) {
  const QString package = packageOf(name);
  if (QFileInfo::exists(package)) return;
  writes_->add([package, picture, paper = paper_] {
    const QImage image = picture();
    if (image.isNull()) return;
    if (auto error = writePackage(package, fileWrapperForImage(image, paper), Place::MustBeFree))
      qWarning("An activity could not be written: %s", error->text.c_str());
  });
}

bool QuilloraCKActivity::isRecordAvailable(const QString& name) const {
  if (!info_.contains(name)) return false;
  if (!info_[name].toMap().contains("availability")) return true;
  const QDate from = QDate::fromString(valueOf(name, "availability"), "yyyy-MM-dd");
  return from.isValid() && from <= QDate::currentDate();
}

QString QuilloraCKActivity::localizedTitleOfRecord(const QString& name) const {
  const QString localized = valueOf(name, "localizedTitle");
  return localized.isEmpty() ? titleOfRecord(name) : localized;
}

QUrl QuilloraCKActivity::linkOfRecord(const QString& name) const {
  const QUrl link(valueOf(name, "link"));
  return link.scheme() == "https" || link.scheme() == "http" ? link : QUrl();
}

QString QuilloraCKActivity::activityRecordId(const QString& package) { return QFileInfo(package).completeBaseName(); }

QVariantMap QuilloraCKActivity::toPropertyObject(const QVariantMap& object) {
  QVariantMap copy;
  for (auto [key, value] : object.asKeyValueRange())
    if (!value.isNull()) copy[key] = toPropertyValue(value);
  return copy;
}

QVariantList QuilloraCKActivity::toPropertyList(const QVariantList& list) {
  QVariantList copy;
  for (const QVariant& value : list)
    if (!value.isNull()) copy << toPropertyValue(value);
  return copy;
}
