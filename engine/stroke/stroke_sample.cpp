#include "engine/stroke/stroke_sample.h"

#include "engine/renderer.h"

namespace engine {
namespace {

constexpr int kPaintedLayer = 1;

void TakeUpBrush(PresetApplication& tool, const StrokeSample& sample) {
  tool.LoadPreset(sample.preset, {});
  tool.SetColor(sample.color[0], sample.color[1], sample.color[2]);
  tool.SetStrokeCompositingMode(Normal);
  tool.SetWidth(sample.size);
  tool.SetOpacity(sample.opacity);
  tool.SetTextureEnabled(sample.textureEnabled);
  tool.SetTexture(sample.texture);
  tool.SetContrast(sample.contrast);
}

// The stroke is never laid down, which would keep pixels for undo. It looks the same while it floats, also when wet.
void DrawStroke(DrawingRenderer& sheet, const std::vector<StrokeSample::Point>& way) {
  for (const auto& point : way) {
    const StrokeInput pen{.time = point.time, .hasPressure = true, .pressure = point.pressure};
    if (sheet.input.InProgress())
      sheet.input.OnTouchMoved(pen, point.x, point.y);
    else
      sheet.input.OnTouchBegan(pen, point.x, point.y, true);
  }
  sheet.stroke.BeginStroke(false);
  sheet.Damage(sheet.stroke.RenderStroke(true));
}

}  // namespace

// The sheet is a renderer of its own. That costs little: it is small, and shares programs and textures with the
// drawing's. Paper and grains of layers keep the drawing's scale, also where the stroke is seen from further away.
Bytes DrawSample(const StrokeSample& sample, const DrawingRenderer& drawing) {
  if (!drawing.HasSurface() || sample.width <= 0 || sample.height <= 0 || sample.scale <= 0) return nullptr;
  DrawingRenderer sheet;
  sheet.OnSurfaceCreated(sample.width, sample.height, sample.scale, sample.scale);
  sheet.pixels.SetPaper(drawing.pixels.GetPaper(), {}, false);
  sheet.layers.SetCurrentIndex(kPaintedLayer);
  if (sample.underpainting) sheet.pixels.SetLayerBaseRawData(kPaintedLayer, sample.underpainting, {});
  TakeUpBrush(sheet.preset, sample);
  if (!sheet.preset.brush() || sheet.preset.IsLasso()) return nullptr;
  DrawStroke(sheet, sample.way);
  return makeBytes(sheet.CompositeDocument(false).ReadPicture());
}

}  // namespace engine
