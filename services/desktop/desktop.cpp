#include "services/desktop/desktop.h"

#include <QImageReader>

#include "services/desktop/photo_library.h"
#include "services/replaceable.h"

namespace {

FileType typeOfFile(const QString& ending) {
  if (ending.isEmpty()) return {};
  const QHash<QString, QString> names{{"png", tr("PNG pictures")},
                                      {"pdf", tr("PDF documents")},
                                      {"psd", tr("Photoshop documents")},
                                      {"qlk", tr("Quillora drawings")}};
  return {names.value(ending), {"*." + ending}};
}

}  // namespace

FileType pictureFiles() {
  QStringList patterns;
  for (const QByteArray& format : QImageReader::supportedImageFormats()) patterns << "*." + format;
  return {tr("Pictures"), patterns};
}

bool Desktop::openAddress(const QUrl& address) {
  const bool isPage = (address.scheme() == "https" || address.scheme() == "http") && !address.host().isEmpty();
  return address.isValid() && (isPage || address.scheme() == "mailto") && launch(address);
}

void Desktop::choose(const FileQuestion&, Chosen chosen) {
  loop().post([chosen = std::move(chosen)] { chosen({}); });
}

void Desktop::chooseFile(const QString& title, const FileType& type, Chosen chosen) {
  choose({.title = title, .type = type}, std::move(chosen));
}

void Desktop::choosePicture(Chosen chosen) {
  choose({.title = tr("Choose a picture"), .type = pictureFiles(), .folder = photoLibraryFolder()}, std::move(chosen));
}

void Desktop::chooseFolder(const QString& title, Chosen chosen) {
  choose({.kind = FileQuestion::Folder, .title = title}, std::move(chosen));
}

void Desktop::choosePlaceToSave(const QString& name, Chosen chosen) {
  choose({.kind = FileQuestion::Save,
          .title = tr("Choose where to save"),
          .type = typeOfFile(QFileInfo(name).suffix()),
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
