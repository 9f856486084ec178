#include <gtest/gtest.h>
#include <malloc.h>

#include <QDir>

#include "kit/animate.h"
#include "kit/paint/shapes.h"
#include "tests/support/stage.h"

namespace {

struct Drawn : View {
  using View::View;
  int times = 0;

 private:
  void drawRect(QPainter& painter) override {
    ++times;
    painter.fillRect(QRectF(bounds().topLeft(), QSizeF(width() / 2, height())), Qt::blue);
  }
};

struct PaintingTest : testing::Test {
  Stage stage;
  QColor at(double x, double y) { return stage.photo().pixelColor(int(x), int(y)); }
  Ref<View> add(QRectF frame, QColor color, View* to = nullptr) {
    auto view = make<View>(frame);
    view->setBackgroundColor(color);
    (to ? to : &stage.root())->addSubview(view);
    return view;
  }
  // What the window has to paint again, as one rectangle.
  QRect again() {
    QRect all;
    for (auto& rect : stage.window().changes({1024, 768})) all |= rect;
    return all;
  }
};

void expectColor(QColor is, QColor should, const char* what) {
  EXPECT_LE(
      std::abs(is.red() - should.red()) + std::abs(is.green() - should.green()) + std::abs(is.blue() - should.blue()),
      6)
      << what << ": " << is.name().toStdString() << " instead of " << should.name().toStdString();
}

// One scene with everything that can go wrong: the colours of its telling points.
TEST_F(PaintingTest, ATurnedSquareViewIsOpaqueAtAnySize) {
  const auto sheet = add({100, 100, 749, 564}, Qt::blue);
  for (double scale : {1., 0.67, 0.3, 0.12}) {
    sheet->setTransform(QTransform().rotate(-1).scale(scale, scale));
    EXPECT_EQ(at(sheet->center().x(), sheet->center().y()), QColor(Qt::blue)) << scale;
  }
}

TEST_F(PaintingTest, SceneLooksAsDescribed) {
  add({0, 0, 1024, 768}, Qt::white);
  auto turned = add({100, 100, 100, 40}, Qt::red);
  turned->setTransform(QTransform().rotate(90));
  auto group = add({300, 100, 100, 100}, Qt::black);
  group->setAlpha(0.5);
  add({25, 25, 50, 50}, Qt::white, group.get());
  auto clipped = add({500, 100, 100, 100}, Qt::green);
  clipped->setCornerRadius(50);
  clipped->setClipsToBounds(true);
  add({-50, -50, 100, 200}, Qt::blue, clipped.get());
  auto shadowed = add({700, 100, 100, 100}, {0, 0, 0, 0});
  shadowed->setShadow({Qt::black, 2, {0, 20}});
  shadowed->setTransform(QTransform().rotate(90));  // the shadow still falls down
  auto masked = add({100, 300, 100, 100}, Qt::red);
  QImage mask(20, 10, QImage::Format_ARGB32_Premultiplied);
  mask.fill(Qt::transparent);
  QPainter(&mask).fillRect(10, 0, 10, 10, Qt::white);
  masked->setMask(Image(mask), {0, 0, 200, 100});  // larger than the view
  add({50, 0, 100, 50}, Qt::blue, masked.get());
  auto framed = add({300, 300, 100, 100}, Qt::white);
  framed->setBorderWidth(10), framed->setBorderColor(Qt::red);
  add({0, 0, 50, 50}, Qt::blue, framed.get());
  auto scrolled = add({500, 300, 100, 100}, Qt::white);
  scrolled->setBounds({0, 1000, 100, 100});
  add({0, 1050, 100, 50}, Qt::green, scrolled.get());
  auto drawn = make<Drawn>(QRectF(700, 300, 100, 100));
  stage.root().addSubview(drawn);

  const struct {
    const char* what;
    double x, y;
    QColor color;
  } points[] = {
      {"a quarter turn about the centre", 150, 75, Qt::red},
      {"and nothing left where it lay", 105, 120, Qt::white},
      {"group alpha, ground", 310, 110, QColor(128, 128, 128)},
      {"group alpha, what lies on it doesn't shine through", 350, 150, Qt::white},
      {"rounded clip, inside", 530, 150, Qt::blue},
      {"rounded clip, corner", 505, 105, Qt::white},
      {"rounded clip, outside", 490, 150, Qt::white},
      {"shadow below", 750, 210, Qt::black},
      {"no shadow under the shape", 750, 150, Qt::white},
      {"no shadow beside it", 810, 105, Qt::white},
      {"masked away", 150, 320, Qt::white},
      {"mask beyond the view", 230, 320, Qt::blue},
      {"border over subviews", 305, 320, Qt::red},
      {"inside the border", 320, 320, Qt::blue},
      {"scrolled content", 550, 375, Qt::green},
      {"above it", 550, 325, Qt::white},
      {"drawn by hand", 720, 350, Qt::blue},
      {"not drawn", 780, 350, Qt::white},
  };
  const QImage photo = stage.photo();
  for (auto& point : points) expectColor(photo.pixelColor(int(point.x), int(point.y)), point.color, point.what);
  if (HasFailure()) {
    photo.save(QDir::temp().filePath("painted-scene.png"));
    ADD_FAILURE() << "The picture is in " << QDir::temp().filePath("painted-scene.png").toStdString();
  }
}

TEST_F(PaintingTest, DrawsOnlyWhenAskedTo) {
  auto view = make<Drawn>(QRectF(100, 100, 50, 50));
  stage.root().addSubview(view);
  stage.photo();
  view->times = 1;  // the first of a class is tried out before
  view->setCenter({300, 300}), view->setAlpha(0.5), view->setTransform(QTransform().rotate(30));
  stage.photo();
  EXPECT_EQ(view->times, 1);
  view->setNeedsDisplay();
  stage.photo(), stage.photo();
  EXPECT_EQ(view->times, 2);
  view->setBounds({0, 0, 60, 50});
  stage.photo();
  EXPECT_EQ(view->times, 3);
}

TEST_F(PaintingTest, PaintsAgainOnlyWhatChanged) {
  auto panel = add({100, 100, 200, 200}, Qt::white), card = add({50, 50, 20, 20}, Qt::red, panel.get());
  auto hidden = add({500, 500, 20, 20}, Qt::red);
  hidden->setHidden(true);
  again();
  EXPECT_TRUE(again().isEmpty());
  auto covers = [&](QRect rect) {
    const QRect changed = again();
    EXPECT_TRUE(changed.contains(rect)) << changed.x() << " " << changed.y() << " " << changed.width();
    EXPECT_LE(changed.width(), rect.width() + 6);
    EXPECT_LE(changed.height(), rect.height() + 6);
  };
  card->setBackgroundColor(Qt::blue), covers({150, 150, 20, 20});
  card->setCenter({100, 60}), covers({150, 150, 60, 20});  // where it was and where it is
  panel->setBounds({0, 30, 200, 200}), covers({100, 100, 200, 200});
  card->setNeedsDisplay(), covers({190, 120, 20, 20});
  hidden->setCenter({600, 600});
  EXPECT_TRUE(again().isEmpty());
  panel->setClipsToBounds(true), again();
  card->setCenter({-100, 0}), covers({190, 120, 20, 20});
  card->setNeedsDisplay();
  EXPECT_TRUE(again().isEmpty()) << "nobody sees it";
  panel->removeFromSuperview(), covers({100, 100, 200, 200});
}

TEST_F(PaintingTest, WindowIsToldOncePerPictureAndWhileSomethingMoves) {
  int told = 0;
  auto view = add({100, 100, 20, 20}, Qt::red);
  again();
  stage.window().needsDisplay.connect(view.get(), "count", [&] { ++told; });
  view->setAlpha(0.5), view->setHidden(true), view->setHidden(false);
  EXPECT_EQ(told, 1);
  again();
  EXPECT_EQ(told, 1);
  animate({.seconds = 0.1}, [&] { view->setAlpha(1); });
  for (int i = 0; i < 20; ++i) again(), stage.step(1. / 60);
  EXPECT_GE(told, 6);
  EXPECT_LE(told, 9);
}

TEST_F(PaintingTest, CrossDissolveShowsBothHalfway) {
  auto view = add({100, 100, 100, 100}, Qt::black);
  crossDissolve(*view, 1, [&] { view->setBackgroundColor(Qt::white); });
  expectColor(at(150, 150), Qt::black, "start");
  stage.step(0.5);
  expectColor(at(150, 150), QColor(128, 128, 128), "halfway");
  stage.step(0.6);
  expectColor(at(150, 150), Qt::white, "end");
}

TEST_F(PaintingTest, SnapshotHoldsTheSubtreeWithoutItsPlace) {
  auto view = add({100, 100, 60, 40}, Qt::red);
  add({30, 0, 30, 40}, Qt::blue, view.get());
  view->setAlpha(0.2), view->setTransform(QTransform().rotate(45));
  const Image image = view->snapshotImage(2);
  EXPECT_EQ(image.pixels.size(), QSize(120, 80));
  EXPECT_EQ(image.size(), QSizeF(60, 40));
  expectColor(image.pixels.pixelColor(20, 40), Qt::red, "left");
  expectColor(image.pixels.pixelColor(100, 40), Qt::blue, "right");
}

}  // namespace

