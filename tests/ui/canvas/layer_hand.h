#pragma once
// Somebody who does anything to the layers of a drawing, in any order.

#include <random>

#include "tests/ui/canvas/canvas_stage.h"

class LayerHand {
 public:
  explicit LayerHand(CanvasStage& stage, unsigned seed) : stage_(stage), random_(seed) {}

  int any(int count) { return int(random_() % unsigned(count)); }
  const std::string& journal() const { return journal_; }  // what was done, to repeat a failure by hand

  void doSomething() {
    constexpr int kModes[] = {0, 1, 2, 4, 10};
    constexpr const char* kBrushes[] = {"marker.02", "watercolor.01", "ink.04", "smudge.01"};
    auto& bridge = stage_.bridge();
    const int count = bridge.numberOfLayers(), layer = any(count), other = any(count);
    const int what = any(13);
    journal_ += " " + std::to_string(what) + ":" + std::to_string(layer) + "," + std::to_string(other);
    switch (what) {
      case 0:
        if (count < 6) bridge.addLayer(), bridge.setCurrentLayerIndex(bridge.currentLayerIndex() + 1);
        break;
      case 1:
        if (count < 6) bridge.duplicateLayerAtIndex(layer), bridge.setCurrentLayerIndex(layer + 1);
        break;
      case 2:
        if (count > 2) bridge.deleteLayerAtIndex(layer);
        break;
      case 3:
        if (count > 2 && layer != other) bridge.mergeLayerAtIndex(layer, other);
        break;
      case 4:
        if (layer && other) bridge.moveLayerFrom(layer, other), bridge.setCurrentLayerIndex(other);
        break;
      case 5:
        bridge.setLayerHidden(any(2), layer);
        break;
      case 6:
        bridge.setLayerBlendMode(BlendMode(kModes[any(5)]), layer);
        break;
      case 7:
        bridge.setLayerOpacity(30, layer, false);  // a slider on its way
        bridge.setLayerOpacity(20 + any(80), layer, true);
        break;
      case 8:
        bridge.setCurrentLayerIndex(layer);
        break;
      case 9:
      case 10: {
        if (!any(4)) stage_.choose(kBrushes[any(4)]);
        Engine_SetColor(float(any(2)), float(any(2)), float(any(2)));
        const QPointF from(10 + any(180), 10 + any(100));
        stage_.stage.drag({from, from + QPointF(any(60) - 30, any(60) - 30)}, 0.05);
        break;
      }
      case 11:
        stage_.view->undo();
        break;
      case 12:
        stage_.view->redo();
        break;
    }
    stage_.view->display();
  }

 private:
  CanvasStage& stage_;
  std::mt19937 random_;
  std::string journal_;
};
