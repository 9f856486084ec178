// An export arrives whole, or what was there stays as it is.

#include "sharing/sheet/copying.h"

#include <gtest/gtest.h>

#include <QDirIterator>
#include <QTemporaryDir>

#include "document/package/watchdog.h"
#include "services/app.h"
#include "tests/document/small_disk.h"

namespace {

QString contentOf(const QString& folder) {
  QStringList content;
  QDirIterator all(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
  while (all.hasNext()) {
    QFile file(all.next());
    if (file.open(QIODevice::ReadOnly)) content << file.fileName().sliced(folder.size()) + '=' + file.readAll();
  }
  return content.join(' ');
}

TEST(Copying, BringsAllOfItOrNothing) {
  const struct {
    const char* exported;
    const char* place;
    const char* then;  // the folder's files
  } cases[] = {
      {"one.png", "new.png", "/new.png=new /old.png=old"},
      {"one.png", "old.png", "/old.png=new"},
      {"Layers", "Layers", "/Layers/1.png=new /old.png=old"},
      {"one.qlk", "two.qlk", "/old.png=old /two.qlk/1.png=new"},
  };
  for (const auto& [exported, place, then] : cases)
    for (const bool isGivenUp : {true, false}) {
      SCOPED_TRACE(std::string(exported) + " as " + place + (isGivenUp ? ", given up" : ""));
      const QTemporaryDir home, to;
      App app({home.path(), {}});
      const Scope scope(app);
      const QString from = app.files.scratch() + '/' + exported;
      const bool isFile = QString(exported).endsWith(".png");
      ASSERT_TRUE(Files::writeWhole(isFile ? from : from + "/1.png", "new"));
      ASSERT_TRUE(Files::writeWhole(to.filePath("old.png"), "old"));
      Watchdog user;
      user.watch([&] {
        if (isGivenUp) user.giveUp();
        EXPECT_EQ(copyToPlace(from, to.filePath(place), app.files), isGivenUp ? QString() : to.filePath(place));
      });
      QStringList files = contentOf(to.path()).split(' ');
      files.sort();
      EXPECT_EQ(files.join(' ').toStdString(), isGivenUp ? "/old.png=old" : then);
      EXPECT_EQ(QDir(to.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot).size(),
                isGivenUp ? 1 : files.size());
    }
}

TEST(Copying, AlmostEnoughRoomIsTooLittle) {
  const QTemporaryDir home;
  App app({home.path(), {}});
  const Scope scope(app);
  const QString from = app.files.scratch() + "/one.png";
  ASSERT_TRUE(Files::writeWhole(from, QByteArray(50'000, 'x')));
  for (const qint64 room : {0, 4096, 49'152}) {
    SCOPED_TRACE(room);
    SmallDisk disk;
    if (!disk) GTEST_SKIP() << "no right to mount a disk here";
    ASSERT_TRUE(Files::writeWhole(disk.path() + "/old.png", "old"));
    disk.fill(room);
    for (const char* const place : {"/new.png", "/old.png"})
      EXPECT_EQ(copyToPlace(from, disk.path() + place, app.files), QString());
    disk.empty();
    EXPECT_EQ(QDir(disk.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList("old.png"));
    EXPECT_EQ(QFileInfo(disk.path() + "/old.png").size(), 3);
  }
}

}  // namespace
