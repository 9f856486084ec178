// Whatever somebody does with drawings and folders, in any order and without waiting for it, no stroke is lost.
// DRAWINGS=100,50 in the environment tries 50 other ways, from number 100 on.

#include <QDirIterator>
#include <QThread>
#include <random>

#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "document/cloud/cloud_transfer.h"
#include "services/settings.h"
#include "tests/document/store_fixture.h"
#include "tests/document/strokes.h"
#include "tests/document/trials.h"

namespace {

class Somebody {
 public:
  Somebody(std::optional<StoreFixture>& fixture, unsigned seed) : s_(fixture), chance_(seed) {}

  void act() {
    const auto& [name, action] = actions_[size_t(below(int(actions_.size())))];
    journal << name;
    action();
    switch (below(4)) {
      case 0:
        return s_->settle();
      case 1:
        return QThread::usleep(unsigned(below(3000))), s_->app.loop.step(0);
      case 2:
        return s_->app.loop.step(below(300) / 100.);
    }
  }

  void useCloud() {
    actions_.push_back({"cloud", [this] { CloudFolders::current()->MoveAllFile(below(3) > 0, [](auto...) {}); }});
    actions_.push_back({"share folder", [this] { s_->store->setFolderUbiquitous(folder(), below(2)); }});
    actions_.push_back({"look", [] { cloudDrive().look(); }});
    actions_.push_back({"other device", [this] { paintElsewhere(); }});
    actions_.push_back({"other device", [this] { paintElsewhere(); }});
    actions_.push_back({"drive", [this] { moveDrive(below(2)); }});
  }
  void moveDrive(bool away) {
    const QString there = settings().text(kCloudFolderSetting), gone = there + ".gone";
    QDir().rename(away ? there : gone, away ? gone : there);
  }

  void bringAllHome() {
    for (const bool on : {true, false}) {  // the other device may have painted since it was switched off
      if (on == cloudDrive().isICloudSyncOn()) continue;
      CloudFolders::current()->MoveAllFile(
          on, [](bool, const std::optional<Error>& error, float) { EXPECT_FALSE(error) << error->text; });
      s_->settle();
    }
  }

