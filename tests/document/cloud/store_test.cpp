// The store while the cloud is on.

#include <QSemaphore>
#include <QThread>

#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "services/settings.h"
#include "tests/document/cloud/two_devices.h"
#include "tests/document/store_fixture.h"

namespace {

struct CloudStore : testing::Test {
  QTemporaryDir home, drive;
  std::optional<StoreFixture> s{std::in_place, home.path()};
  const QString root = drive.filePath("Documents");

  std::optional<Error> switchCloud(bool on) {
    EXPECT_FALSE(settings().set(kCloudFolderSetting, drive.path()));
    std::optional<Error> result;
    int ends = 0;
    CloudFolders::current()->MoveAllFile(on, [&](bool done, std::optional<Error> error, float) {
      ends += done;
      result = error;
    });
    s->settle();
    EXPECT_EQ(ends, 1);
    return result;
  }
  void look() {
    cloudDrive().look();
    for (int i = 0; i < 2; ++i) s->settle(), s->app.loop.step(0.1);
  }
  QString onCanvas() { return QuilloraDocument::currentDocument()->fileURL(); }
  void otherDeviceSaves(const QString& package) {
    ASSERT_TRUE(saveInCloud(package, numberedDrawing(7), readVersions(package).heads.value(0).lineage));
  }
};

TEST_F(CloudStore, DrawingsGoInAreWorkedOnAndComeBackAsTheyWere) {
  s->drawing(1);
  s->drawing(2);
  ASSERT_FALSE(switchCloud(true));
  EXPECT_EQ(s->folder(), root + "/Tablet|Quillora");
  EXPECT_TRUE(QDir(s->app.files.documents).entryList({"*|*"}).isEmpty());
  s->paint(1, 3);  // the drawing on the canvas has followed
  ASSERT_TRUE(s->save());
  s->store->rotateElementAtIndex(1, Orientation::Clockwise);
  s->settle();
  s->paint(1, 4);
  const Bytes painted = s->layerPixels(1);
  ASSERT_TRUE(s->save());
  s->store->copyAtIndex(0);
  s->store->setCurrentFolderBackgroundColorIndex(2);
  s->settle();
  s->store->setCurrentFolderTitle("Renamed");
  s->settle();
  s->store->deleteAtIndex(0);
  s->settle();
  EXPECT_EQ(s->store->numberOfDrawings(), 2) << "its own saves make no conflicts";
  EXPECT_TRUE(QFileInfo::exists(s->folder(-1) + "/Quillora 0.qlk/Properties.plist"));
  EXPECT_EQ(s->host->told, QStringList());

  s.emplace(home.path());  // the next start
  s->settle();
  s->store->resetCurrentDrawingIndex();
  EXPECT_EQ(s->store->numberOfUserFolders(), 1);
  EXPECT_EQ(s->store->currentFolderBackgroundColorIndex(), 2);
  ASSERT_TRUE(s->open(s->store->currentDrawingIndex()));
  EXPECT_EQ(*s->layerPixels(1), *painted);

  ASSERT_FALSE(switchCloud(false));
  EXPECT_EQ(onCanvas(), s->app.files.documents + "/Tablet|Renamed/Quillora 1.qlk");
  EXPECT_EQ(s->store->fileDescriptorAtIndex(1).orientation, Orientation::Clockwise) << "and the order is the same";
  EXPECT_FALSE(QFileInfo::exists(onCanvas() + "/Manifest.plist"));
  EXPECT_TRUE(QDir(root).isEmpty());
  s->paint(1, 5);
  ASSERT_TRUE(s->save());
  EXPECT_EQ(s->store->numberOfDrawings(), 2);
}

TEST_F(CloudStore, AConflictGivesTwoDrawingsOnce) {
  s->drawing(1);
  ASSERT_FALSE(switchCloud(true));
  otherDeviceSaves(onCanvas());
  for (int seed : {2, 3, 4}) {
    s->paint(1, seed);
    ASSERT_TRUE(s->save());
  }
  EXPECT_EQ(s->store->numberOfDrawings(), 2);
  EXPECT_EQ(s->host->told.size(), 1);
  EXPECT_FALSE(QuilloraFileManager::propertiesAtPath(onCanvas()).contains("Number")) << "the canvas stays with its own";
}

TEST_F(CloudStore, OtherDevicesFoldersAreSeenIfSharedAndNeverTakenAway) {
  s->drawing(1);
  app().defaults.set(kHiddenInCloudKey, true);
  ASSERT_FALSE(switchCloud(true));
  EXPECT_TRUE(s->store->isFolderHiddenAtIndex(0));
  for (const char* folder : {"/Desk|Shared", "/Desk|Private"}) otherDeviceSaves(root + folder + "/Quillora 9.qlk");
  QDir().mkdir(root + "/Desk|Private/.hidden");
  look();
  ASSERT_EQ(s->store->numberOfUserFolders(), 2);
  EXPECT_FALSE(s->store->setFolderUbiquitous(1, false));
  ASSERT_FALSE(switchCloud(false));
  EXPECT_EQ(s->store->numberOfDrawingsInFolder(1), 1);
  EXPECT_EQ(QDir(root).entryList({"*|*"}), QStringList({"Desk|Private", "Desk|Shared"}));
}

TEST_F(CloudStore, OneFolderLeavesWhenItHasArrivedAndIsNotSweptBack) {
  s->drawing(1);
  ASSERT_FALSE(switchCloud(true));
  otherDeviceSaves(s->folder() + "/Late.qlk");
  const QString layer = packageContents(s->folder() + "/Late.qlk") + "/Layer~0.png", aside = drive.filePath("layer");
  ASSERT_TRUE(QFile::rename(layer, aside));
  look();
  EXPECT_TRUE(s->store->isDrawingUbiquitous(1));
  QList<float> steps;
  ASSERT_TRUE(
      s->store->setFolderUbiquitous(0, false, [&](bool, std::optional<Error>, float share) { steps << share; }));
  look();
  EXPECT_FALSE(s->store->isFolderUbiquitous(0)) << "it is on its way";
  EXPECT_TRUE(steps.isEmpty());
  ASSERT_TRUE(QFile::rename(aside, layer));
  for (int i = 0; i < 8; ++i) look();
  EXPECT_EQ(steps, QList<float>({0.5, 1}));
  EXPECT_EQ(packagesIn(s->app.files.documents + "/Tablet|Quillora").size(), 2);
}

TEST_F(CloudStore, WithoutItsDriveADrawingIsSavedAtHomeAndFollowsLater) {
  s->drawing(1);
  ASSERT_FALSE(switchCloud(true));
  ASSERT_TRUE(QDir().rename(root, drive.filePath("unmounted")));
  s->paint(1, 2);
  EXPECT_TRUE(s->save());
  EXPECT_TRUE(onCanvas().startsWith(s->app.files.documents));
  EXPECT_FALSE(QFileInfo::exists(root));
  EXPECT_TRUE(switchCloud(false)) << "its folders would seem gone";
  ASSERT_TRUE(QDir().rename(drive.filePath("unmounted"), root));
  look();
  EXPECT_TRUE(onCanvas().startsWith(root));
  EXPECT_EQ(s->store->numberOfDrawingsInFolder(0) + s->store->numberOfDrawingsInFolder(1), 2);
}

TEST_F(CloudStore, ADriveThatHangsHoldsUpNothingAtHome) {
  s->drawing(1);
  ASSERT_FALSE(switchCloud(true));
  const auto hang = std::make_shared<QSemaphore>();
  cloudDrive().change([hang] { return hang->acquire(), true; }, [](bool) {});
  ASSERT_TRUE(s->store->createFolderWithTitleBackgroundColorIndex("Home", 1, 1));
  EXPECT_EQ(s->store->numberOfDrawingsInFolder(1), 1);
  s->store->selectFolderAtIndex(0);
  s->store->newFile();
  s->paint(1, 2);
  std::optional<bool> saved;
  s->store->saveWithSynchronization(false, [&](bool worked) { saved = worked; });
  for (int turns = 0; !saved && turns < 60'000; ++turns) s->app.loop.step(0), QThread::msleep(1);
  EXPECT_EQ(saved, true);
  hang->release();
  s->settle();
}

}  // namespace
