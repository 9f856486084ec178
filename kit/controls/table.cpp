#include "kit/controls/table.h"

#include "kit/animate.h"
#include "services/app.h"

void TableCell::stateChanged() {
  setBackgroundColor(!selectable     ? QColor()
                     : highlighted() ? app().bundle.color("well")
                     : selected()    ? app().bundle.color("blush")
                                     : QColor());
}

double TableSource::tableViewHeightForRow(TableView& table, TableRow) { return table.rowHeight; }

TableView::TableView(QRectF frame) : ScrollView(frame) {}

void TableView::reloadData() {
  for (auto& view : QList(subviews())) view->removeFromSuperview();
  sections_.clear();
  loaded_ = false;
  load();
  setNeedsLayout();
}

void TableView::load() {
  if (std::exchange(loaded_, true)) return;
  for (int s = 0, count = source->numberOfSectionsInTableView(*this); s < count; ++s) {
    Section section{source->tableViewViewForHeaderInSection(*this, s),
                    source->tableViewViewForFooterInSection(*this, s)};
    for (auto& view : {section.header, section.footer})
      if (view) addSubview(view);
    for (int r = 0, rows = source->tableViewNumberOfRowsInSection(*this, s); r < rows; ++r) {
      section.cells.append(nullptr);
      section.heights.append(source->tableViewHeightForRow(*this, {s, r}));
    }
    sections_.append(section);
  }
  if (selected_ && !has(*selected_)) selected_.reset();
  place();
}

bool TableView::has(TableRow row) const {
  return row.section >= 0 && row.section < sections_.size() && row.row >= 0 &&
         row.row < sections_[row.section].cells.size();
}

// Puts everything that exists where it belongs.
void TableView::place() {
  double y = 0;
  auto put = [&](const Ref<View>& view, double height) {
    if (view) view->setFrame({0, y, width(), height});
    y += height;
  };
  for (auto& section : sections_) {
    put(section.header, section.header ? section.header->height() : 0);
    for (int i = 0; i < section.cells.size(); ++i) put(section.cells[i], section.heights[i]);
    put(section.footer, section.footer ? section.footer->height() : 0);
  }
  setContentSize({width(), y});
}

void TableView::layoutSubviews() { makeCellsIn(bounds()); }

void TableView::makeCellsIn(QRectF part) {
  load();
  double y = 0;
  for (int s = 0; s < sections_.size(); ++s) {
    if (sections_[s].header) y += sections_[s].header->height();
    for (int r = 0; r < sections_[s].cells.size(); ++r) {
      const double top = y;
      y += sections_[s].heights[r];
      if (sections_[s].cells[r] || y < part.top() || top > part.bottom()) continue;
      Ref<TableCell> cell = source->tableViewCellForRow(*this, {s, r});
      cell->on(Control::UpInside, this, "choose", [this](Control& sender) { choose(static_cast<TableCell&>(sender)); });
      cell->setSelected(selected_ == TableRow{s, r});
      sections_[s].cells[r] = cell;
      insertSubviewAtIndex(cell, 0);
    }
    if (sections_[s].footer) y += sections_[s].footer->height();
  }
  place();
}

void TableView::reloadRow(TableRow row) {
  if (!has(row)) return;
  Section& section = sections_[row.section];
  if (Ref<TableCell> old = std::exchange(section.cells[row.row], nullptr)) old->removeFromSuperview();
  section.heights[row.row] = source->tableViewHeightForRow(*this, row);
  setNeedsLayout();
}

void TableView::insertRow(TableRow row, bool animated) {
  if (!loaded_ || row.section >= sections_.size() || row.row > sections_[row.section].cells.size()) return reloadData();
  Section& section = sections_[row.section];
  section.cells.insert(row.row, nullptr);
  section.heights.insert(row.row, source->tableViewHeightForRow(*this, row));
  if (selected_ && selected_->section == row.section && selected_->row >= row.row) ++selected_->row;
  if (!animated) return setNeedsLayout();
  animate({}, [this] { place(); });
  layoutSubviews();  // makes the new cell where it will be
  if (TableCell* cell = cellForRow(row)) {
    cell->setAlpha(0);
    animate({}, [cell] { cell->setAlpha(1); });
  }
}

void TableView::deleteRow(TableRow row, bool animated) {
  if (!has(row)) return;
  Section& section = sections_[row.section];
  Ref<TableCell> cell = section.cells.takeAt(row.row);
  section.heights.removeAt(row.row);
  if (selected_ == row) selected_.reset();
  if (selected_ && selected_->section == row.section && selected_->row > row.row) --selected_->row;
  if (!animated) {
    if (cell) cell->removeFromSuperview();
    return setNeedsLayout();
  }
  animate(
      {},
      [&] {
        if (cell) cell->setAlpha(0);
        place();
      },
      [cell] {
        if (cell) cell->removeFromSuperview();
      });
}

TableCell* TableView::cellForRow(TableRow row) {
  return has(row) ? sections_[row.section].cells[row.row].get() : nullptr;
}

std::optional<TableRow> TableView::rowOfCell(const View* cell) const {
  for (int s = 0; s < sections_.size(); ++s)
    for (int r = 0; r < sections_[s].cells.size(); ++r)
      if (cell && sections_[s].cells[r].get() == cell) return TableRow{s, r};
  return {};
}

void TableView::selectRow(std::optional<TableRow> row) {
  load();
  if (selected_)
    if (TableCell* old = cellForRow(*selected_)) old->setSelected(false);
  selected_ = row && has(*row) ? row : std::nullopt;
  if (selected_)
    if (TableCell* now = cellForRow(*selected_)) now->setSelected(true);
}

void TableView::choose(TableCell& cell) {
  const auto row = rowOfCell(&cell);
  if (!row || !cell.selectable) return;
  selectRow(row);
  source->tableViewDidSelectRow(*this, *row);
}

QRectF TableView::frameOfRow(TableRow row) const {
  double y = 0;
  for (int s = 0; s <= row.section; ++s) {
    const Section& section = sections_[s];
    if (section.header) y += section.header->height();
    for (int r = 0; r < section.cells.size(); ++r) {
      if (TableRow{s, r} == row) return {0, y, width(), section.heights[r]};
      y += section.heights[r];
    }
    if (section.footer) y += section.footer->height();
  }
  return {};
}

void TableView::scrollRowToMiddle(TableRow row, bool animated) {
  load();
  if (!has(row)) return;
  const QPointF offset = clamped({0, frameOfRow(row).center().y() - height() / 2});
  if (animated) makeCellsIn(bounds().united({offset, bounds().size()}));  // the rows on the way are seen, too
  setContentOffset(offset, animated);
}

bool TableView::touchesShouldCancelInContentView(View* view) {
  return dynamic_cast<TableCell*>(view) || ScrollView::touchesShouldCancelInContentView(view);
}
