#pragma once
// The covers of the store's folders, and new folders, which are made with one.

#include <QBrush>

#include "document/store/store_drawings.h"

class View;

// What a folder's cover shows; the gallery makes the view.
struct FolderCover {
  enum Kind {
    None,
    Drawings,    // `background` (tiled or filling), the model's picture over it, title and owner
    Picture,     // the bundle picture `picture` alone: Trash, colouring books
    Inspired,    // "Groupe -1"
    Activities,  // "Activities Cover"
    Information  // `view`, which the folder's record has made
  } kind = None;
  QString picture;
  Ref<View> view;     // of 800 x 600 points
  QImage background;  // null: the first pattern stands in until the cover arrives
  bool tile = true;
  QString owner, title;
  int model = 1;
  enum class Cloud { Off, NotInCloud, InCloud, Shared } cloud = Cloud::Off;  // shared: own, and seen by the others
  bool own = true;                                                           // this device made the folder
};

class StoreCovers {
 public:
  StoreCovers(StoreOperations& operations, StoreFolders& folders, StoreDrawings& drawings)
      : operations_(operations), folders_(folders), drawings_(drawings) {}

  FolderCover visualForFolderAtIndex(int index);
  QImage folderBackgroundImageAtIndex(int index, bool* shouldTile = nullptr);
  QBrush folderBackgroundColorAtIndex(int index);  // a pattern, unless it is one colour
  int folderModelAtIndex(int index);
  void setFolderBackgroundColor(QColor color, int index);
  void setFolderBackgroundImage(const CoverChoice& cover, int index);

  // The title is checked as in setFolderTitle().
  bool createFolderWithTitleBackgroundColorIndex(const QString& title, int model, int color);
  bool createFolderWithTitleBackgroundColor(const QString& title, int model, QColor color);
  bool createFolderWithTitleBackgroundPatternIndex(const QString& title, int model, int pattern);
  bool createFolderWithTitleBackgroundImage(const QString& title, const CoverChoice& cover);
  bool createFolderWithAnyCover(const QString& title);  // one of the ready-made colours and patterns

  // --- the open folder's
  FolderCover currentFolderVisual() { return visualForFolderAtIndex(open()); }
  QImage currentFolderBackgroundImage() { return folderBackgroundImageAtIndex(open()); }
  QBrush currentFolderBackgroundColor() { return folderBackgroundColorAtIndex(open()); }
  int currentFolderModel() { return folderModelAtIndex(open()); }
  // From 1, or NotFound.
  int currentFolderBackgroundColorIndex();
  int currentFolderBackgroundPatternIndex();
  int currentFolderBackgroundDrawingIndex();
  int currentFolderBackgroundUserDrawingIndex();  // one more than there are: it isn't known which it was
  void setCurrentFolderModel(int model);
  void setCurrentFolderBackgroundColor(QColor color) { setFolderBackgroundColor(color, open()); }
  void setCurrentFolderBackgroundImage(const CoverChoice& cover) { setFolderBackgroundImage(cover, open()); }
  void setCurrentFolderBackgroundColorIndex(int index);
  void setCurrentFolderBackgroundPatternIndex(int index);
  void setCurrentFolderBackgroundDrawingIndex(int index);
  void setCurrentFolderBackgroundUserDrawingIndex(int index);
  // As it was picked: by now it may stand elsewhere, look different, or be gone.
  void setCurrentFolderBackgroundUserDrawing(const QString& package, const QImage& picture);

 private:
  int open() const { return folders_.currentFolderIndex(); }
  void changeCover(int folder, std::function<bool(CoverFile&)> change);

  StoreOperations& operations_;
  StoreFolders& folders_;
  StoreDrawings& drawings_;
};
