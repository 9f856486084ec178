#include <gtest/gtest.h>

#include "kit/animating.h"
#include "tests/support/stage.h"
#include "ui/grid/grid_view.h"

namespace {

// Ten drawings on the screen, and more below it.
struct Sheet {
  Stage stage;
  Ref<QuilloraVerticalGridView> grid;
  int shown = 0;
  Sheet() {
    const Image picture(QImage(40, 30, QImage::Format_RGB32), 1);
    QList<GridEntry> entries;
    for (int i = 0; i < 40; ++i) entries << GridEntry{QString::number(i), {}, picture};
    grid = gridViewWithFiles<QuilloraVerticalGridView>(entries, {.rowHeight = 200});
    grid->setFrame(stage.root().bounds());
    grid->layoutForcing();
    stage.root().addSubview(grid);
    stage.step(0.1);
    while (at(shown).frame().adjusted(0, -3, 0, 0).top() < grid->height()) ++shown;
  }
  QuilloraGridImageView& at(int index) { return *grid->elementAtIndex(index); }
  Look look(int index) {  // in the picture of this moment
    stage.photo();
    return Look::shown(at(index));
  }
};

const QPointF kThere(500, 300);
const QTransform kHalf = QTransform::fromScale(0.5, 0.5);

}  // namespace

TEST(GridAnimations, GroupsMoveOneAfterTheOther) {
  using Grid = QuilloraGridView;
  const QRectF area(900, 100, 400, 300);
  struct Case {
    const char* name;
    std::function<double(Grid&, const QSet<int>&)> start;
    std::function<QPointF(Grid&, QRectF)> from, to;
    double size;  // of what it was, at its end
  };
  auto own = [](Grid&, QRectF frame) { return frame.center(); };
  auto there = [](Grid&, QRectF) { return kThere; };
  auto inArea = [&](Grid&, QRectF frame) {
    return QPointF(std::clamp(frame.x(), 900., 1300 - frame.width()),
                   std::clamp(frame.y(), 100., 400 - frame.height())) +
           QPointF(frame.width(), frame.height()) / 2;
  };
  auto off = [](Grid& grid, QRectF frame) {
    const double way = frame.center().y() < grid.height() / 2 ? -grid.height() : grid.height();
    return frame.center() + QPointF(0, way);
  };
  const Case cases[] = {
      {"off the screen", [](Grid& g, auto& e) { return g.animateAllElementsWithDuration(0.25, 0.02, e); }, off, own, 1},
      {"from a point", [](Grid& g, auto& e) { return g.animateAllElementsFromCenter(0.25, 0.02, e, kThere, kHalf); },
       there, own, 1},
      {"to a point", [](Grid& g, auto& e) { return g.animateAllElementsToCenter(0.25, 0.02, e, kThere, kHalf); }, own,
       there, 0.5},
      {"from an area", [&](Grid& g, auto& e) { return g.animateAllElementsFromRect(0.25, 0.02, e, area, kHalf); },
       inArea, own, 1},
      {"to an area", [&](Grid& g, auto& e) { return g.animateAllElementsToRect(0.25, 0.02, e, area, kHalf); }, own,
       inArea, 0.5}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    Sheet sheet;
    const QRectF first = sheet.at(0).frame(), excluded = sheet.at(1).frame(), last = sheet.at(39).frame();
    const double seconds = c.start(*sheet.grid, {1});
    EXPECT_NEAR(seconds, 0.25 + 0.02 * (sheet.shown - 1), 1e-9);
    EXPECT_EQ(sheet.look(0).center, c.from(*sheet.grid, first));
    sheet.stage.step(seconds + 0.05);
    EXPECT_EQ(sheet.look(0).center, c.to(*sheet.grid, first));
    EXPECT_NEAR(sheet.at(0).frame().width(), first.width() * c.size, 1e-6);
    EXPECT_EQ(sheet.at(1).frame(), excluded);
    EXPECT_EQ(sheet.at(39).frame(), last) << "off the screen";
  }
}

TEST(GridAnimations, APercentageMovesThePictureAlone) {
  enum End { Revert, Commit, Remove };
  struct Case {
    const char* name;
    bool comes;
    double percent;
    End end;
    bool isThere;  // at the told point, in the end
  };
  for (const Case& c :
       {Case{"come, revert at the start", true, 0, Revert, true},
        Case{"come, revert half-way", true, 0.5, Revert, true}, Case{"come, commit at the end", true, 1, Commit, false},
        Case{"go, revert half-way", false, 0.5, Revert, false}, Case{"go, commit half-way", false, 0.5, Commit, true},
        Case{"go, commit at the end", false, 1, Commit, true}, Case{"come, drop it", true, 0.5, Remove, false}}) {
    SCOPED_TRACE(c.name);
    Sheet sheet;
    auto& grid = *sheet.grid;
    const QPointF own = sheet.at(0).center(), other = sheet.at(1).center();
    grid.setControlledAnimationPercent(0.5);  // of nothing
    EXPECT_TRUE(grid.userInteractionEnabled());
    c.comes ? grid.addControlledAnimationOnAllElementsFromCenter(0.4, {1}, kThere, kHalf)
            : grid.addControlledAnimationOnAllElementsToCenter(0.4, {1}, kThere, kHalf);
    if (c.comes)
      grid.addControlledFadeInElementAtIndex(0, 0.2);
    else
      grid.addControlledFadeOutElementAtIndex(0, 0.2);
    grid.addControlledFadeInElementAtIndex(40, 0.2);
    EXPECT_FALSE(grid.userInteractionEnabled());
    grid.setControlledAnimationPercent(c.percent);
    sheet.stage.step(0.1);
    const double gone = c.comes ? 1 - c.percent : c.percent;
    const QPointF expected = own + (kThere - own) * gone;
    EXPECT_NEAR(sheet.look(0).center.x(), expected.x(), 0.01);
    EXPECT_NEAR(sheet.look(0).center.y(), expected.y(), 0.01);
    EXPECT_NEAR(sheet.look(0).transform.m11(), 1 - gone / 2, 1e-6);
    EXPECT_NEAR(sheet.look(0).alpha, (c.percent > 0) == c.comes, 1e-6) << "the shorter one is over at half the time";
    EXPECT_EQ(sheet.at(0).center(), own);
    EXPECT_EQ(sheet.look(1).center, other);
    c.end == Revert   ? grid.revertControlledAnimation()
    : c.end == Commit ? grid.commitControlledAnimation()
                      : grid.removeAnimationController();
    EXPECT_TRUE(grid.userInteractionEnabled());
    sheet.stage.step(0.5);
    EXPECT_EQ(sheet.look(0).center, c.isThere ? kThere : own);
    EXPECT_EQ(sheet.look(0).alpha, !c.isThere);
  }
}

TEST(GridAnimations, OneDrawingFades) {
  Sheet sheet;
  sheet.grid->fadeOutElementAtIndex(0, 0.2);
  sheet.grid->fadeOutElementAtIndex(39, 0.2);
  sheet.grid->fadeOutElementAtIndex(40, 0.2);
  sheet.stage.step(0.1);
  EXPECT_NEAR(sheet.look(0).alpha, 0.5, 0.1);
  sheet.stage.step(0.2);
  EXPECT_EQ(sheet.at(0).alpha(), 0);
  EXPECT_EQ(sheet.at(39).alpha(), 1) << "off the screen";
  sheet.grid->fadeInElementAtIndex(0, 0.2);
  EXPECT_EQ(sheet.look(0).alpha, 0);
  sheet.stage.step(0.3);
  EXPECT_EQ(sheet.look(0).alpha, 1);
}
