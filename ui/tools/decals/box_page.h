#pragma once
// A tab of a pattern box: as large as the box, and shown in the drawing colour.

#include "ui/tools/decals/paged_scroll.h"

class BoxPage : public QuilloraPassthroughView {
 public:
  static constexpr double kWide = 512, kHeight = 493;  // on a tablet

  virtual void setColor(const QColor& color) = 0;

 protected:
  explicit BoxPage(double tabletWidth);
  Ref<PagedScroll> addPages(QRectF frame, int pages);
};
