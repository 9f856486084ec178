#pragma once
// Paint that hasn't dried yet, and how it dries: plainly, or with darker edges like a watercolour.

namespace engine {

class DrawingRenderer;

class WetPaint {
 public:
  explicit WetPaint(DrawingRenderer& renderer) : renderer_(renderer) {}

  bool IsStrokeWet() const;
  bool NeedsDrying() const;  // or there is paint in the colour map
  bool IsColorMapClean() const;
  bool WillDarkenEdges() const;
  bool Dry();               // queues it; whether there was anything
  void DryPendingStroke();  // at once
  void ApplyStroke();       // lays the drawing layer onto the current one
  void DarkenMainLayerEdges();

 private:
  DrawingRenderer& renderer_;
};

}  // namespace engine
