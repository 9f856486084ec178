// The phone's gallery in the running application, on a small screen and on a tall one with safe areas.

#include "screens/gallery/phone/phone_gallery.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <random>

#include "app/shortcuts.h"
#include "document/cloud/cloud_drive.h"
#include "document/drawing/quillora_document.h"
#include "document/formats/export.h"
#include "kit/controls/widgets.h"
#include "kit/overlay.h"
#include "tests/support/recorded_desktop.h"
#include "tests/support/sample_drawings.h"
#include "tests/support/screens/application.h"
#include "ui/grid/grid_view.h"

namespace {

template <class T>
QList<T*> allIn(View& view) {
  QList<T*> found;
  if (auto* one = dynamic_cast<T*>(&view); one && !view.hidden()) found << one;
  for (auto& each : view.subviews()) found << allIn<T>(*each);
  return found;
}

QRectF inWindow(const View& view) { return view.convertRectToView(view.bounds(), nullptr); }

class PhoneGallery : public testing::TestWithParam<bool> {
 protected:
  PhoneGallery() {
    addSampleFolder("Travels", "color__4", 1, {90, 160});
    addSampleFolder("Garden", "pattern__2", 3, {90, 160});
    screen = &startApplication(stage).viewController();
    stage.drag({middle(), middle() + QPointF(50, 50)}, 0.2);  // so that its page stays
    store().selectFolderAtIndex(folder("Garden"));
    openGallery();
  }
  void openGallery() {
    screen->openGallery();
    stage.wait(1);
  }
  void tap(const QString& name) {
    stage.tap(name);
    stage.wait(1);
  }
  QuilloraFileManager& store() { return *screen->fileManager(); }
  int folder(const QString& title) {
    for (int i = 0; i < store().numberOfUserFolders(); ++i)
      if (store().folderTitleAtIndex(i) == title) return i;
    return -2;
  }
  QuilloraGridView* grid() { return allIn<QuilloraGridView>(stage.root()).value(0); }
  QString packageAt(int element) { return grid()->fileAtIndex(element).key; }
  QPointF middle() { return stage.root().bounds().center(); }

  void openList() {
    stage.tap(QPointF(middle().x(), stage.app().device.safeArea.top() + 40));
    stage.wait(1);
  }
  QuilloraIPhoneFolderView* scrollTo(int folder) {
    for (auto* row : allIn<QuilloraIPhoneFolderView>(stage.root()))
      if (row->folder() == folder) {
        dynamic_cast<ScrollView&>(*row->superview()).setContentOffset(row->center() - middle());
        return row;
      }
    return nullptr;
  }
  void choose(int folder) {
    ASSERT_TRUE(scrollTo(folder));
    stage.tap(middle());
    stage.wait(1);
  }
  void swipeAway(int folder) {
    ASSERT_TRUE(scrollTo(folder));
    stage.drag({middle(), middle() - QPointF(100, 0)}, 0.1);
    stage.wait(1);
  }
  void drop(int element, const QString& target) {
    stage.down(inWindow(*grid()->elementAtIndex(element)).center());
    stage.step(1);
    stage.move(middle());
    stage.step(0.5);
    const auto buttons = allIn<Button>(*allIn<DropBar>(stage.root()).first());
    const QRectF place = inWindow(**std::ranges::find(buttons, target, &View::name));
    EXPECT_TRUE((stage.root().bounds() - stage.app().device.safeArea).contains(place));
    stage.move(place.center());
    stage.step(0.3);
    stage.up();
    stage.wait(1);
  }
  void name(const QString& text, Qt::Key end = Qt::Key_Return) {  // the first folder
    stage.tap(*allIn<TextField>(*scrollTo(0)).first());
    stage.wait(1);
    QKeyEvent letters(QEvent::KeyPress, Qt::Key_A, {}, text), enter(QEvent::KeyPress, end, {});
    stage.window().textInput()->textEvent(letters);
    stage.window().textInput()->textEvent(enter);
    stage.wait(1);
  }

  Stage stage{{.idiom = Idiom::Phone, .tall = GetParam()}};
  DrawingPimmViewController* screen;
};

INSTANTIATE_TEST_SUITE_P(, PhoneGallery, testing::Bool(), [](auto& info) { return info.param ? "Tall" : "Small"; });

}  // namespace

