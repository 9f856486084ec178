#pragma once
// The layers of the drawing, top layer first: select, add, move, merge and edit them, and choose the paper's colour.

#include <set>

#include "kit/controller.h"
#include "kit/scroll.h"

class DrawingPimmButton;
class Gesture;
class QuilloraLayerButton;
class QuilloraLayerOptionsView;

// Where a layer goes that is dragged: to another place, or into the layer right below it. The bottom layer stays.
struct LayerDrop {
  enum Kind { None, Move, Merge } kind = None;
  int layer = 0;  // its new place, or the layer it merges with
  bool operator==(const LayerDrop&) const = default;
};
LayerDrop layerDropAt(int layers, int dragged, double middle);  // of the dragged row, in rows from the top

class QuilloraLayersViewController : public Controller, public ScrollDelegate {
 public:
  static constexpr QSizeF kSize{300, 616};
  QuilloraLayersViewController();
  std::function<void()> onChoosePaperColor;

  void reload();  // after every change of the layers, undo and redo included
  void loadView() override;

 protected:
  void onViewDidAppear() override;
  void onViewDidDisappear() override;

 private:
  using Row = QuilloraLayerButton;
  using Rows = QList<Ref<Row>>;  // by layer, so from the bottom of the list to its top
  static constexpr double kHeader = 53, kFooter = 52;

  Ref<Row> makeRow();
  void arrange(Rows rows, bool animated);  // these are the rows now: some come, some go, the others make room
  void placeRows();
  void updateRow(int layer);
  void askForThumbnails();
  void scrollViewDidScroll(ScrollView&) override { askForThumbnails(); }
  void showLayer(int layer, bool animated);

  bool busy() const;
  // What a button does to the layer that its row or sheet is tagged with; nothing while the canvas is busy.
  std::function<void(View&)> change(std::function<void(int layer)> operation);
  void select(int layer);
  void addLayer();
  void deleteLayer(int layer);
  void duplicateLayer(int layer);

  void showOptions(int layer);
  void updateOptions();
  void closeOptions();

  struct Drag {
    Ref<Row> row;
    Gesture* gesture;
    double grab;  // from the finger to the middle of the row
    LayerDrop drop;
  };
  void dragLayer(Gesture& gesture, Row& row);
  void moveDraggedRow();
  void scrollAtEdges();
  void endDrag(bool drop);

  Ref<ScrollView> list_;
  Rows rows_;
  std::set<int> stale_;  // layers whose picture has to be made anew
  std::optional<Drag> drag_;
  Ref<View> paperColor_;
  Ref<QuilloraLayerOptionsView> options_;
};
