#include "kit/view.h"

#include <gtest/gtest.h>

#include <cmath>

#include "kit/controller.h"
#include "kit/layout.h"
#include "tests/support/stage.h"

namespace {

void expectNear(QRectF is, QRectF should) {
  EXPECT_NEAR(is.x(), should.x(), 1e-9);
  EXPECT_NEAR(is.y(), should.y(), 1e-9);
  EXPECT_NEAR(is.width(), should.width(), 1e-9);
  EXPECT_NEAR(is.height(), should.height(), 1e-9);
}

TEST(View, FrameFollowsAnyTransform) {
  struct {
    const char* name;
    QTransform transform;
    QPointF anchor;
  } const cases[] = {{"plain", {}, {0.5, 0.5}},
                     {"small", QTransform::fromScale(0.6, 0.6), {0.5, 0.5}},
                     {"stretched", QTransform::fromScale(2, 0.5), {0, 1}},
                     {"quarter turn", QTransform().rotate(90), {0.5, 0.5}},
                     {"three quarters about a corner", QTransform().rotate(270), {0, 0}},
                     {"mirrored", QTransform::fromScale(-1, 1), {0.2, 0.7}}};
  for (auto& each : cases) {
    SCOPED_TRACE(each.name);
    View view({10, 20, 100, 50});
    view.setBounds({7, 9, 100, 50});  // a scrolled view keeps its origin
    view.setAnchorPoint(each.anchor);
    view.setTransform(each.transform);
    const QRectF wanted(30, 40, 80, 160);
    view.setFrame(wanted);
    expectNear(view.frame(), wanted);
    EXPECT_EQ(view.bounds().topLeft(), QPointF(7, 9));

    const QPointF centre = view.center();
    view.setTransform(each.transform * QTransform::fromScale(0.5, 0.5));
    EXPECT_EQ(view.center(), centre);
    view.setTransform(each.transform);
    view.setFrame(view.frame());  // again and again, without drifting
    expectNear(view.frame(), wanted);
  }
}

TEST(View, PointsAndRectsFindTheirWayThroughTheTree) {
  Stage stage;
  auto turned = make<View>(QRectF(100, 100, 200, 100)), scrolled = make<View>(QRectF(0, 0, 50, 50));
  turned->setTransform(QTransform().rotate(90));
  scrolled->setBounds({10, 30, 50, 50});
  stage.root().addSubview(turned);
  turned->addSubview(scrolled);
  // The turned view covers 150, 50 to 250, 250; its own corner is at the top right.
  EXPECT_EQ(scrolled->convertPointToView({10, 30}, &stage.root()), QPointF(250, 50));
  EXPECT_EQ(scrolled->convertPointFromView({250, 50}, nullptr), QPointF(10, 30));
  expectNear(stage.root().convertRectFromView({10, 30, 20, 10}, scrolled.get()), {240, 50, 10, 20});
}

TEST(View, HitsTheTopmostThatWantsTouches) {
  Stage stage;
  auto low = make<View>(QRectF(0, 0, 100, 100)), high = make<View>(QRectF(50, 50, 100, 100));
  auto sticksOut = make<View>(QRectF(90, 0, 50, 20));
  stage.root().addSubview(low);
  stage.root().addSubview(high);
  low->addSubview(sticksOut);
  auto hit = [&](double x, double y) { return stage.root().hitTest({x, y}); };
  EXPECT_EQ(hit(70, 70), high.get());
  high->setAlpha(0.005);
  EXPECT_EQ(hit(70, 70), low.get());
  high->setAlpha(1);
  high->setHidden(true);
  EXPECT_EQ(hit(70, 70), low.get());
  low->setUserInteractionEnabled(false);
  EXPECT_EQ(hit(70, 70), &stage.root());
  low->setUserInteractionEnabled(true);
  EXPECT_EQ(hit(95, 10), sticksOut.get());
  EXPECT_EQ(hit(120, 10), &stage.root()) << "beyond its superview nothing is hit";
}

TEST(View, SubviewsKeepTheirOrder) {
  const auto view = make<View>(), other = make<View>(), a = make<View>(), b = make<View>(), c = make<View>();
  auto order = [&] {
    std::string names;
    for (auto& each : view->subviews()) names += each == a ? 'a' : each == b ? 'b' : 'c';
    return names;
  };
  view->addSubview(a), view->addSubview(b), other->addSubview(c);
  view->insertSubviewAtIndex(c, 1);
  EXPECT_EQ(order(), "acb");
  EXPECT_TRUE(other->subviews().isEmpty());
  view->insertSubviewAboveSubview(a, c.get());
  EXPECT_EQ(order(), "cab");
  view->insertSubviewBelowSubview(b, c.get());
  EXPECT_EQ(order(), "bca");
  view->sendSubviewToBack(a.get()), view->bringSubviewToFront(b.get());
  EXPECT_EQ(order(), "acb");
  a->addSubview(view);  // into itself: nothing happens
  EXPECT_EQ(view->superview(), nullptr);
}

TEST(View, FlexiblePartsTakeTheChangeOfSize) {
  View view({0, 0, 100, 100});
  auto fills = make<View>(QRectF(10, 10, 80, 80)), right = make<View>(QRectF(70, 0, 20, 10)),
       middle = make<View>(QRectF(40, 40, 20, 20)), stays = make<View>(QRectF(1, 2, 3, 4));
  fills->setAutoresizingMask(FlexibleWidth | FlexibleHeight);
  right->setAutoresizingMask(FlexibleLeft);
  middle->setAutoresizingMask(FlexibleLeft | FlexibleRight | FlexibleTop | FlexibleBottom);
  for (auto& each : {fills, right, middle, stays}) view.addSubview(each);
  view.setFrame({0, 0, 200, 60});
  expectNear(fills->frame(), {10, 10, 180, 40});
  expectNear(right->frame(), {170, 0, 20, 10});
  expectNear(middle->frame(), {90, 20, 20, 20});
  expectNear(stays->frame(), {1, 2, 3, 4});
}

struct Text : View {
  QSizeF sizeThatFits(QSizeF limit) const override {  // 200 points of text in lines of 10
    const double width = std::min(200., limit.width());
    return {width, 10 * std::ceil(200 / width)};
  }
};

TEST(Layout, RulesPlaceACardWithItsTexts) {
  View screen({0, 0, 400, 600});
  auto card = make<View>(), button = make<View>(QRectF(0, 0, 60, 40)), frame = make<View>();
  auto title = make<Text>();
  screen.addSubview(card);
  for (Ref<View> each : {button, frame, Ref<View>(title)}) card->addSubview(each);  // those referred to come last
  rule(*card, Edge::CenterX, &screen, Edge::CenterX);
  rule(*card, Edge::Top, &screen, Edge::Top, 50);
  rule(*card, Edge::Width, &screen, Edge::Width, 0, Fit::Equal, 0.5);
  rule(*card, Edge::Height, 300);
  rule(*title, Edge::CenterX, card.get(), Edge::CenterX);
  rule(*title, Edge::Top, card.get(), Edge::Top, 10);
  rule(*title, Edge::Width, 150, Fit::AtMost);
  pinEdges(*frame, *title, -4);
  const auto below = rule(*button, Edge::Top, title.get(), Edge::Bottom, 8);
  rule(*button, Edge::Right, card.get(), Edge::Right, -8);
  screen.layoutIfNeeded();
  expectNear(card->frame(), {100, 50, 200, 300});
  expectNear(title->frame(), {25, 10, 150, 20});
  expectNear(frame->frame(), {21, 6, 158, 28});
  expectNear(button->frame(), {132, 38, 60, 40});

  below->setConstant(30);
  screen.layoutIfNeeded();
  EXPECT_EQ(button->frame().top(), 60);
  below->setActive(false);
  screen.layoutIfNeeded();
  EXPECT_EQ(button->frame().top(), 60) << "without a rule it stays";
}

struct Watched : Controller {
  using Controller::Controller;
  std::string steps;
  void viewDidLoad() override { steps += "load "; }
  void onViewWillAppear() override { steps += "will "; }
  void onViewDidAppear() override { steps += "did "; }
  void onViewWillDisappear() override { steps += "leaves "; }
  void onViewDidDisappear() override { steps += "gone "; }
};

TEST(Controller, AppearsWithItsViewAndOnlyOnce) {
  Stage stage;
  auto controller = make<Watched>();
  EXPECT_FALSE(controller->isViewLoaded());
  auto panel = make<View>();
  panel->addSubview(controller->viewRef());
  EXPECT_EQ(controller->steps, "load ") << "not in a window yet";
  controller->viewWillAppear(true);  // some callers tell it by hand, too
  stage.root().addSubview(panel);
  controller->viewDidAppear(true);
  EXPECT_EQ(controller->steps, "load will did ");
  controller->steps.clear();
  panel->removeFromSuperview();
  EXPECT_EQ(controller->steps, "leaves gone ");
  controller->setView(nullptr);
  EXPECT_FALSE(controller->isViewLoaded());
}

TEST(Controller, PresentsAndDismissesAndSaysSoOnce) {
  Stage stage;
  auto root = make<Watched>(), sheet = make<Watched>();
  stage.window().setRootViewController(root);
  sheet->view().setBounds({0, 0, 300, 200});
  int presented = 0, dismissed = 0;
  root->present(sheet, Presentation::FormSheet, true, [&] { ++presented; });
  stage.step(1);
  EXPECT_EQ(presented, 1);
  EXPECT_EQ(sheet->view().frame(), QRectF(362, 284, 300, 200));
  EXPECT_FALSE(stage.root().hitTest({5, 5})->isDescendantOfView(&root->view())) << "what lies behind rests";
  sheet->dismiss(true, [&] { ++dismissed; });
  EXPECT_EQ(root->presented(), nullptr);
  stage.step(1);
  EXPECT_EQ(dismissed, 1);
  EXPECT_EQ(sheet->steps, "load will did leaves gone ");
  EXPECT_EQ(stage.root().subviews().size(), 1);
}

}  // namespace
