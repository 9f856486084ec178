// A whole evening, by touches on the window alone. Each step leaves its picture in "journey" in the build folder.

#include <QDir>

#include "document/drawing/current_paper.h"
#include "services/app.h"
#include "tests/app/application_stage.h"

namespace {

int differences(const QImage& a, const QImage& b) {
  if (a.size() != b.size()) return -1;
  int count = 0;
  for (int y = 0; y < a.height(); ++y)
    for (int x = 0; x < a.width(); ++x) count += a.pixel(x, y) != b.pixel(x, y);
  return count;
}

struct Journey : ApplicationStage {
  QDir album{"journey"};
  QImage shown;  // the window at the last step

  void SetUp() override { ASSERT_TRUE(album.removeRecursively() && album.mkpath(".")); }
  void keep(const char* step) {
    shown = stage->photo();
    EXPECT_TRUE(shown.save(album.filePath(QString("%1 %2.png").arg(++photos, 2, 10, QChar('0')).arg(step)), "png", 80));
  }
  void see(const char* step) {  // every step shows
    const QImage before = shown;
    keep(step);
    EXPECT_NE(differences(before, shown), 0) << step;
  }

  // Where things are
  void tool(int slot) { tap(27, 56 + toolFrame(slot).center().y()); }
  void colorButton() { tap("colors"); }
  void gallery() { tap("gallery", 1.5); }
  void layers() { tap("layers"); }
  void paper() { chooseInMoreMenu("Paper"); }
};

TEST_F(Journey, AWholeEvening) {
  start();
  see("first start");
  ASSERT_TRUE(QuilloraDocument::currentDocument());
  const QImage blank = canvas();
  const ColorComponents firstColor = screen().color();

  tool(6);
  EXPECT_TRUE(screen().currentPreset().bare.startsWith("watercolor")) << screen().currentPreset().bare.toStdString();
  see("watercolour");
  tool(6);
  see("its box");
  colorButton();
  see("colours");
  tap(999, 550);
  const ColorComponents color = screen().color();
  EXPECT_NE(color, firstColor);
  see("a colour");
  colorButton();
  paint({{200, 200}, {500, 260}, {300, 420}, {700, 500}});
  see("painted");
  const QImage wash = canvas();
  EXPECT_GT(differences(blank, wash), 2000);

  layers();
  see("layers");
  tap("layers.add");
  EXPECT_EQ(bridge().numberOfLayers(), 3);
  EXPECT_EQ(bridge().currentLayerIndex(), 2);
  see("a new layer");
  tap(852, 162);
  EXPECT_EQ(bridge().layerBlendModeAtIndex(2), BlendMode::Multiply);
  see("set to multiply");
  layers();
  EXPECT_EQ(differences(wash, canvas()), 0) << "an empty layer changes nothing";
  paint({{250, 450}, {600, 200}});
  see("painted on it");
  const QImage both = canvas();
  EXPECT_GT(differences(wash, both), 500);

  tap("undo");
  see("undone");
  EXPECT_EQ(differences(wash, canvas()), 0);
  tap("redo");
  see("done again");
  EXPECT_EQ(differences(both, canvas()), 0);

  const QString smooth = CurrentPaper::shared().paperName();
  paper();
  see("papers");
  tap(860, 260);
  tap("OK", 1);
  see("on another paper");
  const QString rough = CurrentPaper::shared().paperName();
  const QImage first = canvas();
  EXPECT_NE(rough, smooth);
  EXPECT_GT(differences(both, first), 1000);

  gallery();
  see("gallery");
  ASSERT_TRUE(screen().isGalleryOnScreen());
  EXPECT_EQ(drawings(), 1);
  tap(150, 384, 1.5);
  see("second drawing");
  ASSERT_FALSE(screen().isGalleryOnScreen());
  EXPECT_EQ(CurrentPaper::shared().paperName(), rough) << "new drawings get the paper chosen last";
  EXPECT_EQ(screen().color(), color);
  const QImage secondBlank = canvas();
  tool(2);
  const QString marker = screen().currentPreset().bare;
  paint({{300, 300}, {600, 300}, {450, 500}, {300, 300}});
  see("painted there");
  const QImage second = canvas();
  EXPECT_GT(differences(secondBlank, second), 500);

  gallery();
  see("both in the gallery");
  EXPECT_EQ(drawings(), 2);
  tap(508, 249, 1.5);
  see("the first again");
  ASSERT_FALSE(screen().isGalleryOnScreen());
  EXPECT_EQ(differences(first, canvas()), 0);

  const QImage lastEvening = shown;
  restart();
  keep("the next evening");
  EXPECT_EQ(differences(lastEvening, shown), 0) << "the whole window, with its tool and its colour";
  EXPECT_EQ(differences(first, canvas()), 0);
  EXPECT_EQ(screen().currentPreset().bare, marker);
  EXPECT_EQ(screen().color(), color);
  EXPECT_EQ(CurrentPaper::shared().paperName(), rough);
  EXPECT_EQ(bridge().numberOfLayers(), 3);
  EXPECT_EQ(bridge().currentLayerIndex(), 2);
  EXPECT_EQ(bridge().layerBlendModeAtIndex(2), BlendMode::Multiply);
  gallery();
  see("the gallery of the next evening");
  tap(174, 512, 1.5);
  see("the second again");
  EXPECT_EQ(differences(second, canvas()), 0);
}

}  // namespace
