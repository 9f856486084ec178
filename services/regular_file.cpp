#include "services/regular_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QImageReader>

std::unique_ptr<QFile> openRegularFile(const QString& path, qint64 longest, Links links) {
  // Opened first and judged then, so that nobody can exchange it in between.
  const int flags = O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC | (links == Links::Refuse ? O_NOFOLLOW : 0);
  const int descriptor = ::open(QFile::encodeName(path).constData(), flags);
  if (descriptor < 0) return nullptr;
  struct stat facts {};
  auto file = std::make_unique<QFile>();
  if (::fstat(descriptor, &facts) == 0 && S_ISREG(facts.st_mode) && facts.st_size <= longest &&
      file->open(descriptor, QIODevice::ReadOnly, QFile::AutoCloseHandle))
    return file;
  ::close(descriptor);
  return nullptr;
}

QByteArray readRegularFile(const QString& path, qint64 longest, Links links) {
  const auto file = openRegularFile(path, longest, links);
  return file ? file->read(file->size()) : QByteArray();
}

QSize imageSizeOfFile(const QString& path) {
  const auto file = openRegularFile(path);
  return file ? QImageReader(file.get()).size() : QSize();
}

QImage readImageFile(const QString& path) {
  const auto file = openRegularFile(path);
  return file ? QImageReader(file.get()).read() : QImage();
}
