#pragma once
// A list of rows in sections. It asks its source for everything; a cell is made when its row first comes into view and
// kept until the row is reloaded.

#include "kit/controls/control.h"
#include "kit/controls/scroll.h"

class TableView;

struct TableRow {
  int section = 0, row = 0;
  auto operator<=>(const TableRow&) const = default;
};

// Turns to "well" under the finger and to "blush" when selected. Controls inside it keep their touches.
class TableCell : public Control {
 public:
  explicit TableCell(double height = 44) : Control(QRectF(0, 0, 0, height)) {}
  bool selectable = true;

 protected:
  void stateChanged() override;
};

struct TableSource {
  virtual ~TableSource() = default;
  virtual int numberOfSectionsInTableView(TableView&) { return 1; }
  virtual int tableViewNumberOfRowsInSection(TableView&, int section) { return 0; }
  virtual Ref<TableCell> tableViewCellForRow(TableView&, TableRow) { return make<TableCell>(); }
  virtual double tableViewHeightForRow(TableView&, TableRow);                                // the table's rowHeight
  virtual Ref<View> tableViewViewForHeaderInSection(TableView&, int section) { return {}; }  // as high as it is
  virtual Ref<View> tableViewViewForFooterInSection(TableView&, int section) { return {}; }
  virtual void tableViewDidSelectRow(TableView&, TableRow) {}
};

class TableView : public ScrollView {
 public:
  explicit TableView(QRectF frame = {});
  Delegate<TableSource> source;
  double rowHeight = 44;

  void reloadData();
  void reloadRow(TableRow row);
  // The source has changed already.
  void insertRow(TableRow row, bool animated = true);
  void deleteRow(TableRow row, bool animated = true);

  TableCell* cellForRow(TableRow row);  // null when it has none yet or there is no such row
  std::optional<TableRow> rowOfCell(const View* cell) const;
  std::optional<TableRow> selectedRow() const { return selected_; }
  void selectRow(std::optional<TableRow> row);  // tells nobody
  void scrollRowToMiddle(TableRow row, bool animated);

  void layoutSubviews() override;
  bool touchesShouldCancelInContentView(View* view) override;

 private:
  struct Section {
    Ref<View> header, footer;
    QList<Ref<TableCell>> cells;  // null: not made yet
    QList<double> heights;
  };
  void load();
  void place();
  void makeCellsIn(QRectF part);
  QRectF frameOfRow(TableRow row) const;
  bool has(TableRow row) const;
  void choose(TableCell& cell);
  QList<Section> sections_;
  std::optional<TableRow> selected_;
  bool loaded_ = false;
};
