#pragma once
// How the user holds the stylus, which the kits need to tell the hand from it. Each of the two lists changes the
// stylus state and its kit at once, and says when it has closed.

#include "kit/controller.h"
#include "kit/controls/table.h"

void loadPalmRejection();   // from the user defaults
void storePalmRejection();  // to them
QString writingStyleTitle();
QString handPositionTitle();

class PalmRejectionList : public Controller {
 public:
  std::function<void()> closed;

 protected:
  void onViewDidDisappear() override;
};

class HandPositionTableViewController : public PalmRejectionList, public TableSource {
 public:
  void loadView() override;
  int tableViewNumberOfRowsInSection(TableView&, int section) override;
  Ref<TableCell> tableViewCellForRow(TableView& table, TableRow row) override;
  void tableViewDidSelectRow(TableView&, TableRow row) override;
};

// The kit's own choice of writing styles, above a switch.
class QuilloraWritingStyleViewController : public PalmRejectionList {
 public:
  void loadView() override;
};
