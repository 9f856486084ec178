#include "screens/gallery/transfer/thumbnail_repair.h"

#include <QFileInfo>

#include "document/package/flatten.h"
#include "document/store/quillora_file_manager.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/cloud/record_database.h"
#include "sharing/community/records/usage_report.h"
#include "sharing/sheet/waiting.h"
#include "ui/common/helpers/utilities.h"

namespace {

const char* const kAnswerKey = "SendAnalytics";

QString thumbnailOf(const OldDrawing& drawing) { return app().files.caches + '/' + drawing.thumbnailName(); }

}  // namespace

void ThumbnailRepair::addThumbnails(const std::vector<OldDrawing>& drawings) {
  for (const OldDrawing& drawing : drawings)
    if (!QFileInfo::exists(drawing.repairedMark())) thumbnails_.push_back(drawing);
}

void ThumbnailRepair::checkThumbnails(std::function<void()> done) {
  if (thumbnails_.empty()) return done();
  if (std::exchange(done_, std::move(done))) return;  // the pass that runs takes them, too
  if (!sendReport_) return rebuildDatabase(false);
  if (app().defaults.value(kAnswerKey).isValid()) return rebuildDatabase(app().defaults.boolForKey(kAnswerKey));
  const auto answer = [self = Weak<ThumbnailRepair>(this)](bool agreed) {
    return [=] {
      app().defaults.set(kAnswerKey, agreed);
      if (self) self->rebuildDatabase(agreed);
    };
  };
  const auto question = make<QuilloraAlertView>(
      tr("Fix organisation"), tr("We encountered a problem in the organisation of your drawings that we need to "
                                 "repair.\nTo help us further, would you agree to share inputs that could help us "
                                 "prevent this problem?"));
  question->button(tr("Deny"), QuilloraAlertView::CancelButton, answer(false));
  question->button(tr("Agree"), QuilloraAlertView::Normal, answer(true));
  question->show();
}

void ThumbnailRepair::rebuildDatabase(bool sendAnalytics) {
  if (sendAnalytics) analytics_ = QVariantMap{{"structureBefore", documentsTree()}};
  countAtStart_ = thumbnails_.size();
  progress_ = make<QuilloraAlertView>(tr("Rebuilding Database"));
  progress_->setProgress(0);
  progress_->show();
  createThumbnails();
}

void ThumbnailRepair::createThumbnails() {
  progress_->setProgress(1 - double(thumbnails_.size()) / double(countAtStart_));
  if (thumbnails_.empty()) return finish();
  const OldDrawing drawing = thumbnails_.front();
  thumbnails_.pop_front();
  if (!folders_.contains(drawing.folder)) folders_ << drawing.folder;
  loop().work(
      Priority::Low,
      [drawing, parameters = parametersForDrawing(drawing.description()), sizes = oldCanvasSizes(),
       path = thumbnailOf(drawing), files = &app().files] {
        if (!QFileInfo::exists(path)) saveThumbnailFromImage(flattenOldDrawing(drawing, parameters, sizes), path);
        if (!rescueOldDrawing(drawing, parameters, sizes, *files))
          qWarning("ERROR: %s wasn't repaired", qPrintable(drawing.layerFile(0, "png")));
      },
      [self = Weak<ThumbnailRepair>(this)] {
        if (self) self->createThumbnails();
      });
}

// Of the user defaults only the old drawings' settings are sent, and not the device's name: reports are public.
void ThumbnailRepair::finish() {
  progress_->dismiss();
  tellWhatIsLeft();
  std::exchange(done_, {})();
  if (!analytics_) return;
  QVariantMap report = *std::exchange(analytics_, {}), defaults = app().defaults.all();
  defaults.removeIf([](QVariantMap::iterator entry) { return !entry.key().startsWith("IMG_"); });
  report.insert({{"structureAfter", documentsTree()},
                 {"systemName", app().device.systemName},
                 {"systemVersion", KWUtilities::osVersion()},
                 {"appName", "Quillora"},
                 {"appVersion", app().bundle.info("CFBundleShortVersionString")},
                 {"userDefaults", defaults}});
  sendReport_(report);
}

void ThumbnailRepair::tellWhatIsLeft() {
  constexpr int kMostFolders = 4;  // more wouldn't fit on the screen
  QStringList folders = std::exchange(folders_, {});
  folders.removeIf([](const QString& folder) { return oldDrawingsIn(folder).empty(); });
  if (folders.isEmpty()) return;
  tellError(
      tr("Fix organisation"),
      tr("Some drawings of an early version couldn't be converted whole. The gallery shows what could be saved of "
         "them. Their files are kept in:") +
          "\n\n" + folders.mid(0, kMostFolders).join('\n'));
}

void repairWhatIsLeftOverIn(QuilloraFileManager& store) {
  std::function<void(const QVariantMap&)> sendReport;
  if (RecordDatabase::shared().isServer()) sendReport = CloudKitAnalytics::sendAnalyticsToCloudKit;
  const auto repair = make<ThumbnailRepair>(sendReport);
  const auto refresh = [store = Weak<QuilloraFileManager>(&store)] {
    if (store) store->refreshFolders();
  };
  store.migration().leftOver.connect(&store, "repair", [repair, refresh](const std::vector<OldDrawing>& drawings) {
    repair->addThumbnails(drawings);
    repair->checkThumbnails(refresh);
  });
}
