#pragma once
// Base of every tool box. At most one box is on screen, plus pinned ones; it slides in from its opening movement.

#include "kit/controller.h"
#include "kit/controls/scroll.h"
#include "ui/tools/tool_host.h"

struct BoxAnimation {
  double openingSeconds = 0.2, closingSeconds = 0.2;
  QPointF openingMovement, closingMovement;  // where it comes from, where it leaves to
  bool fades = false;                        // on its way
};

class DrawingPimmBoxSystemViewController : public Controller {
 public:
  using Controller::Controller;
  Delegate<DrawingPimmBoxSystemViewControllerDelegate> delegate;
  Delegate<DrawingPimmSettingsUpdater> updater;
  Ref<ScrollView> mainScrollView;
  int lastSelectedTool = 0;
  QRectF iPad_frame, iPhone_frame;
  BoxAnimation animationData;

  virtual void setFrameSize();  // applies the frame of the device kind
  virtual bool setDefault();    // asked of every box at start-up; true makes it the selected tool
  virtual void unselect() {}
  virtual void selectAtOpening() {}
  virtual void setPage() {}
  virtual void boxWillAppear() {}
  virtual void boxDidAppear() {}
  virtual void boxWillDisappear() {}
  virtual void boxDidDisappear() {}
  void needsViewUnload() override;

  using Box = DrawingPimmBoxSystemViewController;
  static void pushBox(Ref<Box> box, View& host, int index, Delegate<DrawingPimmSettingsUpdater> updater,
                      bool popAnimated);
  static void popCurrentBoxAnimated(bool animated);  // pinned boxes stay
  static void hideCurrentBoxAnimated(bool animated);
  static void showCurrentBoxAnimated(bool animated);
  static void removeCurrentBoxFromSuperview();
  static Box* currentBox();
  static bool isCurrentlyAnimated();

  static bool isFixedBox(const Box* box);
  static void addFixedBoxInArray(Ref<Box> box, View& host, int index, Delegate<DrawingPimmSettingsUpdater> updater);
  static void removeFixedBoxOfArray(Box* box, bool callDelegate);
};
