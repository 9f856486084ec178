#pragma once
// The screen on which palettes are picked, loaded into the drawing, saved from it, created and deleted. The first row
// holds the drawing's own colours, the palettes follow.

#include "document/color_palettes.h"
#include "kit/controller.h"
#include "kit/scroll.h"

class DrawingPimmButton;

class QuilloraColorPaletteViewController : public Controller {
 public:
  std::function<void()> onDismiss;
  void showIn(View& screen);
  void loadView() override;

  // Up to 27 colours of a palette, evenly taken, as places in its list.
  static QList<int> mosaicIndexes(int count);

 protected:
  void onViewWillAppear() override;

 private:
  class Row;
  int selectedRow() const;
  Colors colorsOfRow(int row) const;
  void reload();
  void selectRowAtIndex(int row);
  void showRow(int row);      // when it can't be seen
  void scrollToRow(int row);  // to the middle
  void tapped(int row);
  void share();
  void create();
  void remove();
  void removeSelected();
  void dismiss();
  void notify();
  void setVisible(bool visible);

  Ref<ScrollView> list_;
  QList<Ref<Row>> rows_;
  Ref<DrawingPimmButton> shareButton_, removeButton_;
  std::optional<Colors> documentColors_;
  bool documentColorsSelected_ = false, documentColorsSaved_ = false;
};
