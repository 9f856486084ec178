#pragma once
// Gets its name only when all of it has been written. The toolkit's own file lets a write pass of which a disk that
// gets full has taken the beginning.

#include <QSaveFile>

class WholeFile : public QSaveFile {
 public:
  using QSaveFile::QSaveFile;

 protected:
  qint64 writeData(const char* data, qint64 length) override {
    if (QSaveFile::writeData(data, length) == length) return length;
    cancelWriting();
    return -1;
  }
};
