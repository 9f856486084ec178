#pragma once
#include "kit/gesture.h"

class ScrollView;

struct ScrollDelegate {
  virtual ~ScrollDelegate() = default;
  virtual void scrollViewDidScroll(ScrollView&) {}  // every change, also during a glide
  virtual void scrollViewWillBeginDragging(ScrollView&) {}
  virtual void scrollViewWillEndDragging(ScrollView&, QPointF /*velocity*/, QPointF& /*target*/) {}  // may change it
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
  bool fast = false;  // glides come to rest sooner
  bool dragging() const, decelerating() const;
  Pan& pan() { return *pan_; }
  Delegate<ScrollDelegate> delegate;
  virtual bool touchesShouldCancelInContentView(View* view);
  QPointF clamped(QPointF offset) const;

 private:
  struct Glide;
  QSizeF contentSize_;
  QMarginsF contentInset_;
  bool scrollEnabled_ = true;
  Ref<Pan> pan_;
  std::unique_ptr<Glide> glide_;
};
