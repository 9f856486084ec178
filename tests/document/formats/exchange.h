#pragma once
// What the tests of import and export share.

#include <gtest/gtest.h>

#include <QProcess>

#include "document/engine_images.h"
#include "document/formats/import.h"
#include "document/package/layered_drawing.h"
#include "tests/document/store_fixture.h"
#include "tests/support/fixtures.h"

inline QString fixture(const QString& name) {
  return QString::fromStdString(sourcePath("tests/document/formats/")) + name;
}

// Another program's output. The test fails if that program does.
inline QString run(const QString& program, const QStringList& arguments) {
  QProcess process;
  process.start(program, arguments);
  process.waitForFinished(-1);
  EXPECT_TRUE(process.error() == QProcess::UnknownError && process.exitCode() == 0)
      << program.toStdString() << ": " << process.readAllStandardError().toStdString();
  return process.readAllStandardOutput();
}

// The largest difference of a channel, premultiplied.
inline int difference(const QImage& a, const QImage& b) {
  if (a.isNull() || a.size() != b.size()) return 255;
  const Bytes left = bytesOf(a), right = bytesOf(b);
  int most = 0;
  for (size_t i = 0; i < left->size(); ++i) most = std::max(most, std::abs((*left)[i] - (*right)[i]));
  return most;
}

inline QImage sample(QSize size, int seed) { return imageWithPixels(StoreFixture::pixels(size, seed), size); }

inline QImage plain(QSize size, const QColor& color) {
  QImage image(size, QImage::Format_ARGB32_Premultiplied);
  image.fill(color);
  return image;
}

struct Exchange : testing::Test, StoreFixture {
  QTemporaryDir elsewhere;
  QString at(const QString& name) const { return elsewhere.filePath(name); }

  std::optional<Error> tryImport(const QString& path) {
    std::optional<Error> result = Error{.text = "no answer"};
    store->importer().importFile(path, [&](std::optional<Error> error) { result = error; });
    settle();
    return result;
  }
  LayeredDrawing imported(const QString& path) {
    const auto error = tryImport(path);
    EXPECT_FALSE(error) << path.toStdString() << ": " << error->text;
    return error ? LayeredDrawing() : LayeredDrawing::ofPackage(store->lastImportedPath());
  }
  static QImage shown(const LayeredDrawing& drawing) {
    return turnImage(drawing.composite().value_or(QImage()), drawing.orientation);
  }
};
