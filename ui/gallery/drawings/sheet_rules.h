#pragma once
// What differs from one kind of folder to another when it is open: layout, gestures and actions.

#include "ui/grid/grid_layout.h"

enum class FolderKind { Ordinary, Trash, ColoringBook };

inline bool hasTile(FolderKind kind) { return kind == FolderKind::Ordinary; }  // for a new drawing: the first element

// One element alone, and a page of a colouring book, stand in the middle; two share one lane. `screen` lies down.
GridParameters sheetParameters(FolderKind kind, int elements, QSizeF screen);

enum class Handling { Tap, Press, Pinch, Drag, Copy, Turn };  // Press: it gives way under a finger
bool allowsHandling(FolderKind kind, int element, Handling handling, bool multiSelection);

int multiSelectionActionsForFilesInFolder(FolderKind kind, int elements, int editableFolders);  // the toolbar's flags
