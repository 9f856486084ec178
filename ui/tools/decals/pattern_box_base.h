#pragma once
// Base of the boxes that offer tiles: one tile is chosen, carries a ring, and has its preset loaded. By itself it
// offers the roller patterns; the boxes that are built on it bring tiles and presets of their own.

#include "ui/common/button.h"
#include "ui/tools/box_system.h"
#include "ui/tools/decals/tile_renderer.h"

class DrawingPimmWallPaperViewController : public DrawingPimmBoxSystemViewController,
                                           public DrawingPimmRadioButtonsDelegate {
 public:
  DrawingPimmWallPaperViewController();

  virtual void loadCurrentPreset();  // of `lastSelectedTool`
  virtual void updateButtonColorWithComponents(const ColorComponents& color, const ColorComponents& harmonic);
  void selectAtOpening() override;

  void loadView() override;
  void needsViewUnload() override;

 protected:
  // The tiles lie in `mainScrollView`, and their tags tell them apart.
  void setTiles(const QList<Ref<Button>>& tiles);
  void showNoSelection();
  const Ref<TileRenderer>& renderer() const { return renderer_; }

 private:
  void radioButtonsValueChanged(DrawingPimmRadioButtons& group) override;
  void setWallPaperButtonsColor();
  void showPageOf(const View& tile);

  Ref<TileRenderer> renderer_ = make<TileRenderer>();
  Ref<DrawingPimmRadioButtons> radioButtons_;
  Ref<View> selectedItem_;
  bool isOpening_ = false;  // the selection is made by code, not by a tap
  QColor color_ = Qt::black, harmonicColor_ = Qt::white;
};
