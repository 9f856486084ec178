#include <gtest/gtest.h>

#include "kit/controls/fields.h"
#include "kit/controls/scroll.h"
#include "kit/window/hover.h"
#include "tests/support/stage.h"

namespace {

TEST(Hover, NamesWhatThePointerRestsOn) {
  Stage stage;
  auto button = make<Button>(QRectF(980, 0, 44, 44));
  button->setName("gallery");
  stage.root().addSubview(button);
  stage.root().addSubview(make<TextField>(QRectF(100, 100, 200, 40)));
  stage.root().addSubview(make<View>(stage.root().bounds()));  // a clear container is seen through
  const auto tooltip = [&] { return dynamic_cast<Label*>(stage.root().subviews().last().get()); };
  const auto hover = make<Hover>(stage.window());

  EXPECT_EQ(hover->moveTo({150, 120}), Qt::IBeamCursor);
  EXPECT_EQ(hover->moveTo({1000, 20}), Qt::ArrowCursor);
  stage.step(0.3);
  EXPECT_FALSE(tooltip());
  stage.step(0.5);
  ASSERT_TRUE(tooltip());
  EXPECT_EQ(tooltip()->text().plain(), "Gallery");
  EXPECT_TRUE(stage.root().bounds().contains(tooltip()->frame()));
  EXPECT_FALSE(tooltip()->frame().intersects(button->frame()));
  stage.tap({1000, 20});
  hover->moveTo({1001, 20});
  stage.step(1);
  EXPECT_FALSE(tooltip());
}

TEST(Hover, NamesWhatReadsLikeItsKeyButNotWhatHasNoText) {
  Stage stage;
  auto close = make<Button>(QRectF(100, 100, 44, 44)), found = make<Button>(QRectF(300, 100, 44, 44));
  close->setName("Close");
  found->setName("a name to be found by");
  stage.root().addSubview(close);
  stage.root().addSubview(found);
  const auto hover = make<Hover>(stage.window());
  const auto tooltipAt = [&](QPointF point) {
    hover->moveTo(point);
    stage.step(1);
    const auto* label = dynamic_cast<Label*>(stage.root().subviews().last().get());
    return label ? label->text().plain().toStdString() : "";
  };
  EXPECT_EQ(tooltipAt({120, 120}), "Close");
  EXPECT_EQ(tooltipAt({320, 120}), "");
}

TEST(ScrollIndicator, ShowsThatAListGoesOn) {
  Stage stage;
  auto list = make<ScrollView>(QRectF(0, 0, 100, 200));
  list->setBackgroundColor(Qt::white);
  stage.root().addSubview(list);
  const auto isMarked = [&](int y) { return stage.photo().pixelColor(96, y) != Qt::white; };
  list->setContentSize({100, 200});
  EXPECT_FALSE(isMarked(30));
  list->setContentSize({100, 600});
  EXPECT_TRUE(isMarked(30) && !isMarked(170));
  list->setContentOffset({0, 400});
  EXPECT_TRUE(!isMarked(30) && isMarked(170));
}

}  // namespace
