#include "engine/brush/pixelator.h"

#include <algorithm>
#include <cmath>

#include "engine/gl/shader_program.h"
#include "engine/layers/layer.h"

namespace engine {
namespace {

constexpr float kSmallestCell = 0.5f, kFarthest = 1e6f;  // canvas points

}  // namespace

AutoColor AutoColor_FromName(std::string_view name) {
  if (name == "paper" || name == "true") return AutoColor::Paper;
  return name == "main" ? AutoColor::Main : AutoColor::Off;
}

void Pixelator::SetShader(std::string_view name) { shader_ = ShaderProgram::Get(name); }

void Pixelator::SetKeyValue(Key key, float value) {
  switch (key) {
    case Key::Width:
      width = value;
      break;
    case Key::ColorR:
      color.r = value;
      break;
    case Key::ColorG:
      color.g = value;
      break;
    case Key::ColorB:
      color.b = value;
      break;
    case Key::ColorA:
      color.a = value;
      break;
    default:
      break;
  }
}

float Pixelator::CellSize() const { return std::max(width, kSmallestCell); }

Pixelator::Cell Pixelator::CellAt(Vec2 point) const {
  const float size = CellSize();
  const auto index = [size](float x) {
    return static_cast<int>(std::floor(std::clamp(x, -kFarthest, kFarthest) / size));
  };
  return {index(point.x), index(point.y)};
}

Rect Pixelator::StrokeSegment(const Segment& segment) {
  const Vec2 way = segment.to - segment.from;
  // A quarter of a cell: only corners that are barely touched stay empty. The end belongs to the next segment.
  const int steps = std::max(1, static_cast<int>(std::min(4 * Length(way) / CellSize(), kFarthest)));
  Rect touched;
  for (int i = 0; i < steps; ++i)
    touched.Unite(Enter(segment.from + way * (static_cast<float>(i) / static_cast<float>(steps))));
  return touched;
}

void Pixelator::RestoreState() {
  last_ = std::move(saved_.back());
  saved_.pop_back();
}

Rect Pixelator::Tap(Vec2 point) {
  last_.clear();
  return Enter(point);
}

Rect Pixelator::Enter(Vec2 point) {
  std::vector<Cell> cells;
  for (const Vec2 place : context_.mapPoint ? context_.mapPoint(point) : std::vector{point})
    cells.push_back(CellAt(place));
  Rect touched;
  for (const Cell cell : cells)
    if (std::ranges::find(last_, cell) == last_.end()) touched.Unite(Fill(cell));
  last_ = std::move(cells);
  return touched;
}

Rect Pixelator::Fill(Cell cell) {
  const float size = CellSize();
  const Rect area{static_cast<float>(cell.column) * size, static_cast<float>(cell.row) * size, size, size};
  if (!shader_) return {};
  if (context_.measured) {
    AddBox(*context_.measured, area);
    return area;
  }
  const Color paint = autoColor == AutoColor::Off ? color : SampleColor(area);
  draw.UseProgram(shader_);
  draw.modelView = {};
  draw.BlendFunc(blendSrcFactor, blendDstFactor);
  draw.Color(paint.r * paint.a, paint.g * paint.a, paint.b * paint.a, paint.a);
  draw.DrawQuad(area);
  return area;
}

Color Pixelator::SampleColor(const Rect& cell) const {
  const Layer* layer = autoColor == AutoColor::Paper ? context_.background : context_.current;
  if (!layer) return {};
  const Vec2 scale = context_.contentScale;
  const int height = layer->height();
  const int left = std::clamp(static_cast<int>(cell.x * scale.x), 0, layer->width());
  const int right = std::clamp(static_cast<int>((cell.x + cell.width) * scale.x), 0, layer->width());
  const int bottom = std::clamp(height - static_cast<int>((cell.y + cell.height) * scale.y), 0, height);
  const int top = std::clamp(height - static_cast<int>(cell.y * scale.y), 0, height);
  if (left >= right || bottom >= top) return {};

  const std::vector<std::uint8_t> rgba = layer->ReadPixels(left, bottom, right - left, top - bottom);
  float r = 0, g = 0, b = 0;
  int painted = 0;
  for (std::size_t i = 0; i < rgba.size(); i += 4) {
    const float alpha = rgba[i + 3];
    if (alpha == 0) continue;
    r += rgba[i] / alpha, g += rgba[i + 1] / alpha, b += rgba[i + 2] / alpha;
    ++painted;
  }
  if (!painted) return {};
  const float count = static_cast<float>(painted);
  return {r / count, g / count, b / count, color.a};
}

}  // namespace engine
