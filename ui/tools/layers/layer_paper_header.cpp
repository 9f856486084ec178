#include "ui/tools/layers/layer_paper_header.h"

#include <algorithm>

#include "services/app.h"
#include "ui/common/look.h"

namespace {
constexpr double kDimmed = 0.5;
}

QuilloraLayerPaperHeaderView::QuilloraLayerPaperHeaderView(QRectF frame) : View(frame) {
  multipleTouchEnabled = false;
  const double middle = height() / 2;

  colorView_ = make<View>(QRectF(16, middle - 14, 38, 28));
  colorView_->setCornerRadius(5);
  colorView_->setBorderColor(QColor(0, 0, 0, 36));
  colorView_->setBorderWidth(1);
  auto title = make<Label>(QRectF(66, 0, width() - 110, height()));
  title->setText(tr("Paper"));
  auto arrow = make<ImageView>(QRectF(width() - 35, middle - 10, 20, 20));
  arrow->setImage(imageNamed("fm.bt.next"));
  arrow->setAlpha(0.5);

  auto innerView = make<View>(bounds());
  innerView->setUserInteractionEnabled(false);
  for (const Ref<View>& part : QList<Ref<View>>{colorView_, title, arrow}) innerView->addSubview(part);
  addSubview(innerView);
}

bool QuilloraLayerPaperHeaderView::isTouchInside(const TouchEvent& event) const {
  return std::ranges::any_of(event.touchesForView(this),
                             [this](const Ref<Touch>& touch) { return pointInside(touch->locationInView(this)); });
}

void QuilloraLayerPaperHeaderView::touchesBegan(const Touches&, const TouchEvent&) { setAlpha(kDimmed); }

void QuilloraLayerPaperHeaderView::touchesMoved(const Touches&, const TouchEvent& event) {
  setAlpha(isTouchInside(event) ? kDimmed : 1);
}

void QuilloraLayerPaperHeaderView::touchesEnded(const Touches&, const TouchEvent& event) {
  setAlpha(1);
  if (isTouchInside(event) && tapHandler) tapHandler();
}

void QuilloraLayerPaperHeaderView::touchesCancelled(const Touches&, const TouchEvent&) { setAlpha(1); }
