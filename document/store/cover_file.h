#pragma once
// A folder's cover: one hidden picture in the folder, whose name tells the folder's properties, as in
// ".folder-model-2-color-3.png". It travels with the folder and needs no other record.

#include <QColor>
#include <QImage>
#include <QMap>
#include <QString>

class CoverFile {
 public:
  explicit CoverFile(const QString& folder);              // reads the name; doesn't open the picture
  CoverFile(const QString& folder, const QString& name);  // whose name is known; doesn't touch the disk

  QString path() const { return name_.isEmpty() ? QString() : folder_ + '/' + name_; }
  QImage image() const;
  QByteArray stamp() const;  // changes with the cover

  int folderModel() const;
  int index(const char* kind, int count) const;  // from 1; NotFound when the cover isn't of this kind
  QColor color() const;                          // of a plain colour; invalid otherwise
  bool isTiled() const;

  // These write at once. A failure leaves the old cover as it was.
  bool setFolderModel(int model);
  bool saveCurrentDeviceUID();
  bool setFolderVisualImage(const QImage& image, const QString& coverName);  // "color__3"

  static QMap<QString, QString> propertiesOfName(const QString& fileName);
  static QString nameOfProperties(const QMap<QString, QString>& properties);

 private:
  bool rename();
  bool write(const QImage& image);
  QString folder_, name_;
  QMap<QString, QString> properties_;
};

// What a folder can be covered with, and the name by which that is remembered.
struct CoverChoice {
  QImage image;  // null: there is none, or the caller has it
  QString name;
};
CoverChoice createFolderBackgroundImageWithColorIndex(int index);    // 1 to 4
CoverChoice createFolderBackgroundImageWithPatternIndex(int index);  // 1 to 8
CoverChoice createFolderBackgroundImageWithDrawingIndex(int index);  // 1 to 6
CoverChoice createFolderBackgroundImageWithUserIndex(int index);
CoverChoice createFolderBackgroundImageWithColor(const QColor& color);
