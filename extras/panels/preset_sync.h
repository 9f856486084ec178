#pragma once
// For those who make brushes: fetches preset files from the record database into the caches, lets the engine look there
// first, and offers their folders as categories to try.

#include "kit/controller.h"
#include "kit/controls/table.h"
#include "services/cloud/record_database.h"

class QuilloraAlertView;

class QuilloraCloudKitViewController : public Controller, public TableSource {
 public:
  // Shows it at the right edge of the drawing screen, and brings the files up to date with the presets fetched last.
  static QuilloraCloudKitViewController& update();
  static QString presetsFolder();
  void refresh();  // fetches the presets, and updates
  QStringList categories() const { return categories_; }

  void loadView() override;
  int tableViewNumberOfRowsInSection(TableView&, int) override { return int(categories_.size()); }
  Ref<TableCell> tableViewCellForRow(TableView&, TableRow row) override;
  void tableViewDidSelectRow(TableView&, TableRow row) override;

 private:
  struct Outcome {
    int updated = 0;
    Failure failure;  // the last one
  };
  void updateCloudKit(const Failure& failure);
  void download(Records presets, Outcome outcome);
  void didUpdate(const Outcome& outcome);
  void reloadPreset();

  Records presets_;
  QStringList categories_{"Default"};
  Ref<TableView> pickerView_;
  Ref<QuilloraAlertView> updating_;
  bool downloading_ = false;
};
