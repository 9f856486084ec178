// The drawings of a sheet, their order and their pictures.

#include <gtest/gtest.h>

#include <QDir>

#include "kit/animating.h"
#include "services/plist.h"
#include "tests/ui/grid/grid_stage.h"

namespace {

// Its left half has the colour, its right half is black.
void writePicture(const QString& path, QColor color, const char* format = nullptr) {
  QImage picture(40, 30, QImage::Format_RGB32);
  picture.fill(Qt::black);
  QPainter(&picture).fillRect(0, 0, 20, 30, color);
  QDir().mkpath(QFileInfo(path).path());
  ASSERT_TRUE(picture.save(path, format));
}

GridEntry entryOf(const QString& package) {
  return {package, {.path = package + "/QuickLook/Thumbnail.png", .size = {40, 30}}};
}

QColor cornerOf(const QuilloraGridImageView& element) {  // the upper left one, pure again after JPEG
  if (element.image().isNull()) return {};
  const QColor color = element.image().pixels.pixelColor(2, 2);
  return {color.red() / 128 * 255, color.green() / 128 * 255, color.blue() / 128 * 255};
}

}  // namespace

TEST(GridView, ItIsLaidOutForANewSizeOrWhenForced) {
  GridStage s;
  s.owner->startOffset = {5000, 0};
  s.show(s.named("abcdefgh"));
  EXPECT_EQ(s.grid->bounds().right(), s.grid->contentSize().width()) << "as far as it goes";
  EXPECT_EQ(std::pair(s.owner->initializations, s.owner->updates), std::pair(1, 0));

  s.grid->parameters.rowHeight = 150;
  s.grid->setNeedsLayout();
  s.root().layoutIfNeeded();
  EXPECT_EQ(s.at(0).frame().height(), 230);
  s.owner->laysOut = false;
  s.grid->layoutForcing();
  EXPECT_EQ(s.at(0).frame().height(), 230);
  s.owner->laysOut = true;
  s.grid->layoutForcing();
  EXPECT_EQ(s.at(0).frame().size(), QSizeF(200, 150));
  s.grid->setFrame({0, 0, 1024, 202});
  s.root().layoutIfNeeded();
  EXPECT_EQ(s.at(1).frame(), QRectF(250, 26, 200, 150)) << "one lane";
  EXPECT_EQ(std::pair(s.owner->initializations, s.owner->updates), std::pair(1, 2));

  s.grid->removeShadowOfElementAtIndex(0);
  s.grid->removeShadowOfElementAtIndex(99);
  EXPECT_EQ(s.at(0).shadow().color.alpha(), 0);
  EXPECT_GT(s.at(1).shadow().color.alpha(), 0);

  s.grid->reset();
  s.grid->addMoreContent(s.named("xy"));
  EXPECT_EQ(s.order(), "xy");
  EXPECT_EQ(s.owner->initializations, 2);
  EXPECT_TRUE(s.isTidy());
}

TEST(GridView, NotchesAndKeysLeafThroughALargeSheet) {
  for (const bool sideways : {true, false}) {
    SCOPED_TRACE(sideways);
    GridStage s;
    if (sideways)
      s.show(s.named(QString(40, 'a')));
    else
      s.show<QuilloraVerticalGridView>(s.named(QString(40, 'a')));
    s.grid->leafsByNotch = true;
    const auto turn = [&](int notches, double points) {
      s.window().wheel({{300, 300}, {0, points}, 1, notches});
      return sideways ? s.grid->contentOffset().x() : s.grid->contentOffset().y();
    };
    const auto press = [&](int key) {
      s.grid->leafByKey(key);
      s.step(0.4);
      return sideways ? s.grid->contentOffset().x() : s.grid->contentOffset().y();
    };
    // Of the drawing that lies so many lanes away from the first.
    const double column = sideways ? s.at(2).frame().x() - s.at(0).frame().x()
                                   : s.at(int(s.grid->width() / 300)).frame().y() - s.at(0).frame().y();
    EXPECT_EQ(turn(1, -48), column);
    EXPECT_EQ(turn(2, -96), 3 * column) << "also while the sheet is on its way";
    EXPECT_EQ(turn(0, -20), 3 * column + 20) << "a touchpad";
    EXPECT_EQ(turn(1, 48), 3 * column);
    EXPECT_EQ(press(Qt::Key_Home), 0);
    EXPECT_EQ(press(Qt::Key_PageDown), (sideways ? 3 : 2) * column) << "what was cut off comes first";
    EXPECT_EQ(press(Qt::Key_PageUp), 0);
    press(Qt::Key_End);
    EXPECT_EQ(s.grid->contentOffset(), s.grid->clamped({1e6, 1e6}));
    EXPECT_FALSE(s.grid->leafByKey(Qt::Key_PageDown) || s.grid->leafByKey(Qt::Key_A));
  }
}

