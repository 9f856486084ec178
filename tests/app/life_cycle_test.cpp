// The launch, the hours after it, and what the desktop does to the window: keys, minimising, restoring, closing.

#include <QCloseEvent>
#include <QCoreApplication>
#include <QDir>

#include "app/main_window.h"
#include "services/desktop/desktop.h"
#include "services/plist.h"
#include "services/replaceable.h"
#include "tests/app/application_stage.h"
#include "tests/support/sample_drawings.h"

namespace {

const QList<QPointF> line{{200, 300}, {700, 400}}, otherLine{{200, 500}, {700, 600}};

struct LifeCycle : ApplicationStage {
  std::unique_ptr<MainWindow> window;

  void open() {
    start();
    window = std::make_unique<MainWindow>(stage->window());
  }
  void vanish() {  // without a farewell
    window.reset();
    end();
  }
  void TearDown() override { vanish(); }

  void become(Qt::WindowState state) {
    window->setWindowStates(state);
    wait(1);
  }
  bool closes() {  // at once, when its button is clicked
    QCloseEvent click;
    QCoreApplication::sendEvent(window.get(), &click);
    return click.isAccepted();
  }
  QString documents() const { return home.filePath("documents"); }
  void takeTheDiskAway() {
    ASSERT_TRUE(QFile::rename(documents(), documents() + " away") && QFile(documents()).open(QIODevice::WriteOnly));
  }
  void bringTheDiskBack() {
    ASSERT_TRUE(QFile::remove(documents()) && QFile::rename(documents() + " away", documents()));
  }
};

TEST_F(LifeCycle, TheScreenStartsWhenTheFoldersAreCheckedAndTheApplicationIsActive) {
  int launches = 0;
  for (const bool activeFirst : {true, false}) {
    stage = std::make_unique<Stage>(StageSetup{.home = home.path()});
    delegate = make<DrawingPimmAppDelegate>();
    EXPECT_FALSE(DrawingPimmAppDelegate::sharedDelegate());
    delegate->applicationDidFinishLaunching(stage->window());
    EXPECT_EQ(DrawingPimmAppDelegate::sharedDelegate(), delegate);
    EXPECT_EQ(app().defaults.integerForKey("sessionCount"), ++launches);
    if (activeFirst)
      app().didBecomeActive();
    else
      wait(1);
    EXPECT_FALSE(store());
    if (!activeFirst) {  // there is no drawing yet to put away or to give a paper
      stage->tap(kLayout.gallery.center());
      chooseInMoreMenu("Paper", 0);
      app().didBecomeActive();
    }
    wait(1);
    const auto first = store();
    ASSERT_TRUE(first);
    const QImage blank = canvas();
    paint(activeFirst ? line : otherLine);
    EXPECT_NE(canvas(), blank);
    app().didBecomeActive();
    EXPECT_EQ(store(), first);
    ASSERT_TRUE(quit());
    end();
  }
}

TEST_F(LifeCycle, AnUpdateOfOldFilesShowsItsProgressAndWhatFailed) {
  for (const bool damaged : {false, true}) {
    start();
    paint(line);
    ASSERT_TRUE(quit());
    const QFileInfo package(QuilloraDocument::currentDocument()->fileURL());
    const QString name = damaged ? "Quillora 9.qlk" : package.fileName();
    ASSERT_TRUE(package.dir().mkpath(name));
    const QVariantList turned{QVariantMap{{"Path", name}, {"Orientation", 1}}};
    ASSERT_TRUE(app().files.write(package.dir().filePath("folder.plist"), writePlist(turned)));
    end();

    start(0.5);
    photo("old files");
    EXPECT_EQ(question(), damaged ? "Some of your files were not updated|OK" : "Updating your files");
    wait(1);
    EXPECT_EQ(question().isEmpty(), !damaged);
    end();
  }
}

TEST_F(LifeCycle, StartsWithABrokenPaletteFile) {
  start();
  end();
  QFile palettes(documents() + "/colors.plist");
  ASSERT_TRUE(palettes.open(QIODevice::WriteOnly) && palettes.write("<plist><arr") && palettes.flush());
  start();
  const ColorComponents first = screen().color();
  tap("colors");
  tap(999, 550);
  EXPECT_NE(screen().color(), first);
}

TEST_F(LifeCycle, SomebodyWhoOnlyPaintsLosesThreeMinutesAtMost) {
  open();
  QImage drawn;
  for (const auto& stroke : {line, otherLine}) {
    paint(stroke);
    drawn = canvas();
    loop().step(170);
    stage->settle();
    EXPECT_TRUE(QuilloraDocument::currentDocument()->hasChanges());
    loop().step(10);
    stage->settle();
  }
  vanish();
  open();
  EXPECT_EQ(canvas(), drawn);
}

TEST_F(LifeCycle, KeysUndoAndRedo) {
  open();
  const QImage blank = canvas();
  paint(line);
  const QImage drawn = canvas();
  for (const auto& [modifiers, expected] : {std::pair{Qt::KeyboardModifiers(Qt::ControlModifier), blank},
                                            {Qt::ControlModifier | Qt::ShiftModifier, drawn}}) {
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Z, modifiers);
    QCoreApplication::sendEvent(window.get(), &key);
    EXPECT_EQ(canvas(), expected);
  }
}

