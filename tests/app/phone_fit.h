#pragma once
// On a phone every control is large enough for a finger, and clear of the screen's unsafe edges.

#include <gtest/gtest.h>

#include "kit/controls/control.h"
#include "kit/controls/scroll.h"
#include "services/app.h"

// What scrolls may lie outside for now; the view that scrolls it may not.
inline void expectFit(View& view, bool scrolls = false) {
  if (view.hidden() || view.alpha() < 0.01 || !view.userInteractionEnabled()) return;
  const QRectF place = view.convertRectToView(view.bounds(), nullptr), screen({}, app().device.screen);
  if (!scrolls && !screen.intersects(place)) return;  // it waits beside the screen
  const auto where = [&] {
    return QString("\"%1\" (%2) at %3, %4")
        .arg(view.name(), typeid(view).name())
        .arg(place.x())
        .arg(place.y())
        .toStdString();
  };
  const bool isScrollView = dynamic_cast<ScrollView*>(&view);
  const bool isGround = place.width() == screen.width() && place.bottom() == screen.bottom();  // of a sheet
  const bool hangs = view.name() == "Folders";  // the gallery's cover shows only its lower end
  if (dynamic_cast<Control*>(&view) && !isGround && !hangs) {
    constexpr QPointF kReach(19.9, 19.9);  // a touch finds 40 × 40 points
    for (const QPointF way : {kReach, -kReach}) EXPECT_TRUE(view.pointInside(view.bounds().center() + way)) << where();
    EXPECT_TRUE(scrolls || (screen - app().device.safeArea).contains(place)) << where();
  }
  EXPECT_TRUE(!isScrollView || scrolls || screen.contains(place)) << where();
  for (const auto& child : view.subviews()) expectFit(*child, scrolls || isScrollView);
}
