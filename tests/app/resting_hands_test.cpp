// Hands that rest, lie on the screen or look for something before they go on, from the hand to what comes of it.

#include "engine/engine.h"
#include "screens/drawing/placing/importer.h"
#include "tests/app/trying_hand.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/common/geometry.h"
#include "ui/tools/layers/layer_button.h"

namespace {

struct Painter : TryingHand {
  void take(const char* preset) {
    screen.loadPreset(preset, false);
    stage.wait(0.5);
  }
  // The hand rests before it lifts. Answers whether what it drew at this place is still there.
  bool staysDrawn(const QList<QPointF>& way, QPoint at) {
    take("marker.02");
    const QImage before = stage.photo();
    TremblingFingers fingers(stage, tremble);
    fingers.land({way.first()});
    for (const QPointF next : way.sliced(1)) fingers.move({next}, 0.15);
    fingers.rest(0.8);
    fingers.lift();
    stage.wait(1);
    return stage.photo().pixel(at) != before.pixel(at);
  }
  // The other hand lies on a button meanwhile. Answers whether the line is still there.
  bool staysDrawnBeside(const char* button) {
    const QPointF lies = stage.place(button);
    const QImage before = stage.photo();
    play({{lies, lies + QPointF(4, 3), 0, 0, 1}, {{400, 450}, {600, 450}, 0.3, 0.3, 0.8, hand.kind}});
    return stage.photo().pixel(450, 450) != before.pixel(450, 450);
  }

  const char* coloursAPatchIn() {
    QList<QPointF> way;
    for (int row = 0; row <= 8; ++row) way.append({row % 2 ? 560. : 440., 300 + row * 12.});
    return staysDrawn(way, {550, 312}) ? "it stays" : "a line";
  }
  const char* writesALetter() {
    const QList<QPointF> way{{560, 315}, {545, 302}, {520, 300}, {505, 314}, {512, 330},
                             {540, 342}, {555, 358}, {546, 376}, {520, 382}, {500, 368}};
    return staysDrawn(way, {555, 358}) ? "it stays" : "a line";
  }
  const char* drawsABow() {
    return staysDrawn({{400, 300}, {450, 325}, {500, 335}, {550, 325}, {600, 300}}, {500, 335}) ? "a bow" : "a line";
  }
  const char* drawsOverAScan() {
    QImage scan(screen.quilloraView()->documentSize().toSize(), QImage::Format_RGBA8888_Premultiplied);
    scan.fill(QColor(236, 234, 228));
    Engine_SetLayerBaseRawData(1, makeBytes(scan.constBits(), size_t(scan.sizeInBytes())), {});
    screen.quilloraView()->display();
    const ColorComponents ink = screen.color();
    drag({400, 300}, {600, 420}, 0.8, 0.4);
    return screen.color() == ink ? "the same ink" : "the scan's colour";
  }
  const char* drawsBesideAHandOnUndo() {
    paint();
    stage.wait(0.5);  // there is something to undo
    return staysDrawnBeside("undo") ? "it stays" : "an undo";
  }
  const char* drawsBesideAThumbOnTheTools() {
    const QString tool = screen.currentPreset().bare;
    return staysDrawnBeside("tool.eraser") && screen.currentPreset().bare == tool ? "the same tool" : "another tool";
  }
  const char* looksForTheNextColour() {
    take("watercolor.01");
    drag({400, 300}, {600, 330}, 0, 0.4);
    press("colors");
    stage.wait(5);
    tap({999, 550});
    return Engine_NeedsDrying() ? "it is wet" : "it is dry";
  }
  const char* dotsInTurnOverAGuide() {
    paint();
    screen.loadRuler("circle");
    stage.wait(0.8);
    play({{{510, 380}, {512, 382}, 0, 0, 0.2}, {{570, 390}, {568, 392}, 0.15, 0.15, 0.3}});
    return Engine_CanUndo() ? "nothing" : "an undo";
  }
  const char* pullsOutALaterSticker() {
    press("tab.stickers");
    const QPointF heart = stage.place("sticker.heart"), way(200, 0);
    stage.drag({heart, heart - way});
    stage.wait(0.8);
    const QPointF arrow = stage.place("sticker.arrow");
    drag(arrow, arrow + 2 * way, 0, 0.3);
    return screen.importer().visibleImport() ? "it comes" : "the page turns";
  }
  const char* slipsOffALayer() {
    press("layers");
    press("layers.add");
    auto& engine = QuilloraEngineWrapper::sharedInstance();
    const int layers = engine.numberOfLayers();
    const QPointF picture(776, stage.place("layer.lock").y());
    drag(picture, picture + QPointF(2, 0.7 * QuilloraLayerButton::kSize.height()), 0, 0.12);
    return engine.numberOfLayers() == layers ? "nothing" : "they are merged";
  }
};

const Try<Painter> kTries[] = {
    {"a patch coloured in, then a rest", "drawing", {kFinger, kMouse, kPen}, &Painter::coloursAPatchIn, "it stays"},
    {"a letter written, then a rest", "drawing", {kFinger, kMouse, kPen}, &Painter::writesALetter, "it stays"},
    {"a bow drawn, then a rest", "drawing", {kFinger, kMouse, kPen}, &Painter::drawsABow, "a line"},
    {"a line over a scan", "drawing", {kFinger, kMouse, kPen}, &Painter::drawsOverAScan, "the same ink"},
    {"a hand on undo", "drawing", {kFinger, kPen}, &Painter::drawsBesideAHandOnUndo, "it stays"},
    {"a thumb on the tools", "drawing", {kFinger, kPen}, &Painter::drawsBesideAThumbOnTheTools, "the same tool"},
    {"the next colour", "drawing", {kFinger, kMouse, kPen}, &Painter::looksForTheNextColour, "it is wet"},
    {"dots in turn over a guide", "drawing", {kFinger}, &Painter::dotsInTurnOverAGuide, "nothing"},
    {"a later sticker", "decals", {kMouse}, &Painter::pullsOutALaterSticker, "it comes"},
    {"a click that slips off a layer", "drawing", {kMouse}, &Painter::slipsOffALayer, "nothing"},
};

struct RestingHands : testing::TestWithParam<Try<Painter>> {};

TEST_P(RestingHands, GivesWhatWasMeant) { GetParam().givesWhatWasMeant(); }

INSTANTIATE_TEST_SUITE_P(, RestingHands, testing::ValuesIn(kTries), [](const auto& test) { return test.param.name(); });

}  // namespace
