#pragma once
// Between the store's list of the open folder and the sheet. The store lists drawings oldest first, the sheet newest
// first; an ordinary folder begins with the new-drawing tile.

#include <vector>

#include "ui/gallery/grid_image_view.h"

class QuilloraFileManager;

inline int drawingOfElement(int element, int drawings, bool tile) { return drawings - element - (tile ? 0 : 1); }

QList<GridEntry> sheetEntries(QuilloraFileManager& store, bool tile);

// The drawing that comes from the canvas shows `picture` and stands where its save will put it. Answers its place;
// −1: it belongs to another folder.
int addReturningDrawing(QList<GridEntry>& entries, QuilloraFileManager& store, bool tile, const Image& picture);

// Ask at the moment of the call to the store: a save or another program may have changed the order.
std::vector<int> drawingIndexes(QuilloraFileManager& store, const QStringList& packages);
