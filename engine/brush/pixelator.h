#pragma once
// Fills the cells of a grid that the stroke enters, with its own colour or with that of the picture under them.

#include <deque>

#include "engine/brush/brush_base.h"
#include "engine/gl/gl.h"

namespace engine {

enum class AutoColor { Off, Paper, Main };  // from the lowest layer, from the current one
AutoColor AutoColor_FromName(std::string_view name);

class Pixelator : public BrushBase {
 public:
  explicit Pixelator(StrokeContext& context) : context_(context) {}

  Color color{0, 0, 0, 0.05f};
  float width = 12;  // of a cell, canvas points
  AutoColor autoColor = AutoColor::Off;
  int blendSrcFactor = GL_ONE, blendDstFactor = GL_ONE_MINUS_SRC_ALPHA;

  bool HasColor() const override { return autoColor == AutoColor::Off; }
  void SetColor(const Color& wanted) override { color = {wanted.r, wanted.g, wanted.b, color.a}; }
  std::optional<float> GetWidth() const override { return width; }
  void SetWidth(float canvasPoints) override { width = std::max(canvasPoints, 1.f); }
  bool IsSizedInPoints() const override { return true; }

  void BeginStroke(Vec2 start) override { last_.clear(), saved_.clear(); }
  Rect StrokeSegment(const Segment&) override;
  Rect Tap(Vec2 point) override;
  void SetShader(std::string_view name) override;
  const ShaderProgram* GetShader() const override { return shader_; }
  void SaveState() override { saved_.push_back(last_); }
  void RestoreState() override;
  void ForgetState() override { saved_.pop_front(); }
  void SetKeyValue(Key, float value) override;

 private:
  struct Cell {
    int column, row;
    bool operator==(const Cell&) const = default;
  };
  float CellSize() const;
  Cell CellAt(Vec2 point) const;
  Rect Enter(Vec2 point);  // fills the cells that are new, everywhere the ruler wants it
  Rect Fill(Cell);
  Color SampleColor(const Rect& cell) const;

  StrokeContext& context_;
  const ShaderProgram* shader_ = nullptr;
  std::vector<Cell> last_;  // where the stroke and its copies are
  std::deque<std::vector<Cell>> saved_;
};

}  // namespace engine
