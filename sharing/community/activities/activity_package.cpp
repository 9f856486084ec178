#include "sharing/community/activities/activity_package.h"

#include <QPainter>

#include "document/engine_images.h"
#include "kit/view.h"

namespace {

constexpr int kTile = 256;  // points

QImage paperImage(const ActivityPaper& paper) {
  QImage image(paper.size, QImage::Format_RGBA8888_Premultiplied);
  image.fill(Qt::white);
  const int side = int(kTile * paper.scale);
  QPainter(&image).fillRect(image.rect(),
                            QImage(paper.tile).scaled(side, side, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
  return image;
}

QImage layerImage(const QImage& picture, QSize size) {
  QImage image(size, QImage::Format_RGBA8888_Premultiplied);
  image.fill(Qt::transparent);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawImage(fitted(picture.size(), image.rect(), Fill::AspectFill), picture);
  return image;
}

// The thumbnail is made of it, too.
Picture previewImageWithPaper(const QImage& paper, const QImage& layer) {
  QImage both = paper;
  {
    QPainter painter(&both);
    painter.setCompositionMode(QPainter::CompositionMode_Multiply);
    painter.drawImage(0, 0, layer);
  }
  const QSize half = paper.size() / 2;
  return {half, bytesOf(both.scaled(half, Qt::IgnoreAspectRatio, Qt::SmoothTransformation))};
}

QVariantMap layerProperties(BlendMode mode) {
  return {{"AlphaLocked", false}, {"CompositingMode", int(mode)}, {"Hidden", false}, {"Opacity", 100.0}};
}

}  // namespace

DrawingPackage fileWrapperForImage(const QImage& picture, const ActivityPaper& paper) {
  const QImage ground = paperImage(paper), layer = layerImage(picture, paper.size);
  return encodePackage({.properties = {{"LayerIndex", 1},
                                       {"Layers", QVariantList{layerProperties(BlendMode::Normal),
                                                               layerProperties(BlendMode::Multiply)}},
                                       {"Orientation", 0},
                                       {"Paper", "finegrain.paper.png"},
                                       {"PaperColor", QVariantList{255.0, 255.0, 255.0, 255.0}},
                                       {"Version", "2.0"}},
                        .size = paper.size,
                        .layers = {bytesOf(ground), bytesOf(layer)},
                        .preview = previewImageWithPaper(ground, layer)});
}
