// libraries: engine kit
// Draws the pictures of the preset boxes into assets/tips.universel/: a short stroke of each brush, made by the engine.
//
//   tip_pictures [beginning of a preset's name …]
//
// Off is ink, on is the accent. Wide brushes are drawn larger and then made smaller, so that every stroke fits its
// slot.
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <cmath>
#include <cstdio>

#include "tools/src/drawing_hand.h"

namespace {

constexpr int kWidth = 54, kHeight = 40, kScale = 2;  // a slot in points, and its picture's pixels in a point
constexpr double kWidestStroke = 8.5;                 // points in the slot
const QColor kInk(0x1f, 0x1f, 0x1f), kAccent(0xff, 0x00, 0x44);

// What tools that need paint find: a block to erase, bars to smear and to make coarse.
QImage Underpainting(const std::string& preset, QColor color, QSize size) {
  QImage paint(size, QImage::Format_RGBA8888_Premultiplied);
  paint.fill(Qt::transparent);
  QPainter painter(&paint);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.scale(size.width() / double(kWidth), size.height() / double(kHeight));
  painter.setPen(Qt::NoPen);
  if (preset.starts_with("eraser")) {
    painter.setBrush(color);
    painter.drawRoundedRect(QRectF(7, 6, 40, 28), 6, 6);
  } else if (preset.starts_with("smudge") || preset.starts_with("pixelator.02")) {
    if (preset.starts_with("pixelator")) paint.fill(Qt::white);
    painter.setBrush(color);
    for (int i = 0; i < 4; ++i) painter.drawRect(QRectF(8 + 10 * i, 6, 5, 28));
  }
  return paint;
}

QImage Draw(const std::string& preset, QColor color) {
  const bool smears = preset.starts_with("smudge"), cells = preset.starts_with("pixelator");
  double zoom = 1;
  {  // how wide is it?
    DrawingHand hand(64, 64, kScale);
    hand.Load(preset);
    zoom = std::max(1.0, Engine_GetSize() / (smears ? 1.8 * kWidestStroke : cells ? 4 : kWidestStroke));
  }
  const int width = std::lround(kWidth * zoom), height = std::lround(kHeight * zoom);
  DrawingHand hand(width, height, kScale);
  hand.Lay(Underpainting(preset, color, QSize(width, height) * kScale), 1);
  hand.Load(preset);
  hand.Color(color);
  const auto wave = [&](double t) {
    const double swing = smears ? 4 : 7.5, x = smears ? 4 + 46 * t : 8 + 38 * t;
    const double y = 20 + swing * std::cos(t * 3 * std::numbers::pi) - 2 * (t - 0.5);
    return DrawingHand::Point{x * zoom, y * zoom};
  };
  hand.Stroke(DrawingHand::Grip::Pen, wave, 700, [](double t) { return 0.25 + 0.5 * std::sin(t * std::numbers::pi); });
  hand.Dry();
  return hand.LayerPicture(1).scaled(kWidth * kScale, kHeight * kScale, Qt::IgnoreAspectRatio,
                                     Qt::SmoothTransformation);
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  const std::string folder = Offscreen::Assets() + "/tips.universel/";
  for (const std::string& preset : DrawingHand::Presets({argv + 1, argv + argc})) {
    if (preset.starts_with("roller")) continue;  // their box has tiles
    const std::string name = preset.substr(0, preset.rfind(".xml"));
    for (const bool on : {false, true}) {
      const QString path = QString::fromStdString(folder + name + (on ? ".on.png" : ".off.png"));
      if (!Draw(preset, on ? kAccent : kInk).save(path))
        return std::fprintf(stderr, "Can't write %s\n", qPrintable(path)), 1;
    }
  }
}
