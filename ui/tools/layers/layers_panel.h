#pragma once
// The layers of the drawing: select, add, move, merge and edit them, and choose the paper's colour. The list, the
// options sheet and the paper's row only display and report; here they meet the engine bridge.

#include <set>

#include "document/orientation.h"
#include "kit/controller.h"
#include "ui/tools/layers/layer_list.h"

class QuilloraLayerOptionsView;
class QuilloraLayerPaperHeaderView;

class QuilloraLayersViewController : public Controller, public ScrollDelegate, public LayerListViewDelegate {
 public:
  static constexpr const char* kHelp = "QuilloraLayersHelp";  // the key of the hint about its rows

  // `size`: at most; the panel is as high as its rows.
  explicit QuilloraLayersViewController(QSizeF size = {300, 616});
  std::function<void()> onChoosePaperColor;

  View& panel() { return *panel_; }  // what is seen of its view: it ends below the rows
  void reload();                     // after every change of the layers, undo and redo included
  void loadView() override;

 protected:
  void onViewDidAppear() override;
  void onViewDidDisappear() override;

 private:
  void layerListDidMakeRow(QuilloraLayerButton& row) override;
  bool layerListShouldDrag() override { return mayChange(); }
  bool layerListShouldMerge(int layer, int onto) override;
  void layerListDidDrop(int layer, LayerDrop drop) override;
  void scrollViewDidScroll(ScrollView&) override { askForThumbnails(); }
  void askForThumbnails();
  void fitHeight(bool animated);

  bool mayChange() const;
  // What a button does to the layer that its row or sheet is tagged with.
  std::function<void(View&)> change(std::function<void(int layer)> operation);
  void select(int layer);
  bool hasMemoryForLayer() const;  // otherwise the user is told
  void addLayer();
  void deleteLayer(int layer);
  void duplicateLayer(int layer);
  void transformLayer(int layer);

  void showOptions(int layer);
  void updateOptions();
  void closeOptions();
  void tryOpacity(QuilloraLayerOptionsView& sheet);
  void keepOpacity(QuilloraLayerOptionsView& sheet);

  const QSizeF size_;
  Ref<View> panel_;  // all that lies under the options
  Ref<View> footer_;
  Ref<LayerListView> list_;
  Ref<QuilloraLayerPaperHeaderView> paperHeader_;
  Ref<QuilloraLayerOptionsView> options_;
  int places_ = -1;                          // the bridge's, for which the rows stand
  std::set<int> stale_;                      // layers whose picture has to be made anew
  Orientation turn_ = Orientation::Upright;  // of the canvas, and the pictures
};
