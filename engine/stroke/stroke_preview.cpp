#include "engine/stroke/stroke_preview.h"

#include <bit>

#include "engine/renderer.h"

namespace engine {
namespace {

constexpr int kPaintedLayer = 1;

void TakeUpBrush(PresetApplication& tool, const StrokePreview& preview) {
  tool.LoadPreset(preview.preset, {});
  tool.SetColor(preview.color[0], preview.color[1], preview.color[2]);
  tool.SetStrokeCompositingMode(Normal);
  tool.SetWidth(preview.size);
  tool.SetOpacity(preview.opacity);
  tool.SetTextureEnabled(preview.textureEnabled);
  tool.SetTexture(preview.texture);
  tool.SetContrast(preview.contrast);
}

// The stroke is never laid down, which would keep pixels for undo. It looks the same while it floats, also when wet.
void DrawStroke(DrawingRenderer& sheet, const std::vector<StrokePreview::Point>& way) {
  for (const auto& point : way) {
    const PenSample pen{.time = point.time, .hasPressure = true, .pressure = point.pressure};
    if (sheet.input.InProgress())
      sheet.input.OnTouchMoved(pen, point.x, point.y);
    else
      sheet.input.OnTouchBegan(pen, point.x, point.y, true);
  }
  sheet.stroke.BeginStroke(false);
  sheet.Damage(sheet.stroke.RenderStroke(true));
}

// The sheet is a renderer of its own. That costs little: it is small, and shares programs and textures with the
// drawing's. Paper and grains of layers keep the drawing's scale, also where the stroke is seen from further away.
bool DrawOn(DrawingRenderer& sheet, const StrokePreview& preview, const DrawingRenderer& drawing) {
  if (!drawing.HasSurface() || preview.width <= 0 || preview.height <= 0 || preview.scale <= 0) return false;
  sheet.OnSurfaceCreated(preview.width, preview.height, preview.scale, preview.scale);
  sheet.pixels.SetPaper(drawing.pixels.GetPaper(), {}, false);
  sheet.layers.SetCurrentLayerIndex(kPaintedLayer);
  if (preview.underpainting) sheet.pixels.SetLayerBaseRawData(kPaintedLayer, preview.underpainting, {});
  TakeUpBrush(sheet.preset, preview);
  if (!sheet.preset.HasBrush() || sheet.preset.IsLasso()) return false;
  DrawStroke(sheet, preview.way);
  return true;
}

}  // namespace

Bytes DrawPreview(const StrokePreview& preview, const DrawingRenderer& drawing) {
  DrawingRenderer sheet;
  return DrawOn(sheet, preview, drawing) ? makeBytes(sheet.CompositeDocument(false).ReadPicture()) : nullptr;
}

int RehearsePreset(const std::string& preset, int programs, const DrawingRenderer& drawing) {
  if (drawing.input.InProgress()) return programs;  // a bad moment
  constexpr int kSide = 60, kPowerOfTwo = 64;
  // A driver may build a program once more for textures whose sides are powers of two.
  const auto like = [](int side) { return std::has_single_bit(unsigned(side)) ? kPowerOfTwo : kSide; };
  // As large and coarse as brushes are by default: others take other programs.
  StrokePreview preview{.scale = drawing.contentScale.x, .preset = preset, .size = 100, .texture = 0, .contrast = 1};
  for (int i = 0; i < 6; ++i) preview.way.push_back({i * 8, 10 + 8.f * float(i), kSide / 2.f, 0.5f});
  Rehearsal rehearsal(programs);
  for (const auto [width, height] :
       {std::pair(like(drawing.canvasWidth), like(drawing.canvasHeight)), {kSide, kSide}}) {
    preview.width = width, preview.height = height;
    DrawingRenderer sheet;
    if (!DrawOn(sheet, preview, drawing)) return 0;
    sheet.wetPaint.Prepare();
    sheet.CompositeDocument(false);
    if (rehearsal.HasLeftOut()) break;
  }
  return rehearsal.Programs();
}

}  // namespace engine
