#pragma once
// The menu of the information panel: groups of rows, and a line of buttons below them.

#include "kit/controls/table.h"
#include "kit/controls/widgets.h"
#include "ui/common/look.h"

struct InfoMenuRow {
  QString identifier, icon, title;  // the title is a key of the texts
  std::function<void()> action;
  bool isOffered = true;  // a row that would lead nowhere isn't shown
};
using InfoMenuGroup = QList<InfoMenuRow>;

// The row of the page that is shown has a stripe at its right edge.
class QuilloraTabCell : public TableCell {
 public:
  QuilloraTabCell(const InfoMenuRow& row, QRectF frame);
  void setAccessory(const Ref<View>& view);  // at its right end

 private:
  void stateChanged() override;
  const Ref<Label> title_;
  const Ref<View> stripe_;
};

class InfoMenu : public DrawingPimmScrollView {
 public:
  InfoMenu(QRectF frame, const QList<InfoMenuGroup>& groups, const InfoMenuGroup& buttons);
  void select(const QString& identifier);  // empty: none
  QuilloraTabCell* cell(const QString& identifier) const { return cells_.value(identifier).get(); }

 private:
  bool touchesShouldCancelInContentView(View* view) override { return !dynamic_cast<Switch*>(view); }
  void addRows(const InfoMenuGroup& rows);
  void addButtons(const InfoMenuGroup& buttons);
  void addSeparator();

  QMap<QString, Ref<QuilloraTabCell>> cells_;
  double bottom_ = 0;
};