TEST(GridView, ReorderingSlidesAndDropsWhatIsNotNamed) {
  GridStage s;
  s.show(s.named("abcd"));
  const QList<QRectF> places = s.frames();
  for (const QList<int>& nonsense : {QList{0, 1, 2, 3, 0}, QList{0, 4}, QList{-1}, QList{1, 1}})
    EXPECT_FALSE(s.grid->reorderAnimated(nonsense));
  EXPECT_EQ(s.order(), "abcd");

  EXPECT_TRUE(s.grid->reorderAnimated({2, 0, 3}));
  EXPECT_EQ(s.order(), "cad");
  s.app().loop.step(0.125);
  s.photo();
  EXPECT_NEAR(Look::shown(s.at(0)).center.x(), (places[0].center().x() + places[2].center().x()) / 2, 1);
  s.step(0.2);
  EXPECT_EQ(s.frames(), places.first(3));
  EXPECT_TRUE(s.isTidy());
}

TEST(GridView, AChangeThatIsRefusedCanWaitForItsTurn) {
  using Step = std::function<void(GridStage&)>;
  auto byPercent = [](GridStage& s) {
    s.grid->addControlledAnimationOnAllElementsToCenter(0.25, {}, {}, {});
    s.grid->setControlledAnimationPercent(0.5);
  };
  const std::tuple<const char*, Step, Step> cases[] = {
      {"by the clock", [](GridStage& s) { s.grid->animateAllElementsWithDuration(0.1, 0.1, {}); }, [](GridStage&) {}},
      {"another change",
       [](GridStage& s) {
         s.grid->reorderAnimated({0, 1, 2});
       },
       [](GridStage&) {}},
      {"reverted", byPercent, [](GridStage& s) { s.grid->revertControlledAnimation(); }},
      {"dropped", byPercent, [](GridStage& s) { s.grid->removeAnimationController(); }},
      {"held", [](GridStage& s) { s.down(s.middleOf(1)), s.step(0.5); }, [](GridStage& s) { s.up(); }}};
  for (const auto& [name, begin, end] : cases) {
    SCOPED_TRACE(name);
    GridStage s;
    s.show(s.named("abc"));
    begin(s);
    EXPECT_FALSE(s.grid->reorderAnimated({2, 1, 0}));
    EXPECT_FALSE(s.grid->updateFilesAnimated(s.named("xca")));
    int calls = 0;
    s.grid->whenStill(s.owner.get(), "change", [&] { ++calls, s.grid->updateFilesAnimated(s.named("xca")); });
    s.step(0.2);
    EXPECT_EQ(s.order(), "abc");
    end(s);
    s.step(1);
    EXPECT_EQ(s.order(), "xca");
    EXPECT_EQ(calls, 1);
    EXPECT_TRUE(s.isTidy());
  }
}

TEST(GridView, ACopyWaitsForItsPackage) {
  for (bool made : {true, false}) {
    GridStage s;
    s.show(s.named("abc"));
    s.twoFingers(Phase::Began, s.middleOf(1));
    s.step(0.6);
    s.twoFingers(Phase::Ended, s.middleOf(3));
    s.step(0.5);
    const View* copy = &s.at(1);
    EXPECT_EQ(std::pair(s.grid->numberOfElements(), s.grid->numberOfFiles()), std::pair(4, 3));
    EXPECT_EQ(s.grid->modifiedIndex, 2);
    EXPECT_TRUE(s.grid->updateFilesAnimated(s.named("ab")));
    EXPECT_EQ(s.order(), "aBb");
    s.step(0.5);
    if (made)
      void(s.grid->updateFilesAnimated(s.named("axb")));
    else
      s.grid->removeNewCopies();
    s.step(0.5);
    EXPECT_EQ(s.order(), made ? "axb" : "ab");
    EXPECT_EQ(s.grid->indexOfElement(copy), made ? 1 : -1);
    EXPECT_TRUE(s.isTidy());
  }
}

TEST(GridView, ItHoldsThePicturesOfThreeScreens) {
  GridStage s;
  const QString package = s.app().files.documents + "/a.qlk";
  writePicture(entryOf(package).drawing.path, Qt::red);
  s.show(QList<GridEntry>(500, entryOf(package)));
  EXPECT_TRUE(s.at(0).image().isNull()) << "not read on this thread";
  for (double offset : {0, 700, 40000, 39000, 82000}) {
    s.grid->setContentOffset({60000, 0});  // in passing: these pictures come too late
    s.grid->setContentOffset({offset, 0});
    s.settle();
    for (int i = 0; i < 500; ++i) {
      const bool near = s.at(i).frame().right() > offset - 1024 && s.at(i).frame().left() < offset + 2048;
      ASSERT_EQ(!s.at(i).image().isNull(), near) << i << " at " << offset;
    }
  }
}

