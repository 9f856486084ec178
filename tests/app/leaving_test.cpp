// Whatever the user is doing: closing the window loses nothing, and says so when it would.

#include <QFile>

#include "engine/engine.h"
#include "services/app.h"
#include "services/desktop/photo_library.h"
#include "tests/app/application_stage.h"

namespace {

using Leaving = ApplicationStage;
const QList<QPointF> line{{200, 300}, {700, 400}};

TEST_F(Leaving, WhilePainting) {
  start();
  const QImage blank = canvas();
  stage->window().touch(1, Phase::Began, {300, 300});
  for (int x = 300; x < 600; x += 10) stage->step(1. / 60), stage->window().touch(1, Phase::Moved, {double(x), 320});
  ASSERT_TRUE(quit());
  end();
  start();
  EXPECT_NE(canvas(), blank);
}

TEST_F(Leaving, WhileItIsSavedAlready) {
  start();
  paint(line);
  store()->saveWithSynchronization(false);  // takes what is there now
  stage->step(0.01);
  stage->drag({{300, 200}, {400, 600}}, 0.1);
  const QImage all = canvas();
  restart();
  EXPECT_EQ(canvas(), all);
}

TEST_F(Leaving, IsNotHeldUpByAKeyPressedTooLate) {
  start();
  paint(line);
  const QImage all = canvas();
  bool left = false;
  delegate->quit([&] { left = true; });
  screen().undo();
  wait(0.5);
  EXPECT_TRUE(left);
  end();
  start();
  EXPECT_EQ(canvas(), all);
}

TEST_F(Leaving, ForAnotherProgramSavesWhatIsDry) {
  start();
  screen().loadPreset("pencil.01", true);
  paint(line);
  const QImage drawn = canvas();
  delegate->applicationDidLoseFocus();
  wait(1);
  end();  // without a farewell
  start();
  EXPECT_EQ(canvas(), drawn);

  screen().loadPreset("watercolor.01", true);
  paint(line);
  ASSERT_TRUE(Engine_NeedsDrying());
  delegate->applicationDidLoseFocus();
  wait(0.1);
  EXPECT_TRUE(Engine_NeedsDrying()) << "paint stays wet";
}

TEST_F(Leaving, CopiesToPhotosWhatHasChangedSinceTheLastCopy) {
  start();
  stage->app().defaults.set("QuilloraInfoBackupToPhotos", true);
  const auto copies = [] { return QDir(photoLibraryFolder() + "/Quillora").entryList(QDir::Files).size(); };
  paint(line);
  store()->saveWithSynchronization(false);
  wait(1);
  EXPECT_EQ(copies(), 0) << "not each time it is saved in passing";
  restart();
  EXPECT_EQ(copies(), 1);
  tap("gallery", 2);
  restart();
  EXPECT_EQ(copies(), 1) << "nothing has changed";
  paint(line);
  tap("gallery", 2);
  restart();
  EXPECT_EQ(copies(), 2);
}

TEST_F(Leaving, BeforeItHasStarted) {
  stage = std::make_unique<Stage>(StageSetup{.home = home.path()});
  delegate = make<DrawingPimmAppDelegate>();
  delegate->applicationDidFinishLaunching(stage->window());
  EXPECT_TRUE(quit());
}

TEST_F(Leaving, AsksWhenTheDrawingCannotBeSaved) {
  start();
  paint(line);
  const QString documents = stage->app().files.documents;
  ASSERT_TRUE(QFile::rename(documents, documents + " away"));
  ASSERT_TRUE(QFile(documents).open(QIODevice::WriteOnly));  // a file where the folder was

  EXPECT_FALSE(quit());
  photo("can't be saved");
  EXPECT_TRUE(question().contains("isn't saved")) << question().toStdString();
  EXPECT_FALSE(quit()) << "a second click asks no second time";
  tap(430, 471);
  photo("going on");
  EXPECT_EQ(question(), "");
  paint({{200, 500}, {700, 600}});
  const QImage all = canvas();

  ASSERT_TRUE(QFile::remove(documents) && QFile::rename(documents + " away", documents));
  restart();
  EXPECT_EQ(canvas(), all);
}

TEST_F(Leaving, IsTriedAgainWhileTheQuestionIsShown) {
  start();
  paint(line);
  const QImage all = canvas();
  const QString documents = stage->app().files.documents;
  ASSERT_TRUE(QFile::rename(documents, documents + " away") && QFile(documents).open(QIODevice::WriteOnly));
  ASSERT_FALSE(quit());
  ASSERT_TRUE(QFile::remove(documents) && QFile::rename(documents + " away", documents));
  restart();
  EXPECT_EQ(canvas(), all);
}

TEST_F(Leaving, CanGiveUpADrawing) {
  start();
  paint(line);
  const QString documents = stage->app().files.documents;
  ASSERT_TRUE(QDir(documents).removeRecursively() && QFile(documents).open(QIODevice::WriteOnly));
  bool left = false;
  delegate->quit([&] { left = true; });
  wait(0.5);
  EXPECT_FALSE(left);
  tap(590, 471);
  EXPECT_TRUE(left);
}

TEST_F(Leaving, StartsWithoutAFolderToWriteIn) {
  { App theApp({home.path(), {}}); }
  const QString documents = home.path() + "/documents";
  QDir(documents).removeRecursively();
  ASSERT_TRUE(QFile(documents).open(QIODevice::WriteOnly));
  start();
  photo("no folder");
  EXPECT_TRUE(question().contains("The disk is full")) << question().toStdString();
  tap(512, 440);
  const QImage blank = canvas();
  paint(line);
  EXPECT_NE(canvas(), blank) << "it can be drawn all the same";
}

}  // namespace
