#pragma once
// What follows from the kind of a folder for its sheet: layout, gestures and actions.

#include "screens/gallery/folder_rules.h"
#include "ui/grid/grid_layout.h"

inline bool hasTile(FolderKind kind) { return rulesOf(kind).hasTile; }

// One element alone, and a page of a colouring book, stand in the middle; two share one lane.
GridParameters sheetParameters(FolderKind kind, int elements, QSizeF screen);

enum class Handling { Tap, Press, Pinch, Drag, Copy, Turn };  // Press: it gives way under a finger
bool allowsHandling(FolderKind kind, int element, Handling handling, bool multiSelection);

// The toolbar's flags. `targets`: the folders that drawings could be moved to.
int multiSelectionActionsForFilesInFolder(FolderKind kind, int elements, qsizetype targets);