  // The strokes that should be there, and aren't.
  std::set<int> lost(const QString& root) const {
    std::set<int> missing = strokes_;
    for (QDirIterator files(root, {"Layer~1.png"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
      QFile file(files.next());
      EXPECT_TRUE(file.open(QIODevice::ReadOnly));
      if (const auto picture = decodePng(file.readAll())) missing.erase(strokeOf(picture->pixels));
    }
    return missing;
  }

  QStringList journal;

 private:
  int below(int count) { return int(chance_() % unsigned(count)); }
  int folder() { return below(s_->store->numberOfFolders()); }
  int drawing() { return below(s_->store->numberOfDrawings() + 1); }

  // It covers what was painted on that layer before.
  void paint() {
    if (!QuilloraDocument::currentDocument()) return;
    const int covered = strokeOf(s_->layerPixels(1));
    const QSize size = s_->host->size.toSize();
    Engine_SetLayerBaseRawData(1, pixelsOf(++lastStroke_, size), {});
    s_->host->display();
    QuilloraDocument::currentDocument()->modifiedLayers.insert(1);
    strokes_.erase(covered);
    strokes_.insert(lastStroke_);
    journal << QString("= %1 over %2 in %3")
                   .arg(lastStroke_)
                   .arg(covered)
                   .arg(QuilloraDocument::currentDocument()->fileURL().section('/', -2));
  }

  // Closes the application, and starts it again.
  void restart() {
    if (!s_->save()) return;
    const QString home = QFileInfo(s_->app.files.documents).path();
    s_.reset();
    s_.emplace(home);
    s_->settle();
    s_->store->resetCurrentDrawingIndex();
    if (!s_->open(s_->store->currentDrawingIndex())) s_->startNew();
  }

  // As another device does that shares the cloud's folder.
  void paintElsewhere() {
    QStringList packages;
    for (QDirIterator found(cloudDrive().ubiquitousDocumentsPath(), {"*.qlk"}, QDir::Dirs,
                            QDirIterator::Subdirectories);
         found.hasNext();)
      packages << found.next();
    if (packages.isEmpty()) return;
    packages.sort();
    const QString package = packages[below(int(packages.size()))];
    const PackageVersions versions = readVersions(package);
    if (!versions.whole()) return;
    auto read = readPackage(package);
    auto* opened = std::get_if<OpenedPackage>(&read);
    if (!opened || opened->pictures.size() < 2) return;
    const int covered = strokeOf(opened->pictures[1].pixels);
    const QSize size = opened->package.size();
    PackageContents contents{.properties = opened->package.properties, .size = size};
    for (const QByteArray& layer : opened->package.layers) contents.layers.push_back(layer);
    contents.layers[1] = pixelsOf(++lastStroke_, size);
    contents.thumbnailFile = opened->package.thumbnail;
    contents.previewFile = opened->package.preview;
    if (!saveInCloud(package, encodePackage(std::move(contents)), versions.whole()->lineage)) return;
    strokes_.erase(covered);
    strokes_.insert(lastStroke_);
    journal << QString("= %1 over %2 in %3 elsewhere").arg(lastStroke_).arg(covered).arg(package.section('/', -2));
  }

  std::optional<StoreFixture>& s_;
  std::mt19937 chance_;
  int lastStroke_ = 0;
  std::set<int> strokes_;
  std::vector<std::pair<const char*, std::function<void()>>> actions_{
      {"paint", [this] { paint(); }},
      {"paint", [this] { paint(); }},
      {"paint", [this] { paint(); }},
      {"save", [this] { s_->store->saveWithSynchronization(false); }},
      {"new", [this] { s_->store->newFile(below(2)); }},
      {"open", [this] { s_->store->loadAtPath({}, drawing()); }},
      {"open", [this] { s_->store->loadAtPath({}, drawing()); }},
      {"copy", [this] { s_->store->copyAtIndex(drawing()); }},
      {"turn", [this] { s_->store->rotateElementAtIndex(drawing(), Orientation(below(4))); }},
      {"move",
       [this] {
         s_->store->moveDrawingsAtIndices({drawing(), drawing()}, folder());
       }},
      {"delete",
       [this] {
         if (s_->store->currentFolderIndex() >= 0) s_->store->deleteAtIndices({drawing()});
       }},
      {"folder", [this] { s_->store->selectFolderAtIndex(below(5) ? folder() : -1); }},
      {"new folder", [this] { s_->store->createFolderWithTitleBackgroundColorIndex("Garden", 1, 2); }},
      {"rename folder", [this] { s_->store->setFolderTitle(below(2) ? "Garden" : "House", folder()); }},
      {"delete folder", [this] { s_->store->deleteFolderAtIndex(folder()); }},
      {"restart", [this] { restart(); }},
      {"import", [this] { s_->store->importer().saveImage(QImage(30, 20, QImage::Format_RGB32), [](auto) {}); }},
  };
};

struct AnyOrder : testing::TestWithParam<int> {};

}  // namespace

TEST_P(AnyOrder, LosesNoStroke) {
  for (const bool withCloud : {false, true}) {
    QTemporaryDir home, drive;
    std::optional<StoreFixture> s(std::in_place, home.path());
    Somebody somebody(s, unsigned(GetParam()));
    if (withCloud) {
      const QString stick = drive.filePath("stick");
      ASSERT_TRUE(QDir().mkdir(stick));
      EXPECT_FALSE(settings().set(kCloudFolderSetting, stick));
      somebody.useCloud();
    }
    ASSERT_TRUE(s->startNew());
    for (int i = 0; i < 60; ++i) somebody.act();
    if (withCloud) somebody.moveDrive(false);
    s->settle();
    EXPECT_TRUE(s->save());
    if (withCloud) somebody.bringAllHome();
    EXPECT_EQ(somebody.lost(s->app.files.documents), std::set<int>())
        << (withCloud ? "with cloud\n" : "") << qPrintable(somebody.journal.join('\n'));
    if (HasFailure()) return;
  }
}

INSTANTIATE_TEST_SUITE_P(, AnyOrder, testing::ValuesIn(trials("DRAWINGS", 3)));
