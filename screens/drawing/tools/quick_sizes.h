#pragma once
// Three dots in the phone's dock: the brush in hand thin, as it is set, and bold. The choice holds for every brush that
// follows, and leaves their settings alone.

#include "ui/common/button.h"

enum class QuickSize { Low, Own, High };

class QuickSizesView : public View {
 public:
  explicit QuickSizesView(QRectF frame);
  void choose(QuickSize size);

  // Told whenever the engine has been given the brush as it is set, 0 to 1. The opacity comes last.
  void setSelectedPresetWidth(double width) { width_ = float(width); }
  void setSelectedPresetOpacity(double opacity) { scaleBrush(float(opacity)); }

 private:
  void scaleBrush(float opacity);
  void showChoice();

  QList<Ref<DrawingPimmButton>> dots_;  // by QuickSize
  QuickSize chosen_ = QuickSize::Own;
  float width_ = 0;
};
