#include "document/store/old_drawing_migration.h"

#include <QFileInfo>

#include "document/folders/folder_names.h"
#include "services/app.h"

namespace {

constexpr int kUpdateVersion = 5;

QStringList folders() {
  QStringList paths;
  for (const Files::Entry& entry : app().files.list(app().files.documents))
    if (entry.isDirectory && !isDrawingPackage(entry.name)) paths.append(entry.path);
  return paths;
}

}  // namespace

void OldDrawingMigration::scan() {
  for (const QString& folder : folders())
    for (const OldDrawing& drawing : oldDrawingsIn(folder)) {
      const QString key = drawing.layerFile(0, "png");
      if (tried_.contains(key)) continue;
      tried_.insert(key);
      waiting_.push_back(drawing);
      if (waiting_.size() == 1) convertNext();
    }
}

// Each takes its turn anew, so the user's saves don't wait for all of them.
void OldDrawingMigration::convertNext() {
  const OldDrawing drawing = waiting_.front();
  operations_->take([=, this, self = shared_from_this()](std::function<void()> ended) {
    const auto error = std::make_shared<std::optional<Error>>();
    loop().work(
        Priority::Normal,
        [=, parameters = app().defaults.value(drawing.description()).toList(), sizes = oldCanvasSizes(),
         files = &app().files] { *error = moveOldFormatFile(drawing, parameters, sizes, *files); },
        [=, this, self = self] {
          if (*error) {
            qWarning("ERROR: %s: %s", qPrintable(drawing.layerFile(0, "png")), (*error)->text.c_str());
            recreateDescriptionFilesIfNeededForDirectoryAtPath(drawing.folder);
            failed_.push_back(drawing);
          }
          ended();
          if (!*error) folderChanged_(drawing.folder);
          waiting_.pop_front();
          if (!waiting_.empty()) return convertNext();
          if (!failed_.empty()) leftOver(std::exchange(failed_, {}));
        });
  });
}

void OldDrawingMigration::update() {
  Files& files = app().files;
  app().defaults.set("DrawingPimmUpdateVersion", kUpdateVersion);
  for (const QString& folder : folders())
    for (const OldDrawing& drawing : oldDrawingsIn(folder)) {
      const QString thumbnail = '/' + drawing.thumbnailName();
      if (QFileInfo::exists(folder + thumbnail)) {
        files.remove(files.caches + thumbnail);
        files.move(folder + thumbnail, files.caches + thumbnail);
      }
      files.remove(folder + QString(thumbnail).replace("THB", "EXP"));
    }
}

void OldDrawingMigration::recreateDescriptionFilesIfNeededForDirectoryAtPath(const QString& folder) {
  const Files& files = app().files;
  for (const OldDrawing& drawing : oldDrawingsIn(folder))  // a copy never replaces
    files.copy(app().bundle.path("Default", "xml"), files.caches + '/' + drawing.description());
}

QVariantMap tree(const QString& directory) {
  QVariantMap entries;
  if (!QFileInfo(directory).isReadable())
    qWarning("🔴 An error occured trying to build document tree structure.: %s", qPrintable(directory));
  for (const Files::Entry& entry : app().files.list(directory))
    entries[entry.name] = entry.isDirectory ? QVariant(tree(entry.path)) : QFileInfo(entry.name).suffix();
  return entries;
}

QVariantMap documentsTree() { return tree(app().files.documents); }
