#include "document/folders/cover_file.h"

#include <QBuffer>
#include <QDir>
#include <QFileInfo>

#include "services/app.h"
#include "services/regular_file.h"

namespace {

constexpr const char* beginning = ".folder";
const QStringList kKinds{"color", "pattern", "drawing", "hex", "user"};

CoverChoice readyMade(const char* kind, int index, const char* ending) {
  QString file = app().bundle.path(QString("quillora.folders.%1.%2.%3").arg(kind).arg(index).arg(ending));
  return {QImage(file), QString("%1__%2").arg(kind).arg(index)};
}

}  // namespace

QMap<QString, QString> CoverFile::propertiesOfName(const QString& fileName) {
  QMap<QString, QString> properties;
  QStringList parts = fileName.left(fileName.lastIndexOf('.')).split('-');
  if (parts[0] != beginning) return properties;
  for (int i = 2; i < parts.size(); i += 2) properties[parts[i - 1]] = parts[i];
  return properties;
}

QString CoverFile::nameOfProperties(const QMap<QString, QString>& properties) {
  QString name = beginning;
  for (auto [key, value] : properties.asKeyValueRange()) name += '-' + key + '-' + value;
  return name + ".png";
}

CoverFile::CoverFile(const QString& folder) : folder_(folder) {
  QStringList found = QDir(folder).entryList({QString(beginning) + "*"}, QDir::Files | QDir::Hidden, QDir::Name);
  if (!found.isEmpty()) name_ = found.first();
  properties_ = propertiesOfName(name_);
}

CoverFile::CoverFile(const QString& folder, const QString& name)
    : folder_(folder), name_(name), properties_(propertiesOfName(name)) {}

QImage CoverFile::image() const { return name_.isEmpty() ? QImage() : readImageFile(path()); }

QByteArray CoverFile::stamp() const {
  QFileInfo info(path());
  return info.exists() ? name_.toUtf8() + QByteArray::number(info.lastModified().toMSecsSinceEpoch()) : QByteArray();
}

int CoverFile::folderModel() const { return properties_.value("model", "1").toInt(); }

int CoverFile::index(const char* kind, int count) const {
  int index = properties_.value(kind).toInt();
  return index >= 1 && index <= count ? index : NotFound;
}

int CoverFile::backgroundUserDrawingIndex() const { return index("user", NotFound - 1); }

QColor CoverFile::backgroundColor() const {
  QString digits = properties_.value("hex");
  return digits.size() == 6 ? QColor('#' + digits) : QColor();
}

bool CoverFile::isTiled() const {
  return properties_.contains("color") || properties_.contains("hex") || properties_.contains("pattern");
}

bool CoverFile::setFolderModel(int model) {
  if (model == folderModel()) return true;
  properties_["model"] = QString::number(model);
  return updateFolderVisualFilename();
}

bool CoverFile::saveCurrentDeviceUID() {
  properties_["UID"] = QString(app().device.vendorId).remove('-');
  return updateFolderVisualFilename();
}

bool CoverFile::setFolderVisualImage(const QImage& image, const QString& coverName) {
  for (const QString& kind : kKinds) properties_.remove(kind);
  QStringList parts = coverName.split("__");
  if (parts.size() == 2 && kKinds.contains(parts[0])) properties_[parts[0]] = parts[1];
  return updateFolderVisualImage(image);
}

bool CoverFile::updateFolderVisualFilename() {
  if (name_.isEmpty()) {
    properties_["color"] = "1";
    return updateFolderVisualImage(createFolderBackgroundImageWithColorIndex(1).image);
  }
  QString name = nameOfProperties(properties_);
  if (name == name_) return true;
  if (!app().files.move(path(), folder_ + '/' + name)) return false;
  name_ = name;
  return true;
}

bool CoverFile::updateFolderVisualImage(const QImage& image) {
  QByteArray file;
  QBuffer buffer(&file);
  QString name = nameOfProperties(properties_), old = path();
  if (!image.save(&buffer, "png") || !app().files.write(folder_ + '/' + name, file)) return false;
  if (!old.isEmpty() && name != name_) app().files.remove(old);
  name_ = name;
  return true;
}

CoverChoice createFolderBackgroundImageWithColorIndex(int index) { return readyMade("color", index, "png"); }
CoverChoice createFolderBackgroundImageWithPatternIndex(int index) { return readyMade("pattern", index, "png"); }
CoverChoice createFolderBackgroundImageWithDrawingIndex(int index) { return readyMade("drawing", index, "jpg"); }
CoverChoice createFolderBackgroundImageWithUserIndex(int index) { return {{}, QString("user__%1").arg(index)}; }

CoverChoice createFolderBackgroundImageWithColor(const QColor& color) {
  QImage image(1, 1, QImage::Format_RGB32);
  image.fill(color);
  return {image, "hex__" + color.name().mid(1)};
}
