#pragma once
// The gradient follows the finger as a picture of the document's size, which the engine shows and lays down like a
// stroke.

#include <QPointF>
#include <QSize>
#include <QTransform>

#include "ui/canvas/fill/fill_settings.h"

class QuilloraView;

class GradientTool {
 public:
  explicit GradientTool(QuilloraView& view) : view_(view) {}
  // Points are drawable pixels. Moves only take note; the picture is drawn once a frame.
  void begin(QPointF at);
  void move(QPointF at);
  void end(QPointF at);  // lays it onto the layer
  void cancel();         // as if it had never been
  void sheetDidMove(const QTransform& way) { start_ = way.map(start_), current_ = way.map(current_); }
  void drawGradient();
  // The layer as a halftone, its dots as wide as the gradient's way is long. By GL names, inside the engine's frame.
  void renderLayer(unsigned framebuffer, unsigned layer);

 private:
  QPointF inDocument(QPointF drawablePoint) const;
  QuilloraView& view_;
  QPointF start_, current_;
  bool begun_ = false, changed_ = false;
};

// From the touch-down to the finger, in document pixels. The pixels' first row is the document's bottom row, as the
// engine wants it. `dotWidth` is the halftone's.
std::vector<std::uint8_t> gradientPixels(const GradientSettings& settings, double opacity, QPointF start, QPointF end,
                                         QSize size, double dotWidth);
