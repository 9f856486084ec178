#pragma once
// What differs from one kind of folder to another in the gallery: one table.

#include "document/folders/folder_kind.h"

struct FolderRules {
  // Its cover in the stack
  int coverActions = 0;         // the toolbar's flags
  bool swipesAway = false;      // down, to delete or empty it
  bool followsFingers = false;  // a pinch opens it and a pan closes it; otherwise only taps do

  // Its drawings
  int drawingActions = 0;  // the toolbar's flags, at most
  bool hasTile = false;    // for a new drawing: the first element
  bool opensDrawings = false;
  bool arrangesDrawings = false;  // they can be dragged and turned
  bool copiesDrawings = false;
  bool takesDrawings = false;  // from other folders

  const char* backdrop = nullptr;      // behind its cover; a folder's record may have one of its own
  const char* openBackdrop = nullptr;  // behind its drawings
};

const FolderRules& rulesOf(FolderKind kind);
