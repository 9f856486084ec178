#pragma once
// Folders with drawings to look at, to scroll and to test with: the paintings that come as folder covers.

#include <QDir>
#include <QPainter>

#include "document/folders/cover_file.h"
#include "document/folders/folder_names.h"
#include "document/package/package.h"
#include "services/app.h"
#include "services/logical_screen.h"

// A drawing as the application saves it: paper below, the picture on one layer above. `size` in pixels.
inline DrawingPackage sampleDrawing(QImage picture, QSize size) {
  picture = picture.scaled(size, Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
  picture =
      picture.copy(QRect(QPoint((picture.width() - size.width()) / 2, (picture.height() - size.height()) / 2), size));
  auto bytes = [](const QImage& image) {
    const QImage rgba = image.convertToFormat(QImage::Format_RGBA8888_Premultiplied);
    return makeBytes(rgba.constBits(), size_t(rgba.sizeInBytes()));
  };
  const QSize half = size / 2;
  const QVariantMap layer{{"Opacity", 1.0}};
  return encodePackage(
      {.properties = {{"Version", "2.0"}, {"Orientation", 0}, {"Layers", QVariantList{layer, layer}}},
       .size = size,
       .layers = {QByteArray(), bytes(picture)},
       .preview = {half, bytes(picture.scaled(half, Qt::IgnoreAspectRatio, Qt::SmoothTransformation))}});
}

// For an application that hasn't started yet. The newest drawing is the first picture.
inline void addSampleFolder(const QString& title, const QString& cover, int count, QSize size = {}) {
  if (size.isEmpty()) size = sceneOf(app().device).toSize();
  const QString folder = app().files.documents + '/' + folderNameFromTitle(title);
  QDir().mkpath(folder);
  CoverFile(folder).setFolderVisualImage(
      QImage(app().bundle.path("quillora.folders." + QString(cover).replace("__", ".") + ".png")), cover);
  std::vector<DrawingPackage> drawings;
  for (int i = 0; i < std::min(count, 6); ++i) {
    const QImage picture(app().bundle.path(QString("quillora.folders.drawing.%1.jpg").arg(i + 1)));
    drawings.push_back(sampleDrawing(picture, i % 4 == 1 && !app().device.isPhone() ? size.transposed() : size));
  }
  const QDateTime now = QDateTime::currentDateTime();
  for (int i = 0; i < count; ++i) {
    const QString path = folder + '/' + drawingName(count - i);
    if (writePackage(path, drawings[size_t(i) % drawings.size()], Place::MustBeFree))
      qFatal("A sample drawing could not be written");
    app().files.setCreated(path, now.addSecs(-60 * (i + 1)));
  }
}
