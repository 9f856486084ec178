#pragma once
// Papers tried out under the drawing. Laying a paper down clears the bottom layer, so all of them together become one
// undo step, or are taken back without a trace. Nothing else may change the drawing in between.

#include "document/drawing/current_paper.h"
#include "ui/canvas/below_drawing.h"

class PaperTrial {
 public:
  // The paper that lies there already is laid down again only `afresh`: to get rid of what is painted on it.
  void show(const PaperChoice& choice, bool afresh = false);
  void keep();
  void takeBack();

 private:
  std::optional<BelowDrawing> end();

  std::optional<BelowDrawing> underWay_;
};
