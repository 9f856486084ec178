#pragma once
// For those who make brushes: fetches preset files from the record database into the caches, lets the engine look there
// first, and offers their folders as categories to try.

#include "kit/controller.h"
#include "kit/controls/table.h"
#include "services/cloud/record_database.h"

class QuilloraAlertView;

class QuilloraCloudKitViewController : public Controller, public TableSource {
 public:
  static QuilloraCloudKitViewController& update();  // shows it at the right edge of the drawing screen, and refreshes
  static QString presetsFolder();
  void refresh();
  QStringList categories() const { return categories_; }

  void loadView() override;
  int tableViewNumberOfRowsInSection(TableView&, int) override { return int(categories_.size()); }
  Ref<TableCell> tableViewCellForRow(TableView&, TableRow row) override;
  void tableViewDidSelectRow(TableView&, TableRow row) override;

 private:
  void download(Records presets, int updated);
  void updateCloudKit(int updated, const Failure& failure);
  void reloadPreset();

  QStringList categories_{"Default"};
  Ref<TableView> pickerView_;
  Ref<QuilloraAlertView> updating_;
};
