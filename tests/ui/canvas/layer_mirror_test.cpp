#include "ui/canvas/layer_mirror.h"

#include <gtest/gtest.h>

namespace {

// Five layers that can be told apart by their blend mode.
LayerList five() {
  LayerList layers(5);
  for (int i = 0; i < 5; ++i) layers[i].blendMode = BlendMode(i);
  return layers;
}

QList<int> modes(const LayerList& layers) {
  QList<int> all;
  for (const LayerSettings& layer : layers) all.append(int(layer.blendMode));
  return all;
}

}  // namespace

TEST(LayerMirror, FollowsUndoAndRedo) {
  struct Case {
    std::string record;
    QList<int> undone, redone, touched;
  };
  // A layer that comes back has the default mode 0: its settings have records of their own.
  for (const auto& c : std::vector<Case>{
           {"addLayer#64#64", {0, 1, 2, 3}, {0, 1, 2, 3, 4, 0}, {4}},
           {"deleteLayer#2", {0, 1, 0, 2, 3, 4}, {0, 1, 3, 4}, {2, 3, 4}},
           {"mergeLayer#3#1", {0, 0, 2, 0, 3, 4}, {0, 0, 2, 4}, {1, 2, 3, 4}},
           {"mergeLayer#1#3", {0, 0, 1, 0, 3, 4}, {0, 2, 0, 4}, {1, 2, 3, 4}},
           {"duplicateLayer#1", {0, 1, 3, 4}, {0, 1, 1, 2, 3, 4}, {1, 2, 3, 4}},
           {"move#4#1", {0, 2, 3, 4, 1}, {0, 4, 1, 2, 3}, {1, 2, 3, 4}},
           {"setLayerCompositingMode#2#7#9", {0, 1, 7, 3, 4}, {0, 1, 9, 3, 4}, {2}},
           {"layer#3#0", {0, 1, 2, 3, 4}, {0, 1, 2, 3, 4}, {3}},
           {"layer#4294967294#0", {0, 1, 2, 3, 4}, {0, 1, 2, 3, 4}, {}},  // a work layer of the engine
           {"group#0x55d0", {0, 1, 2, 3, 4}, {0, 1, 2, 3, 4}, {}},
           {"move#9#1", {0, 1, 2, 3, 4}, {0, 1, 2, 3, 4}, {1, 2, 3, 4}},  // no such layer
       }) {
    LayerList layers = five();
    const UndoRecord record(c.record);
    EXPECT_EQ(layersTouchedBy(record, 5), c.touched) << c.record;
    undoInLayers(layers, record);
    EXPECT_EQ(modes(layers), c.undone) << "undo " << c.record;
    layers = five();
    redoInLayers(layers, record);
    EXPECT_EQ(modes(layers), c.redone) << "redo " << c.record;
  }
}

TEST(LayerMirror, ReadsSettingsOldAndNew) {
  LayerList layers = five();
  const UndoRecord opacity(UndoRecord::SetLayerOpacity, 1, 0.5f, 0.75f);
  undoInLayers(layers, opacity);
  EXPECT_EQ(layers[1].opacity, 50);
  redoInLayers(layers, opacity);
  EXPECT_EQ(layers[1].opacity, 75);
  redoInLayers(layers, UndoRecord("hideLayer#1#0#1"));
  EXPECT_TRUE(layers[1].hidden);
  redoInLayers(layers, UndoRecord("duplicateLayer#1"));
  undoInLayers(layers, UndoRecord("hideLayer#2#0#1"));
  EXPECT_TRUE(layers[1].hidden) << "the copy is independent";
}
