#pragma once
// Folders with drawings to look at, to scroll and to test with: the paintings that come as folder covers, or others.

#include <QDir>
#include <QPainter>

#include "document/drawing/current_paper.h"
#include "document/folders/cover_file.h"
#include "document/folders/folder_names.h"
#include "document/package/package.h"
#include "services/app.h"
#include "services/logical_screen.h"

struct SamplePictures {
  QStringList files;  // none: the covers
};

// As much of the picture as has this size's shape.
inline QImage filling(QImage picture, QSize size) {
  picture = picture.scaled(size, Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
  return picture.copy(
      QRect(QPoint((picture.width() - size.width()) / 2, (picture.height() - size.height()) / 2), size));
}

// A drawing as the application saves it: paper below, the picture above, on one layer or on its own. `size` in pixels.
inline DrawingPackage sampleDrawing(const QImage& whole, QSize size, QList<QImage> layers = {}) {
  const QImage picture = filling(whole, size);
  if (layers.isEmpty()) layers << whole;
  auto bytes = [](const QImage& image) {
    const QImage rgba = image.convertToFormat(QImage::Format_RGBA8888_Premultiplied);
    return makeBytes(rgba.constBits(), size_t(rgba.sizeInBytes()));
  };
  const QSize half = size / 2;
  const QVariantMap layer{{"Opacity", 1.0}}, paper = PaperChoice{"watercolor.paper.png", {1, 1, 1, 1}}.properties();
  QVariantList settings{layer};
  std::vector<std::variant<QByteArray, Bytes>> pixels{QByteArray()};
  for (const QImage& each : layers) {
    settings << layer;
    pixels.push_back(bytes(filling(each, size)));
  }
  return encodePackage(
      {.properties = {{"Version", "2.0"},
                      {"Orientation", 0},
                      {"Layers", settings},
                      {"Paper", paper["Paper"]},
                      {"PaperColor", paper["PaperColor"]}},
       .size = size,
       .layers = pixels,
       .preview = {half, bytes(picture.scaled(half, Qt::IgnoreAspectRatio, Qt::SmoothTransformation))}});
}

// "robin.png" may have its layers beside it: "robin.1.png" is the lowest.
inline DrawingPackage sampleDrawingOf(const QString& file, QSize size) {
  QList<QImage> layers;
  const QString name = file.chopped(3);
  for (QImage layer; layer.load(name + QString::number(layers.size() + 1) + ".png");) layers << layer;
  return sampleDrawing(QImage(file), size, layers);
}

// For an application that hasn't started yet. The newest drawing is the first picture.
inline void addSampleFolder(const QString& title, const QString& cover, int count, QSize size = {}) {
  QStringList pictures = app().shared<SamplePictures>().files;
  const bool ownShapes = !pictures.isEmpty();  // and fine enough to be looked at
  if (size.isEmpty()) size = sceneOf(app().device).toSize() * (ownShapes ? 2 : 1);
  const QString folder = app().files.documents + '/' + folderNameFromTitle(title);
  QDir().mkpath(folder);
  CoverFile(folder).setFolderVisualImage(
      QImage(app().bundle.path("quillora.folders." + QString(cover).replace("__", ".") + ".png")), cover);
  for (int i = 1; i <= 6 && !ownShapes; ++i)
    pictures << app().bundle.path(QString("quillora.folders.drawing.%1.jpg").arg(i));
  std::vector<DrawingPackage> drawings;
  for (int i = 0; i < std::min(count, int(pictures.size())); ++i) {
    const bool upright = !ownShapes && i % 4 == 1 && !app().device.isPhone();
    drawings.push_back(sampleDrawingOf(pictures[i], upright ? size.transposed() : size));
  }
  const QDateTime now = QDateTime::currentDateTime();
  for (int i = 0; i < count; ++i) {
    const QString path = folder + '/' + drawingName(count - i);
    if (writePackage(path, drawings[size_t(i) % drawings.size()], Place::MustBeFree))
      qFatal("A sample drawing could not be written");
    app().files.setCreated(path, now.addSecs(-60 * (i + 1)));
  }
}
