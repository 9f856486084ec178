#include "screens/gallery/drawings/sheet_entries.h"

#include <QFileInfo>

#include "document/drawing/quillora_document.h"
#include "document/drawing_host.h"
#include "document/store/quillora_file_manager.h"
#include "screens/gallery/drawings/page_image.h"

namespace {
constexpr int kByModificationDate = 1;
}  // namespace

QList<GridEntry> sheetEntries(QuilloraFileManager& store) {
  QList<GridEntry> list;
  if (hasTile(store.currentFolderKind())) list << GridEntry{.image = plusImage(), .showNewIcon = true};
  const DrawingEntries drawings = store.folderDescriptor();
  for (auto drawing = drawings.rbegin(); drawing != drawings.rend(); ++drawing)
    list << GridEntry{packageOf(*drawing), *drawing};
  return list;
}

int addReturningDrawing(QList<GridEntry>& entries, QuilloraFileManager& store, const Image& picture) {
  const auto document = QuilloraDocument::currentDocument();
  if (!document) return -1;
  const QString package = document->fileURL();
  const int first = hasTile(store.currentFolderKind()) ? 1 : 0;
  auto known = std::ranges::find(entries, package, &GridEntry::key);
  if (known == entries.end()) {  // not saved yet
    if (QFileInfo(package).path() != store.currentFolderPath()) return -1;
    known = entries.insert(first, GridEntry{package, {.orientation = drawingHost().canvas->orientation()}});
  }
  known->image = Image(turnImage(picture.pixels, known->drawing.orientation), picture.scale);
  const int place = int(known - entries.begin());
  if (store.getFolderSortingValue(store.currentFolderIndex()) != kByModificationDate || !document->hasChanges())
    return place;
  entries.move(place, first);
  return first;
}

std::vector<int> drawingIndexes(QuilloraFileManager& store, const QStringList& packages) {
  std::vector<int> indexes;
  const DrawingEntries drawings = store.folderDescriptor();
  for (int i = 0; i < drawings.size(); ++i)
    if (packages.contains(packageOf(drawings[i]))) indexes.push_back(i);
  return indexes;
}
