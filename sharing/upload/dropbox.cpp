#include "sharing/upload/dropbox.h"

#include <QDir>

#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/settings.h"

namespace {
constexpr const char *kFolderSetting = "dropbox/folder", *kOwnFolder = "Applications/Quillora";
}

QuilloraSharingDropbox::QuilloraSharingDropbox() : QuilloraSharing({"Dropbox", {}, {kFolderSetting}}) {}

void QuilloraSharingDropbox::uploadImage(const QByteArray& png, const QString& name, UploadDone done) {
  uploadData(png, (name.endsWith(".qlk") || name.endsWith(".png") ? name.chopped(4) : name) + ".png", std::move(done));
}

void QuilloraSharingDropbox::uploadData(const QByteArray& data, const QString& name, UploadDone done) {
  addTask(
      "/", name, [data](const QString& target) { return Files::writeWhole(target, data); }, std::move(done));
}

void QuilloraSharingDropbox::uploadFileAtPath(const QString& path, const QString& toPath, const QString& name,
                                              UploadDone done) {
  addTask(
      toPath, name, [path, files = &app().files](const QString& target) { return files->copy(path, target); },
      std::move(done));
}

// The Dropbox folder itself is never made: if it is missing, nothing would keep it in step.
void QuilloraSharingDropbox::addTask(const QString& toPath, const QString& name,
                                     std::function<bool(const QString&)> write, UploadDone done) {
  QString folder = kOwnFolder;
  for (const QString& part : toPath.split('/', Qt::SkipEmptyParts)) folder += '/' + Files::plainName(part);
  const auto written = std::make_shared<bool>();
  const auto copy = [written, write, folder, root = settings().text(kFolderSetting), name = Files::plainName(name)] {
    *written = !name.isEmpty() && QFileInfo(root).isDir() && QDir(root).mkpath(folder) &&
               write(freePlace(root + '/' + folder + '/' + name));
  };
  loop().work(Priority::Low, copy, [this, written, done, task = app().beginBackgroundTask()] {
    app().endBackgroundTask(task);
    done(*written ? std::nullopt
                  : std::optional(error(tr("The drawing couldn't be copied into your Dropbox folder."))));
  });
}
