#include "document/store/photo_backup.h"

#include "document/drawing_host.h"
#include "document/engine_images.h"
#include "document/formats/export.h"
#include "document/package/png.h"
#include "services/app.h"
#include "services/desktop/photo_library.h"

namespace {
constexpr int kAttempts = 4;
constexpr double kBetweenAttempts = 5;  // seconds
}  // namespace

void PhotoBackup::backUp(const QString& package) {
  const auto png = std::make_shared<QByteArray>();
  const int task = app().beginBackgroundTask();
  loop().work(
      Priority::Low,
      [package, png] {
        const auto drawing = LayeredDrawing::ofPackage(package);
        const QImage image = turnImage(drawing.composite().value_or(QImage()), drawing.orientation);
        *png = encodePng(image.size(), bytesOf(image));
      },
      [=, self = Weak<PhotoBackup>(this)] {
        if (self && !png->isEmpty()) self->writeImage(exportName(package) + ".png", *png, 0);
        app().endBackgroundTask(task);
      });
}

void PhotoBackup::writeImage(const QString& name, const QByteArray& png, int attempt) {
  saveToAlbum("Quillora", name, png, [=, this, self = Weak<PhotoBackup>(this)](const auto& error, const QString&) {
    if (!error || !self) return;
    if (attempt + 1 < kAttempts)
      return loop().after(kBetweenAttempts, this, nullptr, [=, this] { writeImage(name, png, attempt + 1); });
    drawingHost().screen->tell({.title = "Backup",
                                .text =
                                    "Error while saving the picture to the Photo Library.\n\nQuit this app, then go "
                                    "to Settings -> Privacy -> Photos to obtain permission."});
  });
}