TEST_P(PhoneGallery, ADrawingOpensAndTheTileStartsANewOne) {
  const QString package = packageAt(2);
  stage.tap(*grid()->elementAtIndex(2));
  stage.wait(1);
  EXPECT_FALSE(screen->isGalleryOnScreen());
  EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL(), package);

  openGallery();
  const QRectF safe = stage.root().bounds() - stage.app().device.safeArea;
  for (const char* name : {"gallery.import", "gallery.sort", "gallery.help", "gallery.info", "gallery.paper",
                           "drawing.share", "folder.color"}) {
    ASSERT_TRUE(stage.find(name)) << name;
    const QRectF place = inWindow(*stage.find(name));
    EXPECT_TRUE(safe.contains(place) && place.width() >= 40 && place.height() >= 40) << name;
  }
  stage.tap(*grid()->elementAtIndex(0));
  stage.wait(1);
  EXPECT_FALSE(screen->isGalleryOnScreen());
  EXPECT_FALSE(QuilloraDocument::currentDocument()->isStored());
}

TEST_P(PhoneGallery, AnswersAfterANewDrawingHasBegunWhileAnotherOneOpened) {
  stage.tap(*grid()->elementAtIndex(2));
  stage.wait(0.1);
  performShortcut(Shortcut::New, *screen);
  stage.wait(1);
  ASSERT_FALSE(screen->isGalleryOnScreen());
  openGallery();
  EXPECT_TRUE(stage.find("gallery.sort"));
}

TEST_P(PhoneGallery, ADroppedDrawingIsDeletedForGoodAfterTheQuestion) {
  const QString package = packageAt(2);
  const int count = grid()->numberOfElements();
  drop(2, "gallery.delete");
  EXPECT_TRUE(stage.find("This can't be undone."));
  tap("Cancel");
  EXPECT_TRUE(QFileInfo::exists(package));
  EXPECT_EQ(grid()->elementAtIndex(2)->alpha(), 1);

  drop(2, "gallery.delete");
  tap("Delete");
  EXPECT_FALSE(QFileInfo::exists(package));
  EXPECT_EQ(grid()->numberOfElements(), count - 1);
  EXPECT_TRUE(stage.find("drawing.share"));
}

TEST_P(PhoneGallery, ADroppedDrawingMovesToTheFolderThatIsChosen) {
  const QString package = packageAt(2);
  drop(2, "gallery.move");
  tap("OK");
  EXPECT_EQ(allIn<QuilloraIPhoneFolderView>(stage.root()).size(), store().numberOfUserFolders());
  EXPECT_FALSE(stage.find("folder.color"));
  choose(folder("Garden"));  // its own: it stays, and comes back over the lower edge
  EXPECT_EQ(packageAt(2), package);
  const auto isInSight = [&](int element) {
    return stage.root().bounds().contains(inWindow(*grid()->elementAtIndex(element)).center());
  };
  EXPECT_TRUE(isInSight(2));

  const int there = store().numberOfDrawingsInFolder(folder("Travels"));
  drop(2, "gallery.move");
  tap("OK");
  choose(folder("Travels"));
  EXPECT_FALSE(QFileInfo::exists(package));
  EXPECT_EQ(store().currentFolderIndex(), folder("Travels"));
  EXPECT_EQ(grid()->numberOfElements(), 1 + there + 1);
  EXPECT_TRUE(isInSight(1) && isInSight(2));
}

TEST_P(PhoneGallery, AFolderIsAddedNamedAndOpened) {
  openList();
  EXPECT_FALSE(grid());
  scrollTo(0);
  tap("New folder");
  ASSERT_EQ(folder("Quillora"), 0);
  name("../Birds");
  EXPECT_EQ(folder("Quillora"), 0);
  cancelTopOverlay();
  stage.wait(1);
  name("Bi", Qt::Key_Escape);
  EXPECT_EQ(folder("Quillora"), 0);
  name("Birds");
  ASSERT_GE(folder("Birds"), 0);

  auto* row = scrollTo(folder("Birds"));
  const auto shown = [&] { return row->snapshotImage(1).pixels.pixelColor(160, 240).rgb(); };
  const QRgb before = shown();
  const auto mix = [&] {
    stage.tap(*allIn<Button>(*row).last());
    stage.wait(1);
    stage.tap(QPointF(middle().x(), stage.root().height() - 150));
  };
  mix();
  EXPECT_NE(shown(), before);
  cancelTopOverlay();
  stage.wait(1);
  EXPECT_EQ(shown(), before);
  mix();
  confirmTopOverlay();
  stage.wait(1);
  EXPECT_NE(shown(), before);
  EXPECT_EQ(store().folderBackgroundColorAtIndex(folder("Birds")).color().rgb(), shown());

  choose(folder("Birds"));
  EXPECT_EQ(store().currentFolderIndex(), folder("Birds"));
  EXPECT_EQ(grid()->numberOfElements(), 1);
}

