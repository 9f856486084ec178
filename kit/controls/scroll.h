#pragma once
#include "kit/input/gesture.h"

class ScrollView;

struct ScrollDelegate {
  virtual ~ScrollDelegate() = default;
  virtual void scrollViewDidScroll(ScrollView&) {}  // every change, also during a glide
  virtual void scrollViewWillBeginDragging(ScrollView&) {}
  // In points a second, positive towards the end of the content. The target may be changed.
  virtual void scrollViewWillEndDragging(ScrollView&, QPointF /*velocity*/, QPointF& /*target*/) {}
  virtual void scrollViewDidEndDragging(ScrollView&, bool /*willGlide*/) {}
  virtual void scrollViewDidEndDecelerating(ScrollView&) {}
  virtual void scrollViewDidEndScrollingAnimation(ScrollView&) {}
};

// The offset is the origin of the bounds. Setting it stops a glide and isn't clamped; drags and glides are.
// A drag that starts on a control doesn't scroll, unless the class says so. When scrolling begins, touches and
// recognisers in the content are cancelled.
class ScrollView : public View {
 public:
  explicit ScrollView(QRectF frame = {});
  ~ScrollView() override;
  QPointF contentOffset() const { return bounds().topLeft(); }
  void setContentOffset(QPointF offset, bool animated = false);
  void scrollRectToVisible(QRectF rect, bool animated);
  QSizeF contentSize() const { return contentSize_; }
  void setContentSize(QSizeF size);
  QMarginsF contentInset() const { return contentInset_; }
  void setContentInset(QMarginsF inset);
  bool scrollEnabled() const { return scrollEnabled_; }
  void setScrollEnabled(bool enabled);
  bool pagingEnabled = false;
  bool showsIndicators = true;  // a thin bar wherever the content goes on; pages have none
  QList<QRectF> indicators(QRectF shown) const;
  bool fast = false;  // glides come to rest sooner
  bool dragging() const { return dragging_; }
  bool decelerating() const { return gliding_; }
  Pan& pan() { return *pan_; }
  Delegate<ScrollDelegate> delegate;
  virtual bool touchesShouldCancelInContentView(View* view);
  QPointF clamped(QPointF offset) const;
  bool wheelMoved(const Wheel& wheel) override;
  View* hitTest(QPointF point) override;  // while it glides, a touch stops it and reaches nothing else

 private:
  struct Gate;
  void onPan();
  void endDragging();
  void glideTo(QPointF target);
  void stopGlide();
  void moveTo(QPointF offset);
  QSizeF contentSize_;
  QMarginsF contentInset_;
  bool scrollEnabled_ = true;
  Ref<Pan> pan_;
  Ref<Gate> gate_;
  QPointF dragStart_, glideTarget_;
  bool dragging_ = false, gliding_ = false;
};
