// What one action leaves behind does the next one no harm: it comes out as from a clean start.

#include "document/engine_images.h"
#include "services/info_settings.h"
#include "tests/app/application_stage.h"
#include "ui/canvas/input/touch_sampler.h"
#include "ui/canvas/stylus/stylus_state.h"

namespace {

struct LeftBehind : ApplicationStage {
  using Act = std::function<void()>;
  struct State {
    const char* name;
    Act leave;
  };

  void press(const QString& name) {
    stage->tap(name);
    wait(0.3);
  }
  void take(const QString& tool) {
    press("tool." + tool);
    screen().popAllBoxAndMenu(false);
  }
  void takeBucket() {
    take("decal");
    for (const char* button : {"tool.decal", "pattern.fill"}) press(button);
    screen().popAllBoxAndMenu(false);
  }
  void chooseGuide(const QString& name) {
    screen().loadRuler(name);
    wait(0.3);
  }
  void lift() {
    for (const char* button : {"layers", "layer.options#1", "Transform"}) press(button);
    ASSERT_TRUE(Engine_HasSticker());
  }

  QImage layer() {
    canvas();
    return layerImage(1);
  }

  // With the state before it the layer becomes what it becomes without, in one step.
  void expectSameAfter(const std::vector<State>& states, const Act& act) {
    const auto play = [&](const Act& leave) {
      start();
      screen().updateColorWithIndex(-1, {0.8f, 0.1f, 0.1f, 1}, {}, nullptr);
      paint({{400, 300}, {500, 340}, {600, 300}});
      leave();
      const QImage before = layer();
      act();
      const QImage after = layer();
      EXPECT_NE(after, before);
      screen().undo();
      EXPECT_EQ(layer(), before);
      end();
      return after;
    };
    const QImage usual = play([] {});
    for (const auto& [name, leave] : states) {
      SCOPED_TRACE(name);
      EXPECT_EQ(play(leave), usual);
    }
  }
};

}  // namespace

TEST_F(LeftBehind, ALiftedLayerIsMovedAndLaidDown) {
  expectSameAfter({{"the bucket", [&] { takeBucket(); }},
                   {"the bar's eraser", [&] { screen().eraseColor(); }},
                   {"fingers that erase",
                    [] {
                      QuilloraStylusState::shared().stylusType = StylusType::Pen;
                      QuilloraInfoSettings::shared().fingerAction = int(FingerAction::Erase);
                    }},
                   {"a straight guide", [&] { chooseGuide("magic"); }},
                   {"the pipette", [&] { press("pipette"); }}},
                  [&] {
                    lift();
                    stage->down({500, 320});
                    stage->move({560, 400});
                    wait(0.8);  // a line would become straight
                    stage->up();
                    tap(800, 600);
                  });
}

TEST_F(LeftBehind, APictureIsPlaced) {
  QImage picture(240, 180, QImage::Format_RGB32);
  picture.fill(QColor(20, 160, 60));
  expectSameAfter({{"the cutter and the bar's eraser", [&] { take("cutter"), screen().eraseColor(); }},
                   {"a locked layer", [&] { bridge().setLayerAlphaLocked(true, 1); }},
                   {"a stencil", [&] { chooseGuide("circle"), press("guide.options"); }},
                   {"the pipette", [&] { press("pipette"); }},
                   {"an open box", [&] { press("tool.letters"); }},
                   {"hidden tools", [&] { press("hideAll"); }},
                   {"a save on its way", [&] { store()->saveWithSynchronization(false); }},
                   {"an undone step",
                    [&] {
                      paint({{300, 600}, {700, 600}}), screen().undo(), wait(0.3);
                    }}},
                  [&] {
                    screen().importer().openImageImportWithImage(ScalablePicture(picture));
                    wait(0.4);
                    press("OK");
                  });
}

TEST_F(LeftBehind, NewPiecesLieOnASheetOfAnyShape) {
  const struct {
    Idiom idiom;
    QSize sheet;
  } cases[] = {{Idiom::Tablet, {1600, 700}},
               {Idiom::Tablet, {2000, 400}},
               {Idiom::Tablet, {300, 1500}},
               {Idiom::Phone, {1024, 768}},
               {Idiom::Phone, {2000, 400}}};
  const auto letters = [&] { screen().importer().addTextStickerOnScreenAndPopBox("Arvo-Bold", ImportHost::kMiddle); };
  const auto sticker = [&] { screen().importer().addStickerOnScreenAndPopBox({"heart.jpg"}, {30, 60}); };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.sheet.width() << " x " << c.sheet.height() << " on " << int(c.idiom));
    idiom = c.idiom;
    tall = idiom == Idiom::Phone;
    start();
    QImage page(c.sheet, QImage::Format_RGB32);
    page.fill(Qt::white);
    ASSERT_TRUE(page.save(home.filePath("page.png")));
    delegate->applicationOpenFiles({home.filePath("page.png")});
    wait(2);
    const QuilloraView& canvas = *screen().quilloraView();
    const QRectF frame = canvas.quilloraFrame();
    const double pixels = canvas.contentScaleFactor();
    const QRectF sheet = QRectF(frame.topLeft() / pixels, frame.size() / pixels) & canvas.bounds();
    ASSERT_NEAR(sheet.width() / sheet.height(), double(c.sheet.width()) / c.sheet.height(), 0.05);
    for (const Act& open : {Act(letters), Act(sticker)}) {
      open();
      wait(0.4);
      auto* import = screen().importer().visibleImport();
      ASSERT_TRUE(import);
      photo("new piece");
      const View& piece = import->textField() ? static_cast<View&>(*import->textField()) : *import->imageView();
      const QRectF place = piece.convertRectToView(piece.bounds(), &canvas);
      const auto liesWell = [](double from, double to, double low, double high) {
        return to - from > high - low ? std::abs(from + to - low - high) < 1 : from > low - 0.5 && to < high + 0.5;
      };
      EXPECT_TRUE(liesWell(place.left(), place.right(), sheet.left(), sheet.right())) << place.center().x();
      EXPECT_TRUE(liesWell(place.top(), place.bottom(), sheet.top(), sheet.bottom())) << place.center().y();
      press("OK");
      EXPECT_TRUE(Engine_CanUndo());
      screen().undo();
      wait(0.3);
    }
    end();
  }
}
