#include "ui/gallery/drawings/sheet_rules.h"

#include <cmath>

#include "ui/gallery/desk_toolbar.h"
#include "ui/gallery/drawings/sheet_delegate.h"

GridParameters sheetParameters(FolderKind kind, int elements, QSizeF screen) {
  constexpr double kRowOfScreen = 230.0 / 768;
  GridParameters parameters;
  parameters.marginRight += kCoverStrip;
  parameters.rowHeight = std::round(kRowOfScreen * screen.height());
  if (kind == FolderKind::ColoringBook) {
    elements = 1;
    parameters.itemBackgroundColor = Qt::white;  // pages are lines on nothing
  }
  if (elements <= 2) parameters.marginTop = parameters.marginBottom = (screen.height() - parameters.rowHeight) / 2;
  if (elements == 1)
    parameters.marginLeft = parameters.marginRight =
        (screen.width() - parameters.rowHeight * screen.width() / screen.height()) / 2;
  return parameters;
}

bool allowsHandling(FolderKind kind, int element, Handling handling, bool multiSelection) {
  const bool drawing = element > 0 || !hasTile(kind);
  if (multiSelection) return drawing && (handling == Handling::Tap || handling == Handling::Press);
  switch (handling) {
    case Handling::Tap:
      return kind != FolderKind::Trash;
    case Handling::Press:
      return false;
    case Handling::Pinch:
      return drawing && kind != FolderKind::Trash;
    case Handling::Drag:
    case Handling::Turn:
      return drawing && kind != FolderKind::ColoringBook;
    case Handling::Copy:
      return drawing && kind == FolderKind::Ordinary;
  }
  return false;
}

int multiSelectionActionsForFilesInFolder(FolderKind kind, int elements, int editableFolders) {
  using Bar = QuilloraDeskToolbarController;
  if (kind == FolderKind::Trash) return Bar::Delete | Bar::Move;
  if (kind == FolderKind::ColoringBook || elements < 2) return 0;  // or the tile alone
  return editableFolders > 1 ? Bar::Delete | Bar::Move : Bar::Delete;
}
