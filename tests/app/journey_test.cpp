// A whole evening, by touches on the window alone. Each step leaves its picture in "journey" or "phone-journey" in
// the build folder.

#include <QCoreApplication>
#include <QDir>

#include "document/drawing/current_paper.h"
#include "screens/gallery/phone/drop_bar.h"
#include "screens/gallery/phone/folder_view.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "tests/app/application_stage.h"
#include "tests/support/recorded_desktop.h"
#include "ui/grid/grid_view.h"

namespace {

int differences(const QImage& a, const QImage& b) {
  if (a.size() != b.size()) return -1;
  int count = 0;
  for (int y = 0; y < a.height(); ++y)
    for (int x = 0; x < a.width(); ++x) count += a.pixel(x, y) != b.pixel(x, y);
  return count;
}

QString beside(const char* folder) { return QCoreApplication::applicationDirPath() + "/../" + folder; }

struct Journey : ApplicationStage {
  QDir album{beside("journey")};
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

struct PhoneJourney : Journey {
  PhoneJourney() {
    album.setPath(beside("phone-journey"));
    idiom = Idiom::Phone;
  }

  QPointF middle() { return stage->root().bounds().center(); }
  View& tile(int index) { return *viewWithKindOfClass<QuilloraGridView>(stage->root())->elementAtIndex(index); }
  void tapTile(int index) {
    stage->tap(tile(index));
    wait(1.5);
  }
  void dropTile(int index, const QString& target) {
    stage->down(tile(index).convertPointToView(tile(index).bounds().center(), nullptr));
    wait(1);
    stage->move(middle());
    wait(0.5);
    for (Button* button : viewsWithKindOfClass<Button>(*viewWithKindOfClass<DropBar>(stage->root())))
      if (button->name() == target) stage->move(button->convertPointToView(button->bounds().center(), nullptr));
    wait(0.3);
    stage->up();
    wait(1);
  }
  void scrollToFolder(int folder) {
    for (auto* row : viewsWithKindOfClass<QuilloraIPhoneFolderView>(stage->root()))
      if (auto* list = dynamic_cast<ScrollView*>(row->superview()); list && row->folder() == folder)
        list->setContentOffset(row->center() - middle());
  }
  void chooseFolder(int folder) {
    scrollToFolder(folder);
    tap(middle().x(), middle().y(), 1.5);
  }
  void openFolders() { tap(middle().x(), 40, 1); }
};

TEST_F(PhoneJourney, AWholeEvening) {
  start();
  see("first start");
  const QImage blank = canvas();
  const ColorComponents firstColor = screen().color();

  tap("tools");
  tap("tool.marker");
  see("tray and box");
  tap("size.high");
  colorButton();
  see("colours");
  tap(295, 340);
  const ColorComponents color = screen().color();
  EXPECT_NE(color, firstColor);
  paint({{60, 120}, {250, 160}, {80, 220}});
  see("painted");
  const QImage painted = canvas();
  EXPECT_GT(differences(blank, painted), 1000);

  layers();
  tap("layers.add");
  see("a new layer");
  paper();
  see("papers");
  tap("Cardboard", 1);
  const QString paperName = CurrentPaper::shared().paperName();
  see("on cardboard");

  for (const char* name : {"tools", "tool.ruler", "ruler.line"}) tap(name);
  see("a guide");
  const QImage beforeLine = canvas();
  paint({{40, 270}, {160, 260}, {280, 275}});
  tap("guide.close");
  see("a straight line");
  const QImage ruled = canvas();
  EXPECT_GT(differences(beforeLine, ruled), 500);

  for (const char* name : {"tools", "tool.decal", "tab.stickers", "sticker.heart"}) tap(name);
  paint({middle(), {200, 400}});
  see("a sticker floats");
  tap("OK");
  const QImage picture = canvas();
  EXPECT_GT(differences(ruled, picture), 3000);

  gallery();
  see("gallery");
  EXPECT_EQ(drawings(), 1);
  const QString firstFolder = store()->folderPath(store()->currentFolderIndex());
  openFolders();
  see("folders");
  scrollToFolder(0);
  tap("New folder", 1);
  see("a new folder");
  ASSERT_EQ(store()->numberOfUserFolders(), 2);
  const int old = store()->folderPath(0) == firstFolder ? 0 : 1, added = 1 - old;
  const QString newFolder = store()->folderPath(added);
  chooseFolder(old);
  dropTile(1, "gallery.move");
  tap("OK", 1);
  chooseFolder(added);
  see("moved there");
  EXPECT_EQ(store()->numberOfDrawingsInFolder(old), 0);
  EXPECT_EQ(store()->numberOfDrawingsInFolder(added), 1);

  ASSERT_TRUE(painted.save(home.filePath("study.png")));
  stage->desktop().pick(home.filePath("study.png"));
  tap("gallery.import", 1.5);
  see("imported");
  EXPECT_EQ(drawings(), 2);
  dropTile(1, "gallery.delete");
  see("the question");
  tap("Delete", 1);
  see("deleted");
  EXPECT_EQ(drawings(), 1);

  tap("drawing.share", 1);
  see("sharing");
  stage->desktop().pick(home.filePath("exported.png"));
  tap("Save to file", 1.5);
  EXPECT_EQ(QImage(home.filePath("exported.png")).size(), picture.size());

  tap("gallery.info", 1);
  see("information");
  tap("Preferences", 1);
  tap("Tap to undo#2");  // its switch
  see("preferences");
  EXPECT_FALSE(QuilloraInfoSettings::shared().undoTap);
  tap("info.back", 1);
  tap("info.close", 1);

  openFolders();
  chooseFolder(*store()->indexOfKind(FolderKind::Community));
  see("community");
  tap("Close the community", 1);
  chooseFolder(added);
  tapTile(1);
  see("the picture again");
  ASSERT_FALSE(screen().isGalleryOnScreen());

  restart();
  keep("the next evening");
  EXPECT_EQ(differences(picture, canvas()), 0);
  EXPECT_EQ(screen().color(), color);
  EXPECT_EQ(CurrentPaper::shared().paperName(), paperName);
  EXPECT_EQ(bridge().numberOfLayers(), 3);
  EXPECT_EQ(store()->folderPath(store()->currentFolderIndex()), newFolder);
  EXPECT_EQ(drawings(), 1);
  EXPECT_FALSE(QuilloraInfoSettings::shared().undoTap);
}

}  // namespace
