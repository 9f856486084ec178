#pragma once
// What a sheet of drawings asks and tells its owner. Drawings are told by their place on the sheet, fingers in the
// sheet's coordinates.

#include <QPointF>

#include "document/orientation.h"

class QuilloraGridView;
class QuilloraGridImageView;

struct QuilloraGridViewDelegate {
  virtual ~QuilloraGridViewDelegate() = default;

  // Its parameters can still be changed now. False: the drawings stay where they are.
  virtual bool gridViewShouldLayoutSubviews(QuilloraGridView&) { return true; }
  // After the first layout: where it starts, and that it is ready. After each later one: that its size may be new.
  virtual QPointF gridViewContentOffset(QuilloraGridView&) { return {}; }
  virtual void gridViewWasInitialized(QuilloraGridView&) {}
  virtual void gridViewContentSizeWasUpdated(QuilloraGridView&) {}
  virtual void gridViewDidScroll(QuilloraGridView&) {}  // every change; near the end it is time for more content

  virtual bool gridViewShouldSelectElementAtIndex(QuilloraGridView&, int) { return true; }
  virtual bool gridViewShouldIndicateDownStateForElementAtIndex(QuilloraGridView&, int) { return false; }
  virtual bool gridViewShouldPinchElementAtIndex(QuilloraGridView&, int) { return true; }
  virtual bool gridViewShouldMoveElementAtIndex(QuilloraGridView&, int) { return true; }
  virtual bool gridViewShouldCopyElementAtIndex(QuilloraGridView&, int) { return true; }
  virtual bool gridViewShouldRotateElementAtIndex(QuilloraGridView&, int) { return true; }
  // Whether the others make room for a dragged drawing, and where.
  virtual bool gridViewShouldHandleElementPositionChange(QuilloraGridView&, QuilloraGridImageView&, QPointF) {
    return true;
  }
  virtual bool gridViewShouldMoveElementToIndex(QuilloraGridView&, int) { return true; }
  // The fingers have let go. False: the owner takes the drawing over, and calls finishSelection() or removes it.
  virtual bool gridViewSelectionShouldFinish(QuilloraGridView&) { return true; }

  virtual void gridViewDidSelectElementAtIndex(QuilloraGridView&, int) {}
  virtual void gridViewSelectionDidStart(QuilloraGridView&, int) {}
  virtual void gridViewElementPositionDidChange(QuilloraGridView&, QuilloraGridImageView&, QPointF) {}
  virtual void gridViewDidMoveElementAtIndex(QuilloraGridView&, int /*from*/, int /*to*/) {}
  virtual void gridViewWillCopyElementAtIndex(QuilloraGridView&, int) {}
  virtual void gridViewDidCopyElementAtIndex(QuilloraGridView&, int /*from*/, int /*to*/) {}
  virtual void gridViewDidRotateElementAtIndex(QuilloraGridView&, int, Orientation /*orientation*/) {}
  virtual void gridViewSelectionDidFinish(QuilloraGridView&) {}
};
