#include "ui/tools/decals/font_selector.h"

#include "kit/layout.h"
#include "services/app.h"
#include "ui/common/dock_frames.h"
#include "ui/common/look.h"

namespace {
constexpr double kRow = 50;
constexpr QRectF kOnTablet{-328, 66, 320, 616};  // from the upper right corner
}  // namespace

QuilloraFontsSelectorView::QuilloraFontsSelectorView(QRectF frame, Actions actions)
    : View(frame), actions_(std::move(actions)) {
  setAutoresizingMask(kFills);
  auto panel = make<View>(app().device.isPhone() ? dockFrames().sheet : kOnTablet.translated(frame.width(), 0));
  panel->setAutoresizingMask(FlexibleLeft);
  dressPanel(*panel, app().device.isPhone() ? TopLeftCorner | TopRightCorner : AllCorners);
  auto list = make<DrawingPimmScrollView>(panel->bounds());
  list->setCornerRadius(panel->cornerRadius());
  list->setMaskedCorners(panel->maskedCorners());
  list->setContentSize({list->width(), kRow * kFontList.size()});
  const QString selected = app().defaults.value(kSelectedFont).toString();
  double y = 0;
  for (const FontEntry& entry : kFontList) {
    auto row = make<QuilloraFontButton>(QRectF(0, y, list->width(), kRow), entry, QuilloraFontButton::InList);
    row->setSelected(row->fontName() == selected);
    row->on(Control::UpInside, this, "selectFont", [this, name = row->fontName()] { actions_.selectFont(name); });
    list->addSubview(row);
    if (row->selected()) list->setContentOffset(list->clamped({0, row->center().y() - list->height() / 2}));
    y += kRow;
  }
  panel->addSubview(list);
  addSubview(panel);
}

View* QuilloraFontsSelectorView::hitTest(QPointF point) {
  View* hit = View::hitTest(point);
  if (hit != this) return hit;
  for (const Weak<View>& control : staysInReach)
    if (View* below = control ? control->hitTest(convertPointToView(point, control.get())) : nullptr) return below;
  return this;
}

void QuilloraFontsSelectorView::touchesBegan(const Touches& touches, const TouchEvent&) {
  if (touches.first()->view() == this) actions_.close();
}
