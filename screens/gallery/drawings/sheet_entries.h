#pragma once
// Between the store's list of the open folder and the sheet, which knows drawings by their packages.

#include <vector>

#include "screens/gallery/drawings/sheet_rules.h"
#include "ui/grid/grid_image_view.h"

class QuilloraFileManager;

QList<GridEntry> sheetEntries(QuilloraFileManager& store);  // newest first; the store lists oldest first

// The drawing that comes from the canvas shows `picture` and stands where its save will put it. Answers its place;
// −1: it belongs to another folder.
int addReturningDrawing(QList<GridEntry>& entries, QuilloraFileManager& store, const Image& picture);

// Ask at the moment of the call to the store: a save or another program may have changed the order.
std::vector<int> drawingIndexes(QuilloraFileManager& store, const QStringList& packages);
