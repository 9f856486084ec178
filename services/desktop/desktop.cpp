#include "services/desktop/desktop.h"

#include <QImageReader>

#include "services/desktop/photo_library.h"
#include "services/replaceable.h"

namespace {

const char* const kSaveFolderKey = "LastSaveFolder";

// Of what is saved. A folder has none, though its title may have a dot: "Trip 3.5".
FileType typeOfFile(const QString& name) {
  const QHash<QString, QString> names{{"png", tr("PNG pictures")},
                                      {"pdf", tr("PDF documents")},
                                      {"psd", tr("Photoshop documents")},
                                      {"qlk", tr("Quillora drawings")}};
  const QString ending = QFileInfo(name).suffix();
  return names.contains(ending) ? FileType{names[ending], {"*." + ending}} : FileType();
}

// Dialogs enter directories, so a name that a package has already leads into it.
QString outsideOfPackages(const QString& place) {
  QString outside = place;
  for (QString folder = QFileInfo(place).path(); folder != QFileInfo(folder).path(); folder = QFileInfo(folder).path())
    if (isPackageName(folder)) outside = QFileInfo(folder).path() + '/' + QFileInfo(place).fileName();
  return outside == place || isPackageName(place) ? outside : freePlace(outside);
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
  const QString last = app().defaults.stringForKey(kSaveFolderKey);
  choose({.kind = FileQuestion::Save,
          .title = tr("Choose where to save"),
          .type = typeOfFile(name),
          .otherType = name.endsWith(".png") ? typeOfFile("a.pdf") : FileType(),
          .folder = QFileInfo(last).isDir() ? last : photoLibraryFolder(),
          .name = name},
         [chosen = std::move(chosen)](const QString& picked) {
           const QString place = outsideOfPackages(picked);
           if (!place.isEmpty()) app().defaults.set(kSaveFolderKey, QFileInfo(place).path());
           chosen(place);
         });
}

void Desktop::composeMail(const Mail&, Done done) {
  loop().post([done = std::move(done)] { done(noMailProgram()); });
}

Error Desktop::noMailProgram() {
  return {"Desktop", 1, tr("Configure your Email account in the Settings App.").toStdString()};
}

QString Desktop::picturesFolder() const { return app().files.library + "/Pictures"; }

Desktop& desktop() { return currentService<Desktop>(); }

bool isPackageName(const QString& path) {
  const QString ending = QFileInfo(path).suffix().toLower();
  return ending == "qlk" || ending == "quillora";
}

QString freePlace(const QString& wish) {
  const QString ending = typeOfFile(wish).patterns.value(0).mid(1);
  QString path = wish;
  for (int number = 2; QFileInfo::exists(path); ++number)
    path = wish.chopped(ending.size()) + ' ' + QString::number(number) + ending;
  return path;
}
