// What other programs leave where a drawing was: a directory with its name, and none of its files.

#include <unistd.h>

#include <filesystem>

#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "services/settings.h"
#include "tests/document/store_fixture.h"
#include "tests/document/wastebasket.h"

namespace {

// Empty for longer than a copy takes to begin.
void age(const QString& directory) {
  namespace fs = std::filesystem;
  fs::last_write_time(directory.toStdString(), fs::file_time_type::clock::now() - std::chrono::hours(1));
}

int drawingsIn(StoreFixture& s, int folder = 0) {
  s.store->refreshFolders();
  s.store->drawingsFolderAtIndex(folder)->forceRefresh();
  return s.store->numberOfDrawingsInFolder(folder);
}

void switchCloud(StoreFixture& s, bool on) {
  std::optional<Error> error{{"", 0, "no answer"}};
  CloudFolders::current()->MoveAllFile(on, [&](bool, std::optional<Error> result, float) { error = result; });
  s.settle();
  EXPECT_FALSE(error) << on << ": " << error->text;
}

TEST(Leftovers, AreNoDrawingsAndHoldUpNothing) {
  const QStringList cases[] = {
      {"/Thumbs.db"}, {"/.DS_Store", "/QuickLook/desktop.ini"}, {"/0123456789ab/.stfolder"}, {}};
  for (const QStringList& files : cases) {
    SCOPED_TRACE(files.join(' ').toStdString());
    const Wastebasket wastebasket;
    StoreFixture s;
    const QTemporaryDir drive;
    s.drawing(1);
    const QString documents = s.app.files.documents, left = s.folder() + "/Quillora 1.qlk";
    for (const QString& package : {left, documents + "/Ann|Trip/Quillora 1.qlk"}) {
      ASSERT_TRUE(QDir().mkpath(package));
      for (const QString& name : files) ASSERT_TRUE(Files::writeWhole(package + name, "theirs"));
      age(package);
    }
    const QByteArray theirs = contentOf(left);
    const QString aside = drive.filePath("aside");
    ASSERT_TRUE(s.app.files.copy(left, aside));
    EXPECT_EQ(drawingsIn(s), 1);
    EXPECT_EQ(s.store->numberOfUserFolders(), 1) << "nor is there a folder of nothing else";
    s.drawing(2);
    EXPECT_EQ(drawingsIn(s), 2) << "it has found a free name";
    EXPECT_EQ(contentOf(left), theirs);

    const QString arriving = left + "/Layer~0.png";
    ASSERT_TRUE(Files::writeWhole(arriving, "the first file of a drawing"));
    EXPECT_EQ(drawingsIn(s), 3);
    ASSERT_TRUE(QFile::remove(arriving));
    age(left);

    ASSERT_FALSE(settings().set(kCloudFolderSetting, drive.path()));
    switchCloud(s, true);
    EXPECT_EQ(s.store->numberOfDrawings(), 2);
    EXPECT_TRUE(cloudDrive().contains(s.folder()));
    EXPECT_EQ(s.store->numberOfUserFolders(), 1) << "and none stays at home";

    // A new folder is made at each start, before the cloud has answered.
    ASSERT_TRUE(QDir().mkdir(documents + "/Tablet|Quillora") &&
                QDir().rename(aside, documents + "/Tablet|Quillora/Quillora 1.qlk"));
    cloudDrive().look();
    for (int i = 0; i < 3; ++i) s.settle(), s.app.loop.step(0.1);
    s.store->refreshFolders();
    EXPECT_EQ(s.store->numberOfUserFolders(), 1);
    EXPECT_EQ(cloudDrive().listing().folders.size(), 1);
    if (!files.isEmpty()) EXPECT_EQ(contentOf(wastebasket.at("Tablet|Quillora/Quillora 1.qlk")), theirs);

    switchCloud(s, false);
    EXPECT_EQ(drawingsIn(s), 2);
    EXPECT_EQ(s.store->numberOfUserFolders(), 1);
    EXPECT_TRUE(s.host->told.isEmpty()) << s.host->told.join('\n').toStdString();
  }
}

TEST(Leftovers, AreNotWhatThisUserMayNotSee) {
  if (::geteuid() == 0) GTEST_SKIP() << "root sees everything";
  StoreFixture s;
  const QString package = s.drawing(1);
  for (const QString& directory : {package, package + "/QuickLook"}) {
    SCOPED_TRACE(directory.toStdString());
    ASSERT_TRUE(QFile::remove(package + "/Properties.plist") || directory != package);
    age(package);
    const auto permissions = QFile::permissions(directory);
    ASSERT_TRUE(QFile::setPermissions(directory, {}));
    EXPECT_EQ(drawingsIn(s), 1);
    ASSERT_TRUE(QFile::setPermissions(directory, permissions));
    for (const char* file : {"/Layer~0.png", "/Layer~1.png"}) QFile::remove(package + file);
  }
}

}  // namespace
