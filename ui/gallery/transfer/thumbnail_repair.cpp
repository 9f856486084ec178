#include "ui/gallery/transfer/thumbnail_repair.h"

#include <QFileInfo>

#include "document/package/flatten.h"
#include "document/store/old_drawing_migration.h"
#include "kit/controls/alert.h"
#include "services/app.h"

namespace {

const char* const kAnswerKey = "SendAnalytics";

QString thumbnailOf(const OldDrawing& drawing) { return app().files.caches + '/' + drawing.thumbnailName(); }

}  // namespace

void ThumbnailRepair::addThumbnails(const std::vector<OldDrawing>& drawings) {
  for (const OldDrawing& drawing : drawings)
    if (!QFileInfo::exists(thumbnailOf(drawing))) thumbnails_.push_back(drawing);
}

void ThumbnailRepair::checkThumbnails(std::function<void()> done) {
  if (thumbnails_.empty()) return done();
  done_ = std::move(done);
  if (app().defaults.value(kAnswerKey).isValid()) return rebuildDatabase(app().defaults.boolForKey(kAnswerKey));
  const auto answer = [self = Weak<ThumbnailRepair>(this)](bool agreed) {
    return [=] {
      app().defaults.set(kAnswerKey, agreed);
      if (self) self->rebuildDatabase(agreed);
    };
  };
  const auto question = make<Alert>(
      tr("Fix organisation"), tr("We encountered a problem in the organisation of your drawings that we need to "
                                 "repair.\nTo help us further, would you agree to share inputs that could help us "
                                 "prevent this problem?"));
  question->button(tr("Deny"), Alert::CancelButton, answer(false));
  question->button(tr("Agree"), Alert::Normal, answer(true));
  question->show();
}

void ThumbnailRepair::rebuildDatabase(bool sendAnalytics) {
  if (sendAnalytics) analytics_ = QVariantMap{{"structureBefore", documentsTree()}};
  countAtStart_ = thumbnails_.size();
  progress_ = make<Alert>(tr("Rebuilding Database"));
  progress_->setProgress(0);
  progress_->show();
  createThumbnails();
}

void ThumbnailRepair::createThumbnails() {
  progress_->setProgress(1 - double(thumbnails_.size()) / double(countAtStart_));
  if (thumbnails_.empty()) return finish();
  const OldDrawing drawing = thumbnails_.front();
  thumbnails_.pop_front();
  loop().work(
      Priority::Low,
      [drawing, parameters = parametersForDrawing(drawing.description()), sizes = oldCanvasSizes(),
       path = thumbnailOf(drawing)] { saveThumbnailFromImage(flattenOldDrawing(drawing, parameters, sizes), path); },
      [self = Weak<ThumbnailRepair>(this)] {
        if (self) self->createThumbnails();
      });
}

// Of the user defaults only the old drawings' settings are sent, and not the device's name: reports are public.
void ThumbnailRepair::finish() {
  progress_->dismiss();
  std::exchange(done_, {})();
  if (!analytics_) return;
  QVariantMap report = *std::exchange(analytics_, {}), defaults = app().defaults.all();
  defaults.removeIf([](QVariantMap::iterator entry) { return !entry.key().startsWith("IMG_"); });
  report.insert({{"structureAfter", documentsTree()},
                 {"systemName", app().device.systemName},
                 {"systemVersion", app().device.systemVersion},
                 {"appName", "Quillora"},
                 {"appVersion", app().bundle.info("CFBundleShortVersionString")},
                 {"userDefaults", defaults}});
  sendReport_(report);
}
