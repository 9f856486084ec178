#pragma once
// The rows of the layers panel, top layer first. Rows come, go and make room for each other, and a long press lifts
// one to be dragged. What becomes of the layers is the panel's business.

#include "ui/common/look.h"
#include "ui/tools/layers/layer_button.h"

// Where a layer goes that is dragged: to another place, or into the layer right below it. The bottom layer stays.
struct LayerDrop {
  enum Kind { None, Move, Merge } kind = None;
  int layer = 0;  // its new place, or the layer it merges with
  bool operator==(const LayerDrop&) const = default;
};
LayerDrop layerDropAt(int layers, int dragged, double middle);  // of the dragged row, in rows from the top

struct LayerListViewDelegate {
  virtual ~LayerListViewDelegate() = default;
  virtual void layerListDidMakeRow(QuilloraLayerButton&) {}
  virtual bool layerListShouldDrag() { return true; }  // asked when a row is lifted, and again when it is let go
  virtual bool layerListShouldMerge(int /*layer*/, int /*onto*/) { return true; }
  virtual void layerListDidDrop(int /*layer*/, LayerDrop) {}  // the rows are in their new order already
};

class LayerListView : public DrawingPimmScrollView, public GestureDelegate {
 public:
  using Row = QuilloraLayerButton;
  using DrawingPimmScrollView::DrawingPimmScrollView;
  Delegate<LayerListViewDelegate> listDelegate;

  int count() const { return int(rows_.size()); }
  Row& row(int layer) const { return *rows_[layer]; }
  bool isVisible(int layer) const;
  void scrollToLayer(int layer, bool animated);

  void setCount(int count);  // at once
  void insertRow(int layer);
  void removeRow(int layer);
  void cancelDrag();

 private:
  using Rows = QList<Ref<Row>>;  // by layer, so from the bottom of the list to its top
  Ref<Row> makeRow();
  void arrange(Rows rows, bool animated);  // these are the rows now: some come, some go, the others make room
  void placeRows();

  bool gestureRecognizerShouldReceiveTouch(Gesture&, Touch&) override;
  bool gestureRecognizerShouldBegin(Gesture&) override;
  void followPress(Gesture& press);
  void beginDrag(Gesture& press);
  void moveDraggedRow();
  void scrollAtEdges();
  void endDrag(bool dropped);

  struct Drag {
    Ref<Row> row;
    Gesture* press;  // the row's
    double grab;     // from the finger to the middle of the row
    LayerDrop drop;
    bool moved = false;  // the list lies still under a row that was only lifted
  };
  Rows rows_;
  std::optional<Drag> drag_;
};
