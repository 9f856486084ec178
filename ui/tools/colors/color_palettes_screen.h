#pragma once
// The screen on which palettes are picked, loaded into the drawing, saved from it, created and deleted. The first row
// holds the drawing's own colours, the palettes follow.

#include "document/drawing/color_palettes.h"
#include "kit/controller.h"
#include "kit/controls/table.h"
#include "ui/tools/colors/color_palette_cell.h"

class DrawingPimmButton;
class QuilloraColorPaletteViewController;

struct QuilloraColorPaletteViewControllerDelegate {
  virtual ~QuilloraColorPaletteViewControllerDelegate() = default;
  virtual void colorPaletteViewControllerWillDismiss(QuilloraColorPaletteViewController&) {}  // removes the screen
};

class QuilloraColorPaletteViewController : public Controller,
                                           public TableSource,
                                           public QuilloraColorPaletteTableViewCellDelegate {
 public:
  Delegate<QuilloraColorPaletteViewControllerDelegate> delegate;
  void showIn(View& screen);
  void removeFromScreen();
  void loadView() override;
  void viewDidLoad() override;
  bool cellShouldShare(QuilloraColorPaletteTableViewCell&) override { return true; }  // its row can be saved or loaded

 protected:
  void onViewWillAppear() override;

 private:
  Ref<View> makeCard(QRectF frame, int corners);
  void setAlpha(double alpha);

  // The table
  int tableViewNumberOfRowsInSection(TableView&, int) override;
  double tableViewHeightForRow(TableView&, TableRow) override;
  Ref<View> tableViewViewForHeaderInSection(TableView&, int) override;
  Ref<TableCell> tableViewCellForRow(TableView&, TableRow) override;
  void tableViewDidSelectRow(TableView&, TableRow) override;
  Colors colorsAtIndexPath(TableRow path) const;
  int selectedRow() const;
  void selectRowAtIndex(int row);
  void showSelectedRow();  // scrolls only when it can't be seen

  // The buttons
  void share();  // saves or loads, by the selected row
  void saveDocumentColors();
  void replaceDocumentColors(std::function<void()> replace);  // asks before colours are lost
  void giveToDocument(const Colors& colors);
  void create();
  void remove();
  void removeSelectedPalette();
  void coreDismiss();
  void finish();
  void notify();

  Ref<View> outside_, card_;
  Ref<TableView> tableView_;
  Ref<DrawingPimmButton> shareButton_, removeButton_;
  std::optional<Colors> documentColors_;                                 // kept here while palettes are tried
  std::pair<std::optional<QColor>, std::optional<QColor>> colorsInUse_;  // when the screen was opened
  bool documentColorsSelected_ = false, documentColorsSaved_ = false;
};
