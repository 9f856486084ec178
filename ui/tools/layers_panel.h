#pragma once
// The layers of the drawing, top layer first: select, add, move, merge and edit them, and choose the paper's colour.

#include <set>

#include "kit/controller.h"
#include "kit/scroll.h"
#include "services/loop.h"

class DrawingPimmButton;
class QuilloraEngineWrapper;
class QuilloraLayerButton;
class QuilloraLayerOptionsView;

class QuilloraLayersViewController : public Controller {
 public:
  static constexpr QSizeF kSize{300, 616};
  QuilloraLayersViewController();
  ~QuilloraLayersViewController() override;
  std::function<void()> onChoosePaperColor;

  void reload();  // after every change of the layers, undo and redo included
  void loadView() override;

 protected:
  void onViewDidAppear() override;

 private:
  static constexpr double kHeader = 53, kFooter = 52;
  int rowOfLayer(int layer) const;  // and the other way round: the order is turned
  Ref<QuilloraLayerButton> makeRow(int layer);
  void placeRows();
  void updateRow(int layer);
  void askForThumbnails();
  void select(int layer);
  void currentLayerChanged();
  bool busy() const;

  void addLayer();
  void showOptions(int layer);
  void closeOptions();
  void updateOptions();

  // Dragging a layer: between two others it moves there, onto its neighbour below it merges.
  struct Drop {
    enum Kind { None, Move, Merge } kind = None;
    int layer = 0;
  };
  void dragLayer(class Gesture& gesture, QuilloraLayerButton& row);
  Drop dropAt(int dragged, double y) const;
  void finishDrag(int dragged, Drop drop);

  Ref<ScrollView> list_;
  QList<Ref<QuilloraLayerButton>> rows_;  // by layer
  std::map<int, Image> thumbnails_;       // by layer
  std::set<int> stale_;                   // layers whose thumbnail has to be made anew
  Ref<DrawingPimmButton> addButton_;
  Ref<View> paperColor_, dropLine_;
  Ref<QuilloraLayerOptionsView> options_;
};
