#include "ui/tools/brushes/brush_preview.h"

#include <cmath>
#include <numbers>

#include "document/drawing/current_paper.h"
#include "document/engine_images.h"
#include "engine/engine.h"
#include "services/app.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/color_components.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/fill_sample.h"

using Preview = QuilloraPopupSettingsPreviewView;

namespace {
constexpr double kPi = std::numbers::pi;
const QColor kGrey(0x9a, 0x96, 0x8f);  // shows on light paper and on dark, and both kinds of paint show on it

// Points. Up to a finger's width a stroke has its true size. Wider ones are seen from further away, and still grow.
double shownWidth(double size) {
  constexpr double kTrueUpTo = 32, kGrowth = 0.4;
  return size <= kTrueUpTo ? size : kTrueUpTo * std::pow(size / kTrueUpTo, kGrowth);
}

// An S that starts light, is pressed in its middle and lifts off. `sheet` and `width` are in pixels.
std::vector<StrokePreview::Point> wayOfPen(QSizeF sheet, double width) {
  constexpr int kPoints = 120, kMillisecondsEach = 6;
  const double margin = sheet.height() * 0.2, inset = margin + width * 0.4;
  const double swing = std::max(sheet.height() * 0.06, sheet.height() / 2 - margin - width * 0.4);
  std::vector<StrokePreview::Point> way;
  for (int i = 0; i <= kPoints; ++i) {
    const double t = double(i) / kPoints;
    way.push_back({.time = i * kMillisecondsEach,
                   .x = float(inset + t * (sheet.width() - 2 * inset)),
                   .y = float(sheet.height() / 2 - swing * std::sin(2 * kPi * t)),
                   .pressure = float(0.25 + 0.45 * std::sin(kPi * t))});
  }
  return way;
}

bool isLostOnPaper(const QColor& paint) {
  constexpr int kSeen = 28;  // of 255
  const QColor paper = opaqueColor(CurrentPaper::shared().paperColor());
  return std::max({std::abs(paint.red() - paper.red()), std::abs(paint.green() - paper.green()),
                   std::abs(paint.blue() - paper.blue())}) < kSeen;
}
}  // namespace

Preview::Shown& Preview::change() {
  setNeedsLayout();
  return wanted_;
}

void Preview::setBrush(const PresetName& preset, const QColor& color, bool paints) {
  change().preset = preset;
  change().color = color;
  change().paints = paints;
}
void Preview::setOpacity(double value) { change().opacity = value; }
void Preview::setTexture(double value) { change().texture = value; }
void Preview::setContrast(double value) { change().contrast = value; }
void Preview::setSize(double canvasPoints) { change().size = canvasPoints; }
void Preview::setTextureEnabled(bool enabled) { change().textureEnabled = enabled; }

// A ground for paint of the paper's own colour, a field to erase, bars to smear. Null where the paper is enough.
QImage Preview::underpainting(QSize pixels) const {
  if (wanted_.paints && !isLostOnPaper(wanted_.color)) return {};
  QImage picture(pixels, QImage::Format_RGBA8888_Premultiplied);
  picture.fill(kGrey);
  if (wanted_.paints || toolOf(wanted_.preset).erases) return picture;

  constexpr int kBars = 7;
  const double bar = pixels.width() / (2.0 * kBars + 1);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.shear(-0.3, 0);  // so that square cells show, too
  for (int gap = 0; gap <= kBars + 1; ++gap)
    painter.fillRect(QRectF(2 * gap * bar, 0, bar, pixels.height()), opaqueColor(CurrentPaper::shared().paperColor()));
  painter.end();
  return picture;
}

void Preview::layoutSubviews() {
  if (const QuilloraView* canvas = QuilloraView::currentView(); canvas && toolOf(wanted_.preset).fills) {
    const double scale = app().device.scale;
    drawn_ = wanted_;
    return setImage(
        {fillSampleImage((bounds().size() * scale).toSize(), scale, canvas->filling, wanted_.color), scale});
  }
  if (std::exchange(drawn_, wanted_) == wanted_) return;
  const double scale = app().device.scale, size = std::max(wanted_.size, 0.1), width = shownWidth(size) * scale;
  const QSize pixels = (bounds().size() * scale).toSize();
  const QImage ground = underpainting(pixels);
  const Bytes rgba = Engine_DrawPreview(
      {.width = pixels.width(),
       .height = pixels.height(),
       .scale = float(width / size),
       .underpainting = ground.isNull() ? Bytes() : makeBytes(ground.constBits(), ground.sizeInBytes()),
       .preset = wanted_.preset.path().toStdString(),
       .color = {wanted_.color.redF(), wanted_.color.greenF(), wanted_.color.blueF()},
       .size = float(size),
       .opacity = float(wanted_.opacity),
       .texture = float(1 - wanted_.texture),
       .contrast = float(wanted_.contrast),
       .textureEnabled = wanted_.textureEnabled,
       .way = wayOfPen(pixels, width)});
  if (!rgba) return setImage({});
  const QImage stroke = imageWithPixels(rgba, pixels);
  setImage({stroke.convertToFormat(QImage::Format_ARGB32_Premultiplied), scale});
}
