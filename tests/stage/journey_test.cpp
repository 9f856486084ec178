// A whole evening, by touches on the window alone.

#include "document/current_paper.h"
#include "services/app.h"
#include "tests/stage/application_stage.h"

namespace {

int differences(const QImage& a, const QImage& b) {
  if (a.size() != b.size()) return -1;
  int count = 0;
  for (int y = 0; y < a.height(); ++y)
    for (int x = 0; x < a.width(); ++x) {
      const QRgb p = a.pixel(x, y), q = b.pixel(x, y);
      count +=
          std::max({std::abs(qRed(p) - qRed(q)), std::abs(qGreen(p) - qGreen(q)), std::abs(qBlue(p) - qBlue(q))}) > 1;
    }
  return count;
}

struct Journey : ApplicationStage {
  // Where things are
  void tool(int slot) { tap(27, 56 + toolFrame(slot).center().y()); }
  void colorButton() { tap(27, 690); }
  void gallery() { tap(891, 33, 1.5); }
  void layers() { tap(941, 33); }
  void paper() { tap(991, 33, 1); }
};

TEST_F(Journey, AWholeEvening) {
  start();
  photo("first start");
  ASSERT_TRUE(QuilloraDocument::currentDocument());
  const QImage blank = canvas();
  const ColorComponents firstColor = screen().color();

  tool(6);
  EXPECT_TRUE(screen().currentPreset().bare.startsWith("watercolor")) << screen().currentPreset().bare.toStdString();
  tool(6);
  photo("watercolour and its box");
  colorButton();
  photo("colours");
  tap(999, 550);
  const ColorComponents color = screen().color();
  EXPECT_NE(color, firstColor);
  colorButton();
  paint({{200, 200}, {500, 260}, {300, 420}, {700, 500}});
  photo("painted");
  const QImage wash = canvas();
  EXPECT_GT(differences(blank, wash), 2000);

  layers();
  photo("layers");
  tap(991, 92);
  EXPECT_EQ(bridge().numberOfLayers(), 3);
  EXPECT_EQ(bridge().currentLayerIndex(), 2);
  tap(852, 162);
  EXPECT_EQ(bridge().layerBlendModeAtIndex(2), 1);
  photo("a new layer, multiplied");
  layers();
  EXPECT_EQ(differences(wash, canvas()), 0) << "an empty layer changes nothing";
  paint({{250, 450}, {600, 200}});
  photo("painted on it");
  const QImage both = canvas();
  EXPECT_GT(differences(wash, both), 500);

  tap(141, 735);
  photo("undone");
  EXPECT_EQ(differences(wash, canvas()), 0);
  tap(191, 735);
  photo("done again");
  EXPECT_EQ(differences(both, canvas()), 0);

  const QString smooth = CurrentPaper::shared().paperName();
  paper();
  photo("papers");
  tap(860, 260);
  tap(985, 32, 1);
  photo("on another paper");
  const QString rough = CurrentPaper::shared().paperName();
  const QImage first = canvas();
  EXPECT_NE(rough, smooth);
  EXPECT_GT(differences(both, first), 1000);

  gallery();
  photo("gallery");
  ASSERT_TRUE(screen().isGalleryOnScreen());
  EXPECT_EQ(drawings(), 1);
  tap(150, 384, 1.5);
  photo("second drawing");
  ASSERT_FALSE(screen().isGalleryOnScreen());
  EXPECT_EQ(CurrentPaper::shared().paperName(), rough) << "new drawings get the paper chosen last";
  EXPECT_EQ(screen().color(), color);
  const QImage secondBlank = canvas();
  tool(2);
  const QString marker = screen().currentPreset().bare;
  paint({{300, 300}, {600, 300}, {450, 500}, {300, 300}});
  photo("painted there");
  const QImage second = canvas();
  EXPECT_GT(differences(secondBlank, second), 500);

  gallery();
  photo("both in the gallery");
  EXPECT_EQ(drawings(), 2);
  tap(508, 249, 1.5);
  photo("the first again");
  ASSERT_FALSE(screen().isGalleryOnScreen());
  EXPECT_EQ(differences(first, canvas()), 0);

  restart();
  photo("the next evening");
  EXPECT_EQ(differences(first, canvas()), 0);
  EXPECT_EQ(screen().currentPreset().bare, marker);
  EXPECT_EQ(screen().color(), color);
  EXPECT_EQ(CurrentPaper::shared().paperName(), rough);
  EXPECT_EQ(bridge().numberOfLayers(), 3);
  EXPECT_EQ(bridge().currentLayerIndex(), 2);
  EXPECT_EQ(bridge().layerBlendModeAtIndex(2), 1);
  gallery();
  photo("the gallery of the next evening");
  tap(174, 512, 1.5);
  EXPECT_EQ(differences(second, canvas()), 0);
}

}  // namespace
