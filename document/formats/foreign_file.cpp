#include "document/formats/foreign_file.h"

#include <QTemporaryFile>

#include "document/package/watchdog.h"
#include "services/app.h"
#include "services/regular_file.h"

namespace {

class ForeignFile : public QIODevice {
 public:
  explicit ForeignFile(std::unique_ptr<QFile> file) : file_(std::move(file)) { open(ReadOnly); }
  qint64 size() const override { return file_->size(); }
  bool seek(qint64 place) override { return QIODevice::seek(place) && file_->seek(place); }

 protected:
  qint64 readData(char* to, qint64 most) override { return Watchdog::mayGoOn() ? file_->read(to, most) : -1; }
  qint64 writeData(const char*, qint64) override { return -1; }

 private:
  const std::unique_ptr<QFile> file_;
};

}  // namespace

std::unique_ptr<QIODevice> openForeignFile(const QString& path) {
  auto file = openRegularFile(path);
  return file ? std::make_unique<ForeignFile>(std::move(file)) : nullptr;
}

std::unique_ptr<QFile> copyForeignFile(const QString& path, qint64 longest) {
  const auto file = openRegularFile(path, longest);
  auto copy = std::make_unique<QTemporaryFile>(app().files.temporary + "/XXXXXX");
  if (!file || !copy->open()) return nullptr;
  QByteArray block(1 << 20, Qt::Uninitialized);
  qint64 read = 0;
  while (Watchdog::mayGoOn() && (read = file->read(block.data(), block.size())) > 0)
    if (copy->write(block.constData(), read) != read) return nullptr;
  return read == 0 && copy->seek(0) ? std::move(copy) : nullptr;
}
