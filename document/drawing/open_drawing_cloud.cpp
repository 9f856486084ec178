// The drawing on the canvas: its save into the cloud.

#include <QDir>
#include <QFileInfo>

#include "document/cloud/any_drive.h"
#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_transfer.h"
#include "document/drawing/open_drawing.h"
#include "document/drawing_host.h"
#include "document/folders/folder_names.h"
#include "services/app.h"

void OpenDrawing::writeInCloud(const Ref<QuilloraDocument>& document, const DrawingPackage& package, Done done) {
  if (!document->isStored() && existsOnAnyDrive(document->fileURL()))  // another one has got its name
    document->setFileURL(freePackage(QFileInfo(document->fileURL()).path()));
  const QString path = document->fileURL();
  const auto hasLeftMeanwhile = [document] { return document->fileURL().startsWith(app().files.documents + '/'); };
  if (const auto tools = document->toolsBeingSaved())
    return cloudDrive().change(
        [=, version = document->lineage] { return saveToolsInCloud(path, *tools, version); },
        [=, this, self = shared_from_this()](bool) {  // they bring nothing back, and are no reason to save it elsewhere
          if (hasLeftMeanwhile()) return write(document, package, done);
          document->wasSaved(package);
          done(true);
        });
  cloudDrive().change([=, parent = document->lineage] { return saveInCloud(path, package, parent); },
                      [=, this, self = shared_from_this()](const std::optional<CloudSave>& saved) {
                        if (hasLeftMeanwhile()) return write(document, package, done);
                        if (!saved) return writeOnDeviceInstead(document, package, done);
                        if (saved->hadConflict)
                          tell({.text = "This drawing was changed on another device, too. Both are kept."});
                        document->setFileURL(saved->place.to);
                        document->lineage = saved->place.lineage;
                        document->wasSaved(package);
                        done(true);
                      });
}

void OpenDrawing::follow(const Transferred& drawing) {
  if (drawing.from != drawing.to) app().files.moved(drawing.from, drawing.to);
  if (const auto document = QuilloraDocument::currentDocument(); document && document->fileURL() == drawing.to)
    document->wasTransferred(drawing.original, drawing.lineage);
}

void OpenDrawing::followOtherDevices() {
  const auto document = QuilloraDocument::currentDocument();
  if (!document || !cloudDrive().contains(document->fileURL()) || document->lineage.ids.isEmpty()) return;
  const auto holdsIt = [id = document->lineage.id()](const CloudDrawing& drawing) {
    return drawing.head.lineage.ids.contains(id);
  };
  const QString path = document->fileURL();
  if (const CloudDrawing* const there = cloudDrive().drawing(path); there && holdsIt(*there)) return;
  for (const auto& [folder, its] : cloudDrive().listing().folders.asKeyValueRange())
    if (const auto found = std::ranges::find_if(its.drawings, holdsIt); found != its.drawings.end())
      return app().files.moved(path, folder + '/' + found.key());
}

void OpenDrawing::leaveCloud() {
  const auto document = QuilloraDocument::currentDocument();
  if (!document || !cloudDrive().contains(document->fileURL())) return;
  startAnewOnDevice(*document);
  QDir().mkpath(QFileInfo(document->fileURL()).path());  // before the first save: the gallery opens there
}

// In a folder of the same name, which goes to the cloud when that is back.
void OpenDrawing::startAnewOnDevice(QuilloraDocument& document) const {
  const QString folder = QFileInfo(QFileInfo(document.fileURL()).path()).fileName();
  document.startAnewAt(freePackage(app().files.documents + '/' + folderNameFromTitle(titleOfFolderName(folder))));
}

void OpenDrawing::writeOnDeviceInstead(const Ref<QuilloraDocument>& document, const DrawingPackage& package,
                                       Done done) {
  startAnewOnDevice(*document);
  write(document, package, [done](bool saved) {
    if (saved) tell({.text = "The cloud folder can't be written to. The drawing was saved on this device."});
    done(saved);
  });
}
