#pragma once
// Decides where a stroke is painted, draws it, and shows it with its layer.
//
//                    painted into                              when it ends
//   dry brush        the drawing layer, over the current one   laid onto the current layer
//   wet brush        the drawing layer, over the wet one       laid onto the wet layer, which dries later (wet_paint.h)
//   smudge           the current layer itself                  stays
//   wet eraser       the wet layer itself                      stays
//   lasso            nothing; its outline is kept              filled into the drawing layer, then as a dry brush
//
// Each of them becomes one undo step when it ends; until then nothing is read back from the GPU.

#include "engine/geometry.h"
#include "engine/layers/layer_copy.h"
#include "engine/stroke/joined_regions.h"
#include "engine/stroke/stroke_context.h"
#include "engine/stroke/stroke_tail.h"

namespace engine {

class DrawingRenderer;

class StrokeRenderer {
 public:
  explicit StrokeRenderer(DrawingRenderer& renderer) : renderer_(renderer) {}

  bool MakeNextSurface();      // of those that the loaded tool's strokes need; whether one was missing
  void BeginStroke(bool tap);  // chooses the target layer
  // Draws what came in since the last frame. Gives the canvas points it touched.
  Rect RenderStroke(bool ended);
  Rect RenderTap();
  bool IsSoakingIn() const { return begun_ && tail_.IsSoakingIn(); }
  void EndStroke();     // lays the stroke onto its layer, or keeps it wet
  void CancelStroke();  // its paint is taken back before anything else is drawn

  // The layer that the stroke, or else the wet paint, lies over.
  int PaintedLayer() const;
  bool HasFloating() const;  // whether anything floats over that layer: paint, a sticker, a fill that spreads
  // Draws that layer with what floats over it on top of what lies below it, into `destination`. When it simply lies on
  // top, that is where the picture of the others must be already.
  bool LiesOnTop(const Layer& current) const;
  void CompositeCurrentLayer(Layer& current, Layer& destination, const Layer* below);

  void Reset();

 private:
  void EnterSheet(Vec2 from, Vec2 to);
  void TakeBack();
  bool IsDot() const;
  void ReplaceByTap();
  void BindTarget(const Layer& layer) const;
  void DrawSegment(const Segment& segment, Rect& touched);
  void DrawSegments(Rect& touched);
  void Flush(bool force, Rect& touched);
  void Painted(const Rect& touched);
  std::vector<DrawState::Box> PaintedParts() const;
  bool HasChangedTarget(DrawState::Box box) const;

  DrawingRenderer& renderer_;
  JoinedRegions regions_{renderer_};
  bool begun_ = false, cancelled_ = false;
  bool onSheet_ = false;                         // the stroke has been on the canvas, not only beside it
  bool paintsDirectly_ = false, masks_ = false;  // into the current layer; with an alpha layer
  LayerCopy before_;                             // of a layer that is painted directly
  std::mt19937 random_;  // as the stroke found it, and the brush's seeds: one that is cancelled has never been
  StrokeState seeds_;
  StrokeTail tail_{renderer_,
                   {.draw = [this](const Segment& segment, Rect& touched) { DrawSegment(segment, touched); },
                    .flush = [this](Rect& touched) { Flush(true, touched); }}};
  std::vector<std::pair<int, int>> rows_;  // how far the paint reaches in each row of the canvas: first pixel, end
  Rect waiting_;                           // where stamps lie that aren't drawn yet
};

}  // namespace engine
