#include "services/desktop/desktop.h"

#include "services/desktop/photo_library.h"
#include "services/replaceable.h"

bool Desktop::openAddress(const QUrl& address) {
  const bool isPage = (address.scheme() == "https" || address.scheme() == "http") && !address.host().isEmpty();
  return address.isValid() && (isPage || address.scheme() == "mailto") && launch(address);
}

void Desktop::choose(const FileQuestion&, Chosen chosen) {
  loop().post([chosen = std::move(chosen)] { chosen({}); });
}

void Desktop::chooseFile(const QString& title, const QStringList& patterns, Chosen chosen) {
  choose({.title = title, .patterns = patterns}, std::move(chosen));
}

void Desktop::choosePicture(Chosen chosen) {
  choose({.title = tr("Choose a picture"),
          .patterns = {"*.png", "*.jpg", "*.jpeg", "*.tif", "*.tiff", "*.bmp", "*.gif", "*.webp"},
          .folder = photoLibraryFolder()},
         std::move(chosen));
}

void Desktop::chooseFolder(const QString& title, Chosen chosen) {
  choose({.kind = FileQuestion::Folder, .title = title}, std::move(chosen));
}

void Desktop::choosePlaceToSave(const QString& name, Chosen chosen) {
  const QString ending = QFileInfo(name).suffix();
  choose({.kind = FileQuestion::Save,
          .title = tr("Choose where to save"),
          .patterns = ending.isEmpty() ? QStringList() : QStringList{"*." + ending},
          .name = name},
         std::move(chosen));
}

void Desktop::composeMail(const Mail&, Done done) {
  loop().post([done = std::move(done)] { done(noMailProgram()); });
}

Error Desktop::noMailProgram() {
  return {"Desktop", 1, tr("Configure your Email account in the Settings App.").toStdString()};
}

QString Desktop::picturesFolder() const { return app().files.library + "/Pictures"; }

Desktop& desktop() { return currentService<Desktop>(); }
