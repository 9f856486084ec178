#pragma once
// A disk that can really be full, or really read-only: a small one of our own, where we may mount it.

#include <gtest/gtest.h>
#include <sys/mount.h>

#include <QFile>
#include <QTemporaryDir>

class SmallDisk {
 public:
  // "ramfs" keeps no attributes beside its files, and tells no size.
  explicit SmallDisk(const char* kind = "tmpfs") {
    mounted_ = ::mount(kind, name().constData(), kind, 0, "size=1m") == 0;
  }
  ~SmallDisk() {
    if (mounted_) ::umount2(name().constData(), MNT_DETACH);
  }
  explicit operator bool() const { return mounted_; }
  QString path() const { return folder_.path(); }
  void setReadOnly(bool readOnly) {
    ASSERT_EQ(::mount("tmpfs", name().constData(), "tmpfs", MS_REMOUNT | (readOnly ? MS_RDONLY : 0), "size=1m"), 0);
  }
  void fill(qint64 butFor = 0) {  // bytes, in blocks of 4096
    QFile file(path() + "/filler");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    QByteArray block(4096, 'x');
    while (file.write(block) == block.size()) {
    }
    ASSERT_TRUE(file.resize(file.size() - butFor));
  }
  void empty() { QFile::remove(path() + "/filler"); }

 private:
  QByteArray name() const { return QFile::encodeName(folder_.path()); }
  QTemporaryDir folder_;
  bool mounted_ = false;
};
