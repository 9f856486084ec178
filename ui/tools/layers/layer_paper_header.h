#pragma once
// The row of the layers panel that shows the paper's colour. It dims while it is touched.

#include "kit/input/touch.h"

class QuilloraLayerPaperHeaderView : public View {
 public:
  explicit QuilloraLayerPaperHeaderView(QRectF frame);

  std::function<void()> tapHandler;
  QColor chosenColor() const { return colorView_->backgroundColor(); }
  void setChosenColor(const QColor& color) { colorView_->setBackgroundColor(color); }

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void touchesCancelled(const Touches&, const TouchEvent&) override;

 private:
  bool isTouchInside(const TouchEvent& event) const;
  Ref<View> colorView_;
};
