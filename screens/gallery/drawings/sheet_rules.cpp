#include "screens/gallery/drawings/sheet_rules.h"

#include <cmath>

#include "screens/gallery/desk_toolbar.h"
#include "screens/gallery/open_folder.h"

GridParameters sheetParameters(FolderKind kind, int elements, QSizeF screen) {
  GridParameters parameters;
  parameters.marginRight += kCoverStrip;
  parameters.rowHeight = 230;
  parameters.marginTop = parameters.marginBottom = 80;  // the buttons of the corners and of the toolbar
  if (kind == FolderKind::Activities) {                 // with room for titles between the lanes
    parameters.rowHeight = 186;
    parameters.rowSpacing = 86;
    parameters.itemSpacing = 76;
    parameters.marginLeft = 40;
    parameters.marginTop = parameters.marginBottom = 120;
    return parameters;
  }
  if (kind == FolderKind::ColoringBook) {
    elements = 1;
    parameters.itemBackgroundColor = Qt::white;  // pages are lines on nothing
  }
  if (elements <= 2) parameters.marginTop = parameters.marginBottom = (screen.height() - parameters.rowHeight) / 2;
  if (elements == 1)
    parameters.marginLeft = parameters.marginRight = (screen.width() - parameters.rowHeight * parameters.maxRatio) / 2;
  return parameters;
}

bool allowsHandling(FolderKind kind, int element, Handling handling, bool multiSelection) {
  const FolderRules& rules = rulesOf(kind);
  const bool drawing = element > 0 || !rules.hasTile;
  if (multiSelection) return drawing && (handling == Handling::Tap || handling == Handling::Press);
  switch (handling) {
    case Handling::Tap:
      return rules.opensDrawings;
    case Handling::Press:
      return false;
    case Handling::Pinch:
      return drawing && rules.opensDrawings;
    case Handling::Drag:
    case Handling::Turn:
      return drawing && rules.arrangesDrawings;
    case Handling::Copy:
      return drawing && rules.copiesDrawings;
  }
  return false;
}

int multiSelectionActionsForFilesInFolder(FolderKind kind, int elements, qsizetype targets) {
  using Bar = QuilloraDeskToolbarController;
  const FolderRules& rules = rulesOf(kind);
  int actions = rules.drawingActions;
  const int drawings = elements - rules.hasTile;
  if (drawings <= 0) actions &= ~(Bar::Delete | Bar::Move | Bar::Share);
  if (targets == 0) actions &= ~Bar::Move;
  return actions;
}