TEST(GridView, PreviewOrLayersStandInForADamagedThumbnail) {
  QImage giant(5000, 5000, QImage::Format_Mono);
  giant.fill(0);
  struct Case {
    const char* name;
    std::function<void(const QString& thumbnail, const QString& preview)> damage;
    QColor shown;
  };
  const Case cases[] = {
      {"sound", [](auto&, auto&) {}, Qt::red},
      {"missing", [](auto& thumbnail, auto&) { QFile::remove(thumbnail); }, Qt::green},
      {"cut off", [](auto& thumbnail, auto&) { QFile::resize(thumbnail, 70); }, Qt::green},
      {"giant", [&](auto& thumbnail, auto&) { giant.save(thumbnail); }, Qt::green},
      {"a preview that is a PNG",
       [](auto& thumbnail, auto& preview) { QFile::resize(thumbnail, 0), writePicture(preview, Qt::blue, "PNG"); },
       Qt::blue},
      {"both gone", [](auto& thumbnail, auto& preview) { QFile::remove(thumbnail), QFile::remove(preview); },
       Qt::yellow},
      {"the layers too",
       [](auto& thumbnail, auto& preview) {
         for (const QString& file : {thumbnail, preview, QFileInfo(preview).path() + "/../Layer~0.png"})
           QFile::resize(file, 20);
       },
       {}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    GridStage s;
    const GridEntry entry = entryOf(s.app().files.documents + "/a.qlk");
    const QString preview = entry.key + "/QuickLook/Preview.jpg";
    writePicture(entry.drawing.path, Qt::red);
    writePicture(preview, Qt::green);
    writePicture(entry.key + "/Layer~0.png", Qt::yellow);
    s.app().files.write(
        entry.key + "/Properties.plist",
        writePlist(QVariantMap{{"Layers", QVariantList{QVariantMap{{"File", "Layer~0.png"}, {"Opacity", 100}}}}}));
    c.damage(entry.drawing.path, preview);
    s.show({entry});
    s.settle();
    EXPECT_EQ(cornerOf(s.at(0)), c.shown);
    EXPECT_FALSE(s.at(0).isDelayed()) << "it isn't tried again with every frame";
    if (!c.shown.isValid()) {
      EXPECT_NE(s.photo().pixelColor(s.middleOf(0).toPoint()), QColor(Qt::white)) << "it isn't an empty drawing";
    }
  }
}

TEST(GridView, PicturesFollowTheirFolder) {
  GridStage s;
  GridEntry entry = entryOf(s.app().files.documents + "/a.qlk");
  writePicture(entry.drawing.path, Qt::red);
  s.show({entry});
  auto update = [&] {
    EXPECT_TRUE(s.grid->updateFilesAnimated({entry}));
    s.wait(0.5);
    return cornerOf(s.at(0));
  };
  entry.drawing.orientation = Orientation::Anticlockwise;
  EXPECT_EQ(update(), QColor(Qt::black)) << "turned while it was being read: the right half is on top";
  EXPECT_EQ(s.at(0).frame().size(), QSizeF(173, 230));
  entry.drawing.orientation = Orientation::Clockwise;
  EXPECT_EQ(update(), QColor(Qt::red));

  writePicture(entry.drawing.path, Qt::green);
  QFile file(entry.drawing.path);
  ASSERT_TRUE(file.open(QFile::Append) &&
              file.setFileTime(QDateTime::currentDateTime().addSecs(5), QFile::FileModificationTime));
  EXPECT_EQ(update(), QColor(Qt::green)) << "drawn on";

  s.at(0).load(Priority::Normal);
  s.grid->changeFileWithImage(s.named("a")[0].image, 0);
  s.grid->changeFileWithImage({}, 1);  // past the end
  EXPECT_EQ(update(), QColor(Qt::blue));
  EXPECT_EQ(s.at(0).image().size(), QSizeF(30, 40));
}

TEST(GridView, ADrawingComesFromTheCanvasAsItWasShownThere) {
  struct Case {
    QSize picture;  // as its cell shows it
    int own, canvas;
    QSizeF seen;  // all of it, on a canvas of 1024 × 768
    double degrees;
  };
  for (const Case& c : {Case{{40, 30}, 0, 0, {1024, 768}, 0}, Case{{30, 40}, 2, 0, {1024, 768}, -90},
                        Case{{40, 30}, 1, 1, {1024, 768}, 0}, Case{{30, 40}, 0, 0, {576, 768}, 0},
                        Case{{1024, 30}, 0, 0, {1024, 30}, 0}, Case{{30, 30}, 0, 0, {768, 768}, 0}}) {
    SCOPED_TRACE(testing::Message() << c.picture.width() << ", orientation " << c.own);
    GridStage s;
    s.show({{"a", {.orientation = Orientation(c.own)}, QImage(c.picture, QImage::Format_RGB32)}});
    s.grid->animateElementAtIndex(0, 0.25, s.root().bounds(), Orientation(c.canvas));
    s.photo();
    const Look look = Look::shown(s.at(0));
    const QRectF frame = look.toSuperview().mapRect(look.bounds);
    EXPECT_EQ(frame.center(), QPointF(512, 384));
    EXPECT_NEAR(frame.width(), c.seen.width(), 3);
    EXPECT_NEAR(frame.height(), c.seen.height(), 3);
    EXPECT_NEAR(std::atan2(look.transform.m12(), look.transform.m11()) * 180 / M_PI, c.degrees, 1e-6);
    s.step(0.3);
    EXPECT_TRUE(s.isTidy());
  }
}
