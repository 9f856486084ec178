#pragma once
// What the sheet of an open folder needs of the gallery around it.

constexpr double kCoverStrip = 120;  // points of the open folder's cover that lie over the sheet's right edge

struct FolderSheetDelegate {
  virtual ~FolderSheetDelegate() = default;
  virtual bool isCurrentFolderAtRest() const { return true; }  // neither opening nor closing

  // Where the open folder's cover goes; the buttons in the corner show only beside the strip. Called inside animations.
  virtual void displayCurrentFolder() {}  // a strip at the right edge
  virtual void hideCurrentFolder() {}     // out to the right: a drawing fills the screen
  virtual void raiseCurrentFolder() {}    // out at the top, with the sheet: another folder is being chosen

  virtual void sheetDidBecomeEmpty() {}
  virtual void sheetDidOpenDrawing() {}  // it is on the canvas
};