TEST_P(PhoneGallery, TheColorThatWasMixedStaysHoweverOneLeaves) {
  const auto startNew = [&] { performShortcut(Shortcut::New, *screen); };
  const struct {
    const char* way;
    bool inList, isMixed;
    std::function<void()> leave;
  } cases[] = {{"new drawing", false, true, startNew},
               {"new drawing, from the list", true, true, startNew},
               {"nothing mixed", false, false, startNew},
               {"the end", false, true, [] { DrawingPimmAppDelegate::sharedDelegate()->quit([] {}); }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.way);
    store().setCurrentFolderBackgroundPatternIndex(2);
    if (!screen->isGalleryOnScreen()) openGallery();
    if (c.inList) openList();
    stage.tap(c.inList ? *allIn<Button>(*scrollTo(folder("Garden"))).last() : *stage.find("folder.color"));
    stage.wait(1);
    if (c.isMixed) stage.tap(QPointF(middle().x(), stage.root().height() - 150));
    c.leave();
    stage.wait(2);
    EXPECT_EQ(CoverFile(store().currentFolderPath()).backgroundColor().isValid(), c.isMixed);
  }
}

TEST_P(PhoneGallery, FoldersAreSwipedAwayButNeverTheLast) {
  openList();
  swipeAway(folder("Garden"));
  tap("Cancel");
  EXPECT_EQ(inWindow(*scrollTo(folder("Garden"))).center(), middle());
  swipeAway(folder("Garden"));
  tap("Delete");
  EXPECT_LT(folder("Garden"), 0);
  swipeAway(folder("Travels"));
  EXPECT_TRUE(stage.find("You can't delete the first folder!"));
  tap("OK");
  choose(folder("Travels"));
  ASSERT_TRUE(grid());
  EXPECT_EQ(QFileInfo(packageAt(1)).path(), store().folderPath(folder("Travels")));
}

TEST_P(PhoneGallery, TheCommunityFillsTheScreenAndLeadsBackToTheList) {
  openList();
  choose(*store().indexOfKind(FolderKind::Community));
  EXPECT_LE(inWindow(*allIn<QuilloraIPhoneFolderView>(stage.root()).first()).bottom(), 0);
  tap("Close the community");
  choose(folder("Travels"));
  EXPECT_TRUE(stage.find("gallery.import"));
}

TEST_P(PhoneGallery, AnImportedFileShowsAlsoFromBehindTheList) {
  const QString picture = stage.app().files.scratch() + "/leaf.png";
  QImage leaf(30, 40, QImage::Format_RGB32);
  leaf.fill(Qt::green);
  ASSERT_TRUE(leaf.save(picture));
  const int count = grid()->numberOfElements();
  stage.desktop().pick(picture);
  tap("gallery.import");
  EXPECT_EQ(grid()->numberOfElements(), count + 1);

  openList();
  screen->loadImages({picture}, [](auto...) {});
  stage.wait(2);
  if (!screen->isGalleryOnScreen()) openGallery();
  ASSERT_TRUE(grid());
  EXPECT_EQ(grid()->numberOfElements(), count + 2);
}

TEST_P(PhoneGallery, ATapOnALabelEditsItsTitleButAFingerThatScrollsDoesNot) {
  openList();
  const QPointF title = stage.place("folder.title");
  stage.drag({title, title + QPointF(0, 60), title});  // and back
  stage.wait(1);
  EXPECT_TRUE(std::ranges::none_of(allIn<TextField>(stage.root()), &TextField::isEditing));
  stage.tap(stage.place("folder.title") + QPointF(0, 22));  // on the owner's line
  stage.wait(1);
  EXPECT_TRUE(std::ranges::any_of(allIn<TextField>(stage.root()), &TextField::isEditing));
}