TEST(Texts, CentredLinesAreOfLikeLengthAndNoWordIsTorn) {
  Stage stage;
  const TextLook look{.font = systemFont(15), .alignment = Qt::AlignCenter, .lines = 0};
  const auto widthOfLine = [&](const QString& text, double width, int line) {
    QImage paper(int(width), 100, QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter painter(&paper);
    drawText(painter, text, look, {0, 0, width, measure(text, look, {width, 100}).height()});
    int left = paper.width(), right = 0;
    for (int y = line * 20; y < line * 20 + 20; ++y)
      for (int x = 0; x < paper.width(); ++x)
        if (paper.pixelColor(x, y).lightness() < 128) left = std::min(left, x), right = std::max(right, x);
    return right - left;
  };
  const QString sentence = "Drawings appear here when the moderators choose them.";
  const double oneWordLess = measure(sentence, look).width() - 12;
  EXPECT_LT(std::abs(widthOfLine(sentence, oneWordLess, 0) - widthOfLine(sentence, oneWordLess, 1)), 60);

  const QString word = "Counterrevolutionaries";
  const double whole = measure(word, look).width();
  EXPECT_GT(widthOfLine(word + " too", whole + 8, 0), whole - 8);
}

TEST(Shapes, LookTheSameInPiecesAsInOne) {
  for (double scale : {1.0, 1.334, 2.0}) {
    const Shape panel{{340, 500.5}, 10, TopRightCorner | BottomRightCorner, scale};
    const Shadow shadow{QColor(0, 0, 0, 36), 12, {0, 6}};
    for (const ShapePicture& picture :
         {panel.filled(Qt::white), panel.rim(Qt::red, 0.5), panel.shadow(shadow, shadowMargin(shadow))}) {
      QImage pieces(picture.whole().size(), QImage::Format_ARGB32_Premultiplied);
      pieces.fill(Qt::transparent);
      QPainter painter(&pieces);
      picture.drawInPieces(painter, {});
      EXPECT_EQ(pieces, picture.whole()) << scale;
    }
  }
}

TEST(Shapes, OfAViewThatGrewLeaveNoPicturesBehind) {
  const auto held = [] {
    const struct mallinfo2 facts = mallinfo2();
    return facts.uordblks + facts.hblkhd;
  };
  const auto sheet = [](double width) { return Shape{{width, 500}, 10}.filled(Qt::red); };
  const Shadow soft{.color = Qt::black, .radius = 12, .offset = {0, 6}};
  const size_t before = held();
  for (double side = 300; side < 600; side += 0.53)
    for (const double scale : {0.94, 2.}) Shape{{side, side * 0.747}, 10, AllCorners, scale}.shadow(soft, 43);
  EXPECT_LT(held(), before + (10 << 20)) << "between two pixels";
  for (int width = 500; width < 600; ++width) sheet(width).whole();
  EXPECT_LT(held(), before + (10 << 20));
  sheet(600).whole();
  EXPECT_EQ(sheet(600).whole().cacheKey(), sheet(600).whole().cacheKey()) << "but of one that stands still it is kept";
}
