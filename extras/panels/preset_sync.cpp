#include "extras/panels/preset_sync.h"

#include <QDir>

#include "engine/engine.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "sharing/community/records/cloudkit_sharing.h"
#include "sharing/community/screens/community_look.h"
#include "ui/canvas/quillora_view.h"
#include "ui/tools/tool_host.h"

using Sync = QuilloraCloudKitViewController;

namespace {

constexpr const char* kTimestampsKey = "PresetsTimestamps";

// "/" and plain names, so that it can't lead out of the folder.
bool staysInside(const QString& path) {
  return path.startsWith('/') && std::ranges::all_of(path.mid(1).split('/'), [](const QString& name) {
           return !name.isEmpty() && Files::plainName(name) == name;
         });
}

bool isWanted(const Record& preset) {
  const QVariant have = app().defaults.value(kTimestampsKey).toMap().value(preset.text("Path"));
  return staysInside(preset.text("Path")) && preset.has("File") &&
         (!have.isValid() || have.toLongLong() < preset.integer("Timestamp"));
}

}  // namespace

QString Sync::presetsFolder() { return app().files.caches + "/Presets"; }

Sync& Sync::update() {
  Sync& sync = app().shared<Sync>();
  if (View* screen = toolHost()->screenView()) {
    sync.view().setFrame({QPointF(screen->width() - sync.view().width(), 0), sync.view().bounds().size()});
    screen->addSubview(sync.viewRef());
  }
  Asset_SetBaseFolder(presetsFolder().toStdString());
  if (!std::exchange(sync.downloading_, true)) sync.download(sync.presets_, {});
  return sync;
}

void Sync::loadView() {
  setView(make<View>(QRectF(0, 0, 260, 290)));
  dressPanel(view(), BottomLeftCorner);
  view().addSubview(makeTitle(tr("Presets on trial"), {16, 0, 150, 56}));
  auto button = makeTextButton(tr("Refresh"), {160, 0, 84, 56}, Qt::AlignRight, true);
  button->on(Control::UpInside, this, "refresh", &Sync::refresh);
  view().addSubview(button);
  view().addSubview(makeHairline({0, 55, view().width(), 1}));
  pickerView_ = make<TableView>(view().bounds().adjusted(0, 56, 0, -10));
  pickerView_->setClipsToBounds(true);
  pickerView_->source = this;
  view().addSubview(pickerView_);
}

void Sync::refresh() {
  if (updating_ || downloading_) return;
  updating_ = make<QuilloraAlertView>(tr("CloudKit"), tr("Updating..."));
  updating_->show();
  RecordDatabase::shared().queryAll(this, {.type = "Preset"}, [this](Records presets, Failure failure) {
    presets_ = presets;
    updateCloudKit(failure);
  });
}

void Sync::updateCloudKit(const Failure& failure) {
  std::exchange(updating_, nullptr)->dismiss();
  if (failure)
    community::tellFailure(failure);
  else
    update();
}

// One after the other. A file that can't be had doesn't keep the others back.
void Sync::download(Records presets, Outcome outcome) {
  presets.removeIf(std::not_fn(isWanted));
  if (presets.isEmpty()) return didUpdate(outcome);
  const Record preset = presets.takeFirst();
  const QString path = preset.text("Path");
  auto downloaded = [=, this](Failure failure) {
    Outcome now = outcome;
    if (failure) {
      now.failure = failure;
    } else {
      QVariantMap timestamps = app().defaults.value(kTimestampsKey).toMap();
      timestamps[path] = preset.integer("Timestamp");
      app().defaults.set(kTimestampsKey, timestamps);
      ++now.updated;
    }
    download(presets, now);
  };
  RecordDatabase::shared().downloadAsset(this, preset.text("File"), presetsFolder() + path, {}, downloaded);
}

void Sync::didUpdate(const Outcome& outcome) {
  downloading_ = false;
  QString message = outcome.updated > 0 ? tr("%1 files updated!").arg(outcome.updated) : tr("No file updated");
  if (outcome.failure) message += "\n" + CloudkitSharing::getCKErrorMessage(outcome.failure);
  community::tell(tr("CloudKit"), message);

  QDir().mkpath(presetsFolder());
  categories_ = QStringList{"Default"} + QDir(presetsFolder()).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
  categories_.removeIf([](const QString& name) { return name == "iChats" || name == "xmls"; });
  app().defaults.set("QuilloraCategories", categories_);
  view();
  pickerView_->reloadData();
  reloadPreset();
}

Ref<TableCell> Sync::tableViewCellForRow(TableView& table, TableRow row) {
  auto cell = make<TableCell>();
  community::addLabel(*cell, categories_[row.row], {16, 0, table.width() - 32, table.rowHeight}, {});
  return cell;
}

void Sync::tableViewDidSelectRow(TableView&, TableRow row) {
  Asset_SetSubFolder(row.row == 0 ? std::string() : categories_[row.row].toStdString());
  reloadPreset();
}

void Sync::reloadPreset() {
  QuilloraView* canvas = toolHost()->quilloraView();
  if (!canvas) return;
  Engine_LoadPreset({}, {});  // or the engine would keep the one that it has
  Engine_LoadPreset(toolHost()->previousPreset().toStdString(), {});
  canvas->setNeedsDisplay();
}
