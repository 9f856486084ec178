#include "document/store/photo_backup.h"

#include "document/cloud/cloud_drive.h"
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

void PhotoBackup::drawingWasSaved(const QString& package) {
  if (!waiting_.contains(package)) waiting_ << package;
}

void PhotoBackup::backUp() {
  for (const QString& package : std::exchange(waiting_, {})) copy(package);
}

void PhotoBackup::copy(const QString& package) {
  const auto flatten = [package] {
    const auto drawing = LayeredDrawing::ofPackage(package);
    const QImage image = turnImage(drawing.composite().value_or(QImage()), drawing.orientation);
    return encodePng(image.size(), bytesOf(image));
  };
  const auto write = [package, self = Weak<PhotoBackup>(this), task = app().beginBackgroundTask()](QByteArray png) {
    if (self && !png.isEmpty()) self->writeImage(package, png, 0);
    app().endBackgroundTask(task);
  };
  if (cloudDrive().contains(package)) return cloudDrive().change(flatten, write);  // it may hang
  const auto png = std::make_shared<QByteArray>();
  loop().work(
      Priority::Low, [=] { *png = flatten(); }, [=] { write(*png); });
}

void PhotoBackup::writeImage(const QString& package, const QByteArray& png, int attempt) {
  const auto written = [=, this, self = Weak<PhotoBackup>(this)](const auto& error, const QString&) {
    if (!error || !self) return;
    if (attempt + 1 < kAttempts)
      return loop().after(kBetweenAttempts, this, nullptr, [=, this] { writeImage(package, png, attempt + 1); });
    drawingWasSaved(package);  // and has no copy yet
    tell({.title = "Backup",
          .text = "Error while saving the picture to the Photo Library.\n\nQuit this app, then go "
                  "to Settings -> Privacy -> Photos to obtain permission."});
  };
  saveToAlbum("Quillora", exportName(package) + ".png", png, written);
}
