#pragma once
// A sample stroke, drawn by the brush itself on the drawing's paper: what is seen here is what the next stroke will be.

#include "kit/controls/control.h"
#include "ui/common/preset_name.h"

class QuilloraPopupSettingsPreviewView : public ImageView {
 public:
  using ImageView::ImageView;
  // `paints`: otherwise the brush works with paint that is there already, and gets some.
  void setBrush(const PresetName& preset, const QColor& color, bool paints);
  void setOpacity(double value);  // the values of the sliders
  void setTexture(double value);
  void setContrast(double value);
  void setSize(double canvasPoints);
  void setTextureEnabled(bool enabled);

  void layoutSubviews() override;  // draws the stroke: once for a frame, however often a slider has moved

 private:
  struct Shown {
    PresetName preset;
    QColor color;
    bool paints = true, textureEnabled = true;
    double opacity = 1, size = 1, texture = 0, contrast = 0;
    bool operator==(const Shown&) const = default;
  };
  Shown& change();
  QImage underpainting(QSize pixels) const;

  Shown wanted_, drawn_;
};
