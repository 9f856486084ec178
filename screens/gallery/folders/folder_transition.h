#pragma once
// The way between the stack of covers and an open folder, which says where its cover lies. A tap goes
// all the way by the clock; a pinch opens and a pan closes as far as the fingers say, and steps do the rest. One
// movement runs at a time, and no new touch reaches the gallery until it is over.

#include "screens/gallery/folders/folder_stack.h"
#include "screens/gallery/open_folder.h"

struct FolderTransitionDelegate {
  virtual ~FolderTransitionDelegate() = default;
  virtual void fillStack() {}                              // with the open folder in the middle
  virtual Ref<OpenFolder> folderWillOpen() { return {}; }  // puts it on the screen; none: there is nothing to open
  virtual void folderWillClose() {}
  // For the controls that come and go with it. 0: closed, 1: open. Also called inside animations.
  virtual void folderOpennessDidChange(double) {}
  // One of these ends every movement, also one that was taken back.
  virtual void folderDidOpen() {}
  virtual void folderDidClose() {}
  virtual void folderWasPinchedOpen() {}  // follows the first
};

class FolderTransition : public Object {
 public:
  // The cover moves in the stack's superview, right above the stack.
  explicit FolderTransition(Ref<FolderStack> stack) : stack_(std::move(stack)) {}
  Delegate<FolderTransitionDelegate> delegate;

  bool isClosed() const { return state_ == Closed; }
  bool isOpen() const { return state_ == Open; }
  bool isMoving() const { return !isClosed() && !isOpen(); }
  View* currentFolder() const { return currentFolder_.get(); }  // the cover; none while closed

  void createCurrentFolder(Ref<OpenFolder> folder);  // it is open, without any movement, and has a new cover
  void displayCurrentFolder();                       // the cover is where the folder wants it
  void hideCurrentFolder();                          // it is just beyond the edge
  void raiseCurrentFolder();                         // it is above the screen
  void screenDidChange();                            // it has another size: the cover keeps its place
  void clean();                                      // closed, whatever was going on; the delegate isn't told

  // Of the cover in the middle of the stack.
  void tapOnAFolder();
  void folderPinchRecognized(Pinch& pinch);

  void tapOnCurrentFolder();  // closes it, if the folder agrees
  void closeCurrentFolderAnimated(bool animated);

 private:
  enum State { Closed, Pinched, Opening, Open, Panned, Closing };  // pinched, panned: fingers still hold it
  using Step = void (FolderTransition::*)(double percent);
  using End = void (FolderTransition::*)();

  bool beginOpening(State state);
  void openCurrentFolderWithPercent(double percent);
  void openCurrentFolderAnimatedFromPercent(double percent);
  void cancelCurrentFolderOpeningAnimatedFromPercent(double percent);
  void openCurrentFolderComplete();
  void pinchedOpenComplete();

  void addGestureRecognizersOnCurrentFolder();
  void panOnCurrentFolder(Pan& pan);
  void beginClosing(State state);
  void closeCurrentFolderWithPercent(double percent);
  void closeCurrentFolderAnimatedFromPercent(double percent);
  void cancelCurrentFolderClosingAnimatedFromPercent(double percent);
  void closeCurrentFolderComplete();

  void stepTo(double from, double to, Step step, End end);
  void takeCover();
  void placeCover(double openness);
  void tellOpenness(double openness);
  QPointF pile() const { return screen().bounds().center(); }  // where the contents lie behind the closed cover
  OpenFolder::CoverPlace openPlace() const { return folder_->coverPlace(screen().bounds().size()); }
  void setState(State state);
  View& screen() const { return *stack_->superview(); }

  const Ref<FolderStack> stack_;
  Ref<View> currentFolder_;
  Ref<OpenFolder> folder_;  // none while closed
  bool followsFingers_ = true;
  State state_ = Closed;
  enum class Aside { No, Right, Up } aside_ = Aside::No;  // where the open folder's cover is out of the way
  int slot_ = 0;                                          // the cover's, during a movement
};
