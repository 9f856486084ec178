#include "ui/canvas/layer_mirror.h"

#include <gtest/gtest.h>

namespace {

// Five layers that can be told apart by their blend mode.
LayerMirror five() {
  LayerMirror mirror(5);
  for (int i = 0; i < 5; ++i) mirror[i].blendMode = BlendMode(i);
  return mirror;
}

QList<int> modes(const LayerMirror& mirror) {
  QList<int> all;
  for (int i = 0; i < mirror.count(); ++i) all.append(int(mirror[i].blendMode));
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
    LayerMirror mirror = five();
    EXPECT_EQ(mirror.touchedBy(UndoRecord(c.record)), c.touched) << c.record;
    mirror.undo(UndoRecord(c.record));
    EXPECT_EQ(modes(mirror), c.undone) << "undo " << c.record;
    mirror = five();
    mirror.redo(UndoRecord(c.record));
    EXPECT_EQ(modes(mirror), c.redone) << "redo " << c.record;
  }
}

TEST(LayerMirror, ReadsSettingsOldAndNew) {
  LayerMirror mirror = five();
  const UndoRecord opacity(UndoRecord::SetLayerOpacity, 1, 0.5f, 0.75f);
  mirror.undo(opacity);
  EXPECT_EQ(mirror[1].opacity, 50);
  mirror.redo(opacity);
  EXPECT_EQ(mirror[1].opacity, 75);
  mirror.redo(UndoRecord("hideLayer#1#0#1"));
  EXPECT_TRUE(mirror[1].hidden);
  mirror.redo(UndoRecord("duplicateLayer#1"));
  mirror.undo(UndoRecord("hideLayer#2#0#1"));
  EXPECT_TRUE(mirror[1].hidden) << "the copy is independent";
}