TEST_F(LifeCycle, MinimisingSavesAndRestoringGoesOn) {
  open();
  screen().loadPreset("watercolor.01", true);
  paint(line);
  become(Qt::WindowMinimized);
  become(Qt::WindowMaximized);
  const QImage first = canvas();
  paint(otherLine);
  become(Qt::WindowMinimized);
  const QImage both = canvas();
  EXPECT_NE(both, first);
  vanish();
  open();
  EXPECT_EQ(canvas(), both);
}

TEST_F(LifeCycle, ASaveThatFailedOutOfSightIsToldAfterwards) {
  open();
  paint(line);
  takeTheDiskAway();
  become(Qt::WindowMinimized);
  become(Qt::WindowNoState);
  EXPECT_TRUE(question().contains("wasn't saved")) << question().toStdString();
}

TEST_F(LifeCycle, AMinimisedWindowTriesAgainWhenItIsClosed) {
  open();
  paint(line);
  const QImage drawn = canvas();
  takeTheDiskAway();
  become(Qt::WindowMinimized);
  bringTheDiskBack();
  EXPECT_FALSE(closes()) << "not before the drawing is on the disk";
  wait(1);
  EXPECT_TRUE(closes());
  vanish();
  open();
  EXPECT_EQ(canvas(), drawn);
}

TEST_F(LifeCycle, AMinimisedWindowComesForwardToAsk) {
  open();
  paint(line);
  takeTheDiskAway();
  become(Qt::WindowMinimized);
  EXPECT_FALSE(closes());
  wait(1);
  EXPECT_EQ(window->windowState(), Qt::WindowNoState);
  EXPECT_TRUE(question().contains("isn't saved")) << question().toStdString();
  EXPECT_FALSE(closes());
}

TEST_F(LifeCycle, FoldersCatchUpWithWhatHappenedOutOfSight) {
  open();
  paint(line);
  become(Qt::WindowMinimized);
  ASSERT_EQ(drawings(), 1);
  const QString folder = store()->currentFolderPath();
  ASSERT_TRUE(app().files.copy(QuilloraDocument::currentDocument()->fileURL(), folder + "/Quillora 7.qlk"));
  become(Qt::WindowNoState);
  EXPECT_EQ(drawings(), 2);
  EXPECT_FALSE(screen().isGalleryOnScreen());

  become(Qt::WindowMinimized);
  addSampleFolder("Garden", "pattern__2", 1, {160, 120});
  ASSERT_TRUE(QDir(folder).removeRecursively());
  become(Qt::WindowNoState);
  photo("its folder is gone");
  EXPECT_TRUE(screen().isGalleryOnScreen());
  EXPECT_EQ(store()->numberOfUserFolders(), 1);
  EXPECT_FALSE(QFile::exists(folder));
}

TEST_F(LifeCycle, TheScreenStaysOnWhileOldFoldersAreChecked) {
  struct Watched : Desktop {
    QList<bool> keptOn;
    void setIdleTimerDisabled(bool disabled) override { keptOn << disabled; }
  };
  stage = std::make_unique<Stage>(StageSetup{.home = home.path()});
  const Watched& watched = replaceService<Desktop, Watched>();
  const QVariantMap turned{{"Path", "Quillora 1.qlk"}, {"Orientation", 2}};
  Files::writeWhole(app().files.documents + "/folder.plist", writePlist(QVariantList{turned}));
  delegate = make<DrawingPimmAppDelegate>();
  delegate->applicationDidFinishLaunching(stage->window());
  wait(1);
  ASSERT_GE(watched.keptOn.size(), 2);
  EXPECT_TRUE(watched.keptOn.first());
  EXPECT_FALSE(watched.keptOn.last());
}

TEST_F(LifeCycle, AllFoldersAreShownOnDemand) {
  open();
  paint(line);
  const QImage drawn = canvas();
  for (int asked = 0; asked < 2; ++asked) {  // from the canvas, and with the gallery there
    screen().refreshFileManagerViewControllerAndCloseFolder(true);
    wait(1);
    EXPECT_TRUE(screen().isGalleryOnScreen());
  }
  ASSERT_TRUE(quit());
  vanish();
  open();
  EXPECT_EQ(canvas(), drawn);
}

}  // namespace
