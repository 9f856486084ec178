#pragma once
// Any view can be dragged with one finger, inside a cage to whose edges it snaps.

#include "kit/input/gesture.h"

// Kept with the view: view.extra<Draggable>(). The three that have a function below are set through it.
struct Draggable {
  Ref<Pan> panGesture;
  QRectF cagingArea;  // in the superview; null: none
  QRectF handle;      // where a drag may start, in the view
  int snappingDistance = 0;
  bool shouldMoveAlongX = true, shouldMoveAlongY = true;
  std::function<void(View&)> draggingStartedBlock, draggingMovedBlock, draggingEndedBlock;

  QRectF frameEffectivePositonForCagingAreaSnap;  // where the view would be if it didn't snap
  bool isHeld = false;                            // the running drag began on the handle
};

void enableDragging(View& view);
void setDraggable(View& view, bool draggable);
void setCagingArea(View& view, QRectF area);  // ignored unless it is null or holds the view
void setHandle(View& view, QRectF handle);    // ignored unless it lies within the view
void setSnappingDistance(View& view, int distance);
