#pragma once
// Papers tried out under the drawing. Laying a paper down clears the bottom layer, so all of them together become one
// undo step, or are taken back without a trace. Nothing else may change the drawing in between.

#include "document/drawing/current_paper.h"

class PaperTrial {
 public:
  void show(const PaperChoice& choice);  // the paper that lies there already isn't laid down again
  void keep();
  void takeBack();

 private:
  bool underWay_ = false;
};
