#include "ui/tools/decals/box_page.h"

#include "services/app.h"
#include "ui/common/dock_frames.h"

BoxPage::BoxPage(double tabletWidth)
    : QuilloraPassthroughView(
          QRectF({}, app().device.isPhone() ? dockFrames().sheet.size() : QSizeF(tabletWidth, kHeight))) {}

Ref<PagedScroll> BoxPage::addPages(QRectF frame, int pages) {
  auto scroll = make<PagedScroll>(frame, pages);
  scroll->pageControl()->setFrame(app().device.isPhone() ? QRectF(width() - 90, 4, 86, 40)
                                                         : QRectF(0, height() - 29, width(), 26));
  addSubview(scroll);
  addSubview(scroll->pageControl());
  return scroll;
}
