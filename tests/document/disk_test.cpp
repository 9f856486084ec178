// A disk that is really full, or really can't be written to: a small one of our own, where we may mount it.

#include <sys/mount.h>

#include <QFile>
#include <optional>

#include "document/package/flatten.h"
#include "engine/engine.h"
#include "tests/document/store_fixture.h"

namespace {

class SmallDisk {
 public:
  SmallDisk() { mounted_ = ::mount("tmpfs", name().constData(), "tmpfs", 0, "size=1m") == 0; }
  ~SmallDisk() {
    if (mounted_) ::umount2(name().constData(), MNT_DETACH);
  }
  explicit operator bool() const { return mounted_; }
  QString path() const { return folder_.path(); }
  void setReadOnly(bool readOnly) {
    ASSERT_EQ(::mount("tmpfs", name().constData(), "tmpfs", MS_REMOUNT | (readOnly ? MS_RDONLY : 0), "size=1m"), 0);
  }
  void fill() {
    QFile file(path() + "/filler");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    QByteArray block(4096, 'x');
    while (file.write(block) == block.size()) {
    }
  }
  void empty() { QFile::remove(path() + "/filler"); }

 private:
  QByteArray name() const { return QFile::encodeName(folder_.path()); }
  QTemporaryDir folder_;
  bool mounted_ = false;
};

}  // namespace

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
  full ? disk.fill() : disk.setReadOnly(true);
  EXPECT_FALSE(s.save());
  ASSERT_EQ(s.host->told.size(), 1);
  EXPECT_TRUE(s.host->told[0].contains(full ? "no space left" : "can't be written to"))
      << s.host->told[0].toStdString();
  EXPECT_EQ(contentOf(package), stored) << "the last good version";

  // Neither a new drawing nor another one may take the canvas now.
  EXPECT_FALSE(s.startNew());
  EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL(), package);
  EXPECT_TRUE(*s.layerPixels(1) == *painted);

  full ? disk.empty() : disk.setReadOnly(false);
  EXPECT_TRUE(s.startNew());
  ASSERT_TRUE(s.open(0));
  EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL(), package);
  EXPECT_TRUE(*s.layerPixels(1) == *painted) << "the strokes made before the failed save";
}

INSTANTIATE_TEST_SUITE_P(, DiskTest, testing::Bool(),
                         [](const auto& test) { return std::string(test.param ? "Full" : "ReadOnly"); });
