// Saves on a disk that is full, or can't be written to.

#include "engine/engine.h"
#include "tests/document/small_disk.h"
#include "tests/document/store_fixture.h"
#include "tests/support/fixtures.h"

class DiskTest : public testing::TestWithParam<bool> {};

TEST_P(DiskTest, AFailedSaveLosesNothing) {
  bool full = GetParam();
  SmallDisk disk;
  if (!disk) GTEST_SKIP() << "no right to mount a disk here";
  StoreFixture s(disk.path());
  QString package = s.drawing(1);
  ASSERT_FALSE(package.isEmpty());
  QByteArray stored = contentOf(package);

  s.paint(1, 2);
  Bytes painted = s.layerPixels(1);
  if (full)
    disk.fill();
  else
    disk.setReadOnly(true);
  EXPECT_FALSE(s.save());
  ASSERT_EQ(s.host->told.size(), 1);
  EXPECT_TRUE(s.host->told[0].contains(full ? "no space left" : "can't be written to"))
      << s.host->told[0].toStdString();
  EXPECT_EQ(contentOf(package), stored) << "the last good version";

  // Neither a new drawing nor another one may take the canvas now.
  EXPECT_FALSE(s.startNew());
  EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL(), package);
  EXPECT_TRUE(*s.layerPixels(1) == *painted);

  if (full)
    disk.empty();
  else
    disk.setReadOnly(false);
  EXPECT_TRUE(s.startNew());
  ASSERT_TRUE(s.open(0));
  EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL(), package);
  EXPECT_TRUE(*s.layerPixels(1) == *painted) << "the strokes made before the failed save";
}

INSTANTIATE_TEST_SUITE_P(, DiskTest, testing::Bool(),
                         [](const auto& test) { return std::string(test.param ? "Full" : "ReadOnly"); });

TEST(FullDisk, IsWhatAnImportNamesAsTheReason) {
  SmallDisk disk;
  if (!disk) GTEST_SKIP() << "no right to mount a disk here";
  StoreFixture s(disk.path());
  ASSERT_TRUE(s.startNew());
  QTemporaryDir elsewhere;
  const QString picture = elsewhere.filePath("a.png");
  ASSERT_TRUE(QImage(60, 40, QImage::Format_RGB32).save(picture));
  disk.fill();
  for (const QString& file : {picture, QString::fromStdString(sourcePath("tests/document/formats/paths.psd"))}) {
    std::optional<Error> told;
    s.store->importer().importFile(file, [&](std::optional<Error> error) { told = error; });
    s.settle();
    ASSERT_TRUE(told) << file.toStdString();
    EXPECT_NE(told->text.find("space"), std::string::npos) << told->text;
  }
}