TEST_P(PhoneGallery, TheCloudIsSwitchedOnFromTheListAndThenOffersSharing) {
  openList();
  scrollTo(store().numberOfFolders() - 1);
  stage.desktop().pick(stage.app().files.scratch());
  for (const char* step : {"gallery.cloud", "Use the cloud", "Show them", "gallery.cloud"}) tap(step);
  ASSERT_TRUE(store().isFolderUbiquitous(folder("Garden")));
  stage.tap(*allIn<Switch>(stage.root()).last());
  stage.wait(1);
  EXPECT_TRUE(stage.app().defaults.boolForKey(kHiddenInCloudKey));
  cancelTopOverlay();
  stage.wait(1);

  scrollTo(folder("Travels"));
  EXPECT_TRUE(stage.find("folder.cloud"));
  EXPECT_FALSE(stage.find("gallery.cloud")) << "it has scrolled away";
  choose(folder("Travels"));
  EXPECT_TRUE(cloudDrive().contains(packageAt(1)));

  allIn<QuilloraFileManagerMenuView>(stage.root()).first()->iCloudButton->setHidden(false);
  tap("folder.cloud");
  EXPECT_FALSE(allIn<Switch>(stage.root()).isEmpty()) << "the menu's own button offers the same";
}

TEST_P(PhoneGallery, HastyFingersNeverLeaveItStuck) {
  std::mt19937 random(GetParam());
  const auto upTo = [&](double most) { return int(random() % unsigned(most + 1)); };
  const QList<QPointF> places{
      {middle().x(), 70}, middle(), {80, 300}, {240, 300}, {middle().x(), stage.root().height() - 50}};
  const auto somewhere = [&] { return places[upTo(double(places.size()) - 1)]; };
  for (int round = 0; round < 120; ++round) {
    const QPointF from = somewhere(), to = somewhere();
    if (!screen->isGalleryOnScreen())
      screen->openGallery();
    else if (upTo(2))
      stage.tap(from);
    else
      stage.drag({from, from, to}, 0.1 + upTo(12) / 10.);
    if (!upTo(5)) cancelTopOverlay();
    if (!upTo(9)) stage.app().memoryLow();
    if (!upTo(3)) stage.settle();
    stage.step(upTo(3) / 10.);
  }
  for (int covers = 0; covers < 3; ++covers) {
    cancelTopOverlay();
    stage.wait(1);
  }
  if (!screen->isGalleryOnScreen()) openGallery();
  screen->fileManagerViewController().closeCurrentFolder();
  stage.wait(1);
  choose(folder("Garden"));
  ASSERT_TRUE(grid());
  stage.tap(*grid()->elementAtIndex(0));
  stage.wait(1);
  EXPECT_FALSE(screen->isGalleryOnScreen());
  stage.app().memoryLow();
  EXPECT_FALSE(screen->fileManagerViewController().isViewLoaded());
  openGallery();
  EXPECT_TRUE(grid());
}

TEST(PhoneAndTablet, APackageOfOneOpensOnTheOther) {
  for (const Idiom from : {Idiom::Tablet, Idiom::Phone}) {
    const QTemporaryDir between;
    const QString package = between.filePath("Travelling.qlk");
    QImage drawn;
    {
      Stage stage({.idiom = from});
      addSampleFolder("Garden", "pattern__2", 1);
      QuilloraFileManager& store = *startApplication(stage).viewController().fileManager();
      drawn = store.attachmentAtIndex(0);
      ASSERT_FALSE(exportPackage(LayeredDrawing::ofPackage(store.URLAtIndex(0)), package));
    }
    Stage stage({.idiom = from == Idiom::Phone ? Idiom::Tablet : Idiom::Phone});
    DrawingPimmAppDelegate& application = startApplication(stage);
    application.applicationOpenFiles({package});
    stage.wait(2);
    QuilloraFileManager& store = *application.viewController().fileManager();
    ASSERT_GE(store.lastImportedIndex(), 0);
    EXPECT_EQ(store.attachmentAtIndex(store.lastImportedIndex()), drawn);
    EXPECT_EQ(QuilloraDocument::currentDocument()->fileURL(), store.lastImportedPath());
  }
}
