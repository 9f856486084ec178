#pragma once
// What the tablet's gallery shows of a folder while it is open: a sheet of drawings, a row of cards, the community.
// It is made when the folder begins to open and goes when it has closed. `FolderTransition` moves the cover and its
// neighbours, and asks this for the rest. A new kind is one class and one line in open_folders.cpp.

#include "kit/view.h"

class QuilloraGridView;

constexpr double kCoverStrip = 120;  // points of the open folder's cover that lie over the right edge

// What an open folder may ask of the gallery around it.
struct OpenFolderDelegate {
  virtual ~OpenFolderDelegate() = default;
  virtual bool isCurrentFolderAtRest() const { return true; }  // neither opening nor closing

  // Where its cover goes; the buttons in the corners show only with the first. Called inside animations.
  virtual void displayCurrentFolder() {}  // to OpenFolder::coverPlace()
  virtual void hideCurrentFolder() {}     // out to the right: something fills the screen
  virtual void raiseCurrentFolder() {}    // out at the top, with the sheet: another folder is being chosen

  virtual void openFolderWantsToClose() {}
  virtual void openFolderDidOpenDrawing() {}  // it is on the canvas: the gallery leaves
};

class OpenFolder : public Object {
 public:
  // As large as the gallery, which puts it under the cover, the toolbar and the corner buttons.
  virtual Ref<View> view() const = 0;
  virtual bool isBusy() const { return false; }            // the toolbar and the corner buttons don't answer
  virtual bool isOpeningDrawing() const { return false; }  // news of the store wait
  virtual bool shouldClose() { return !isBusy(); }         // the user asks for it
  virtual bool hasOwnCloseButton() const { return false; }
  virtual int toolbarActions() const { return 0; }  // flags of the desk toolbar

  struct CoverPlace {
    QPointF center;  // in the gallery
    double scale = 1, alpha = 1;
  };
  virtual CoverPlace coverPlace(QSizeF gallery) const;  // a strip at the right edge

  // Its contents come from behind the closed cover, and go back there; `pile` is that place in the gallery.
  enum class Way { Opening, Closing };
  virtual void move(Way, QPointF /*pile*/) {}  // by the clock
  // As far as fingers say, for the kinds whose rules allow it. The share runs from 0 to 1 on either way.
  virtual void beginFollowing(Way, QPointF /*pile*/) {}
  virtual void follow(double /*share*/) {}
  virtual void endFollowing(bool /*arrived*/) {}

  virtual void opennessDidChange(double) {}  // 0 closed, 1 open: for its own controls. Also called inside animations
  virtual void didOpen() {}                  // also after a closing that was taken back

  virtual void refreshFolderDisplay() {}  // the store's lists have changed
  virtual void didReceiveMemoryWarning() {}
};

// One whose contents are a grid: its pictures spread and gather.
class OpenGridFolder : public OpenFolder {
 public:
  virtual Ref<QuilloraGridView> grid() const = 0;
  Ref<View> view() const override;  // the grid, unless there is more to show

  void move(Way way, QPointF pile) override;
  void beginFollowing(Way way, QPointF pile) override;
  void follow(double share) override;
  void endFollowing(bool arrived) override;
  void didReceiveMemoryWarning() override;

 private:
  QPointF inGrid(QPointF pile) const;
  QTransform pileTransform() const;
};
