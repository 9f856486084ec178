// What is painted is on the disk three minutes later, whatever the user does meanwhile.

#include "document/package/layered_drawing.h"
#include "engine/engine.h"
#include "kit/overlay.h"
#include "tests/app/application_stage.h"

namespace {

TEST(AutosaveTest, WaitsForQuietButNotForEver) {
  Stage stage;
  bool enabled = true, busy = false, halfDone = false;
  int saves = 0;
  auto autosave = make<Autosave>(Autosave::Answers{.enabled = [&] { return enabled; },
                                                   .busy = [&] { return busy; },
                                                   .halfDone = [&] { return halfDone; },
                                                   .save = [&] { ++saves; }});
  auto later = [&](double seconds) { stage.app().loop.step(seconds); };
  autosave->schedule();
  later(179);
  EXPECT_EQ(saves, 0);
  autosave->schedule();
  later(2);
  EXPECT_EQ(saves, 1) << "what is due isn't put off";
  later(1000);
  EXPECT_EQ(saves, 1) << "whoever saves schedules the next one";

  busy = true;
  autosave->schedule();
  later(181);
  autosave->strokeFinished();
  EXPECT_EQ(saves, 1) << "it will be quiet soon";
  later(25);
  halfDone = true;
  autosave->strokeFinished();
  EXPECT_EQ(saves, 1);
  halfDone = false;
  autosave->strokeFinished();
  EXPECT_EQ(saves, 2) << "somebody who never pauses";
  busy = false;
  later(1000);
  EXPECT_EQ(saves, 2);

  halfDone = true;
  autosave->schedule();
  later(1000);
  EXPECT_EQ(saves, 2);
  halfDone = false;
  later(11);
  EXPECT_EQ(saves, 3) << "goes on by itself";
  enabled = false;
  autosave->schedule();
  later(1000);
  EXPECT_EQ(saves, 3);
}

struct Saving : ApplicationStage {
  static constexpr double kLeft = 610, kRight = 670;  // beside every panel
  int lines = 0;

