// A drawing that was turned in the gallery is drawn on as if it had always lain that way.

#include "kit/overlay.h"
#include "tests/app/application_stage.h"
#include "tests/support/recorded_desktop.h"

namespace {

struct TurnedCanvas : ApplicationStage {
  const QList<QPointF> square{{500, 300}, {700, 300}, {700, 500}, {500, 500}, {500, 310}};

  void openPage(Orientation turn) {  // it lies on the screen
    QImage page(isQuarterTurn(turn) ? QSize(768, 1024) : QSize(1024, 768), QImage::Format_RGB32);
    page.fill(Qt::white);
    ASSERT_TRUE(page.save(home.filePath("page.png")));
    delegate->applicationOpenFiles({home.filePath("page.png")});
    wait(1);
    store()->rotateElementAtIndex(store()->currentDrawingIndex(), turn);
    wait(0.5);
    openGallery();
    screen().fileManagerViewController().cleanAndClose();
    wait(1);
  }
  void openGallery() {
    screen().openGallery();
    wait(1);
  }
  void drawWith(const char* preset) {
    screen().loadPreset(preset, true);
    paint(square);
  }
  void import() {
    QImage picture(300, 150, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    QPainter(&picture).fillRect(0, 0, 150, 75, Qt::red);
    ASSERT_TRUE(picture.save(home.filePath("picture.png")));
    stage->desktop().pick(home.filePath("picture.png"));
    chooseInMoreMenu("Import a file");
    paint({{500, 400}, {400, 300}});
    tap("OK");
  }
};

int differences(const QImage& a, const QImage& b) {
  int count = 0;
  for (int y = 0; y < a.height(); ++y)
    for (int x = 0; x < a.width(); ++x) count += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y))) > 60;
  return count;
}

TEST_F(TurnedCanvas, BehavesAsAnUprightOne) {
  const std::pair<const char*, std::function<void()>> steps[] = {
      {"a nib", [&] { drawWith("marker.03"); }},
      {"a pattern that has a top", [&] { drawWith("roller-coeurMotif"); }},
      {"symmetry",
       [&] {
         screen().loadRuler("symmetry");
         screen().loadPreset("pen.01", true);
         paint({{300, 200}, {420, 260}});
         screen().guides().removeRuler();
       }},
      {"the pictures of the layers", [&] { tap("layers"); }},
      {"a layer is flipped",
       [&] {
         tap(991, 162);
         tap("Flip");
         cancelTopOverlay();
         tap("layers");
       }},
      {"a cut-out is moved",
       [&] {
         tap("tool.cutter");
         paint({{280, 150}, {600, 150}, {560, 400}, {285, 330}});
         paint({{400, 250}, {450, 500}});
         tap("OK");
       }},
      {"a picture is laid down", [&] { import(); }},
      {"undo", [&] { screen().undo(), screen().undo(), wait(0.5); }},
      {"the eyedropper",
       [&] {
         tap("pipette"), stage->down({600, 600}), stage->move({600, 300});
       }},
      {"the next start", [&] { stage->up(), restart(); }},
  };
  QList<QImage> expected;
  for (const Orientation turn :
       {Orientation::Upright, Orientation::Clockwise, Orientation::UpsideDown, Orientation::Anticlockwise}) {
    start();
    openPage(turn);
    for (int i = 0; const auto& [what, take] : steps) {
      SCOPED_TRACE(testing::Message() << what << ", turned " << quarterTurns(turn));
      take();
      photo(what);
      const QImage seen = stage->photo();
      if (turn == Orientation::Upright) expected << seen;
      EXPECT_LT(differences(seen, expected[i++]), 200);
    }
    end();
    home = QTemporaryDir();
  }
}

}  // namespace
