#include "ui/tools/brushes/preset_sync.h"

#include <QDir>

#include "engine/engine.h"
#include "kit/controls/alert.h"
#include "services/app.h"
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
  sync.refresh();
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
  if (updating_) return;
  updating_ = make<QuilloraAlertView>(tr("CloudKit"), tr("Updating..."));
  updating_->show();
  RecordDatabase::shared().queryAll(this, {.type = "Preset"}, [this](Records presets, Failure failure) {
    if (failure)
      updateCloudKit(0, failure);
    else
      download(presets, 0);
  });
}

void Sync::download(Records presets, int updated) {
  presets.removeIf(std::not_fn(isWanted));
  if (presets.isEmpty()) return updateCloudKit(updated, {});
  const Record preset = presets.takeFirst();
  RecordDatabase::shared().downloadAsset(this, preset.text("File"), presetsFolder() + preset.text("Path"), {},
                                         [=, this](Failure failure) {
                                           if (failure) return updateCloudKit(updated, failure);
                                           QVariantMap timestamps = app().defaults.value(kTimestampsKey).toMap();
                                           timestamps[preset.text("Path")] = preset.integer("Timestamp");
                                           app().defaults.set(kTimestampsKey, timestamps);
                                           download(presets, updated + 1);
                                         });
}

void Sync::updateCloudKit(int updated, const Failure& failure) {
  std::exchange(updating_, nullptr)->dismiss();
  if (failure)
    community::tellFailure(failure);
  else
    community::tell(tr("CloudKit"), updated > 0 ? tr("%1 files updated!").arg(updated) : tr("No file updated"));

  QDir().mkpath(presetsFolder());
  Asset_SetBaseFolder(presetsFolder().toStdString());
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