  int paintLine() {
    const double y = 540 + 20 * ++lines;
    if (screen().quilloraView()->isCutting()) tap("tool.marker");
    paint({{kLeft, y}, {kRight, y}});
    return lines;
  }
  bool isOnDisk(int line) {
    const auto drawing = LayeredDrawing::ofPackage(QuilloraDocument::currentDocument()->fileURL());
    const QImage picture = drawing.composite().value_or(QImage());
    return !picture.isNull() && qGray(picture.pixel(int(kLeft + kRight) / 2, 540 + 20 * line)) < 200;
  }
  void pass(double seconds) {
    for (; seconds > 0; --seconds) loop().step(std::min(1., seconds)), stage->settle();
  }
  void close() {
    if (screen().isGalleryOnScreen()) screen().fileManagerViewController().cleanAndClose();
    for (int i = 0; i < 3; ++i, pass(0.7)) cancelTopOverlay();
  }
  void cutOut() {
    tap("tool.cutter");
    stage->drag({{600, 540}, {690, 540}, {690, 700}, {600, 700}, {602, 542}}, 0.6);
    wait(0.5);
  }
  void transform() {
    tap("layers");
    tap(991, 162);
    tap(930, 603);
  }
};

struct Thing {
  const char* name;
  std::function<void(Saving&)> open;
  bool holdsSavesUp = false;
};

const Thing kThings[] = {
    {"a sticker",
     [](Saving& t) {
       t.screen().importer().addStickerOnScreenAndPopBox({"arrow.jpg"}, {400, 300});
     }},
    {"a photo",
     [](Saving& t) {
       QImage photo(90, 60, QImage::Format_RGB32);
       photo.fill(Qt::blue);
       t.screen().importer().openImageImportWithImage(ScalablePicture(photo));
     }},
    {"a text",
     [](Saving& t) { t.screen().importer().addTextStickerOnScreenAndPopBox("Arvo-Bold", ImportHost::kMiddle); }},
    {"the colours", [](Saving& t) { t.tap("colors"); }},
    {"the layers", [](Saving& t) { t.tap("layers"); }},
    {"the menu", [](Saving& t) { t.tap("more"); }},
    {"the papers", [](Saving& t) { t.chooseInMoreMenu("Paper"); }},
    {"the share sheet", [](Saving& t) { t.chooseInMoreMenu("Share"); }},
    {"the preferences", [](Saving& t) { t.screen().info(); }},
    {"the help", [](Saving& t) { t.chooseInMoreMenu("Help"); }},
    {"an alert", [](Saving& t) { t.screen().tell({.text = "Look at this."}); }},
    {"the gallery", [](Saving& t) { t.screen().openGallery(); }},
    {"a colour that is tried for the paper", [](Saving& t) { t.screen().paperPickerViewController().pickColor(); },
     true},
    {"a cut-out", [](Saving& t) { t.cutOut(); }, true},
    {"a layer in Transform", [](Saving& t) { t.transform(); }, true},
};

void PrintTo(const Thing& thing, std::ostream* out) { *out << thing.name; }

struct Open : Saving, testing::WithParamInterface<Thing> {};

TEST_P(Open, HoldsUpNoSaveUnlessSomethingIsHalfDone) {
  const Thing& thing = GetParam();
  start();
  const int first = paintLine();
  pass(178 - loop().now());
  thing.open(*this);
  wait(0.5);
  photo(thing.name);
  close();
  pass(200 - loop().now());
  EXPECT_TRUE(isOnDisk(first)) << "it was there for a moment";

  const int second = paintLine();
  thing.open(*this);
  pass(200);
  EXPECT_EQ(isOnDisk(second), !thing.holdsSavesUp) << "it stays open";
  if (!isScreenCovered() && !screen().isGalleryOnScreen() && !screen().importer().visibleImport() &&
      !Engine_HasSticker()) {
    const int third = paintLine();
    pass(200);
    EXPECT_TRUE(isOnDisk(third)) << "one paints beside it";
  }
  close();
  pass(11);
  EXPECT_TRUE(isOnDisk(second));
}

TEST_P(Open, IsSavedWhenOneGoesToAnotherProgram) {
  const Thing& thing = GetParam();
  start();
  const int line = paintLine();
  thing.open(*this);
  wait(0.5);
  delegate->applicationDidLoseFocus();
  wait(1);
  EXPECT_EQ(isOnDisk(line), !thing.holdsSavesUp);
  delegate->applicationDidGetFocus();
  pass(200);
  EXPECT_EQ(isOnDisk(line), !thing.holdsSavesUp) << "one has come back to it";
  delegate->applicationDidLoseFocus();
  pass(182);
  EXPECT_TRUE(isOnDisk(line)) << "one stays away";
}

TEST_F(Saving, ComesWithTheEndOfAStrokeForThoseWhoNeverPause) {
  start();
  const int line = paintLine();
  pass(175 - loop().now());
  stage->down({kLeft, 400});
  stage->move({kRight, 400});
  pass(213 - loop().now());  // it was due at 180, and asked again each ten seconds
  EXPECT_FALSE(isOnDisk(line));
  stage->up();
  wait(2);
  EXPECT_TRUE(isOnDisk(line));
}

TEST_F(Saving, InTheGalleryIsForWhatCouldNotBeSavedOnTheWay) {
  for (const Idiom device : {Idiom::Tablet, Idiom::Phone}) {
    idiom = device;
    start();
    paint({{100, 200}, {200, 300}});
    const QString documents = stage->app().files.documents, package = QuilloraDocument::currentDocument()->fileURL();
    ASSERT_TRUE(QFile::rename(documents, documents + " away") && QFile(documents).open(QIODevice::WriteOnly));
    screen().openGallery();
    wait(2);
    EXPECT_TRUE(QuilloraDocument::currentDocument()->hasChanges());
    ASSERT_TRUE(QFile::remove(documents) && QFile::rename(documents + " away", documents));
    pass(200);
    EXPECT_TRUE(QFileInfo::exists(package + "/Layer~1.png"));
    ASSERT_TRUE(screen().isGalleryOnScreen() && QDir(package).removeRecursively());
    pass(200);
    EXPECT_FALSE(QFileInfo::exists(package)) << "nothing comes back there by itself";
    end();
  }
}

TEST_F(Saving, ChangesNothingOfWhatFloats) {
  start();
  paintLine();
  const QImage before = canvas();
  for (const Thing& thing : std::span(kThings).first(3)) {
    SCOPED_TRACE(thing.name);
    QImage laidDown[2];
    for (const bool isSaved : {false, true}) {
      thing.open(*this);
      wait(0.5);
      if (isSaved) delegate->applicationDidLoseFocus();
      wait(1);
      EXPECT_TRUE(confirmTopOverlay());
      wait(0.5);
      laidDown[isSaved] = canvas();
      screen().undo();
      wait(0.5);
      EXPECT_EQ(canvas(), before) << "one step";
    }
    EXPECT_NE(laidDown[0], before);
    EXPECT_EQ(laidDown[0], laidDown[1]);
  }
}

INSTANTIATE_TEST_SUITE_P(, Open, testing::ValuesIn(kThings), [](const auto& test) {
  QString name = test.param.name;
  return name.remove(QRegularExpression("\\W")).toStdString();
});

}  // namespace
