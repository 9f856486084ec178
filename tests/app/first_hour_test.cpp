// What somebody tries in the first hour, from the hand to what comes of it. Taps slip, and some take their time.

#include "engine/engine.h"
#include "screens/gallery/folders/folder_stack.h"
#include "tests/app/trying_hand.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/common/geometry.h"
#include "ui/grid/grid_view.h"
#include "ui/help/popups/hint_views.h"
#include "ui/tools/colors/color_hue_selector.h"
#include "ui/tools/layers/layer_button.h"

namespace {

struct Beginner : TryingHand {
  const char* tapsBesideTheLayers() {
    press("layers");
    tap({400, 430});
    return Engine_CanUndo() ? "a speck" : stage.find("layers.add") ? "they stay" : "they close";
  }
  const char* tapsOnAHint() {
    const Weak<View> hint(&shown<QuilloraHelpPopupControl>());
    tap(*hint);
    return Engine_CanUndo() ? "a speck" : hint && hint->window() ? "it stays" : "it goes";
  }
  const char* tapsToFill() {
    press("tool.decal");
    tap({600, 380});
    const bool isTold = std::ranges::any_of(viewsWithKindOfClass<Label>(stage.root()), [](const Label* label) {
      return label->text().plain() == "Draw around an area to fill it";
    });
    return Engine_CanUndo() ? "a speck" : isTold ? "it is told how" : "nothing";
  }
  const char* tapsToCut() {
    paint();
    press("tool.cutter");
    tap({600, 380});
    return Engine_HasSticker() ? "it lifts the layer" : "nothing";
  }
  const char* tapsOnASticker() {
    press("tab.stickers");
    tap(*stage.find("sticker.circle"));
    return screen.importer().visibleImport() ? "it comes" : "nothing";
  }
  const char* tapsOnAHue() {
    press("colors");
    stage.press({999, 550}, 0.9);  // a colour of the bar
    stage.wait(1);
    auto& strip = shown<QuilloraColorPickerHueSelector>();
    const double meant = strip.hue() + 150 / strip.width();
    tap(strip.convertPointToView(strip.bounds().center() + QPointF(150, 0), nullptr));
    return std::abs(std::remainder(strip.hue() - meant, 1)) < 0.015 ? "it is taken" : "another one";
  }
  const char* movesZoomedPaper() {
    paint();
    const QRectF zoomed(-512, -384, 2048, 1536);
    screen.quilloraView()->setQuilloraFrame(zoomed);
    twoFingers({450, 380, 350, 390}, {510, 400, 410, 410}, 0.4);
    return !Engine_CanUndo() ? "an undo" : screen.quilloraView()->quilloraFrame() == zoomed ? "nothing" : "it moves";
  }
  const char* undoesOverAGuide() {
    paint();
    screen.loadRuler("circle");
    stage.wait(0.8);
    twoFingers({490, 380, 496, 385}, {542, 390, 540, 386}, 0.15);
    return Engine_CanUndo() ? "nothing" : "an undo";
  }
  const char* movesAndScalesASticker() {
    press("tab.stickers");
    press("sticker.circle");
    const View& sticker = *screen.importer().visibleImport()->imageView();
    const QPointF before = sticker.center();
    twoFingers({460, 380, 480, 430}, {560, 390, 605, 460}, 0.9);
    return Engine_CanUndo() ? "a copy stays behind" : sticker.center() == before ? "nothing" : "it follows";
  }
  const char* swipesToolsAway() {
    const QString tool = screen.previousPreset();
    const QPointF from = stage.place("tool.pencil");
    drag(from, from - QPointF(25, 4), 0, 0.2);
    return screen.previousPreset() != tool ? "another tool" : stage.find("tool.pencil") ? "nothing" : "they hide";
  }
  const char* dragsALayerDown() {
    press("layers");
    for (int added = 0; added < 2; ++added) press("layers.add");
    auto& engine = QuilloraEngineWrapper::sharedInstance();
    const int top = engine.numberOfLayers() - 1;
    engine.setLayerOpacity(50, top, true);
    const QPointF picture(776, stage.place("layer.lock").y());
    drag(picture, picture + QPointF(8, 2 * QuilloraLayerButton::kSize.height()), 0.05, 0.4);
    const auto isAt = [&](int index) { return std::abs(engine.layerOpacityAtIndex(index) - 50) < 1; };
    return isAt(top - 2) ? "it goes there" : isAt(top) ? "it stays" : "it goes elsewhere";
  }
  const char* dragsADrawingToMove() {
    drag({510, 250}, stage.place("gallery.move"), 0.6, 0.8);
    return stage.find("Delete") ? "whether to delete it" : stage.find("Amsterdam") ? "where to" : "nothing";
  }
  const char* tapsOnADrawing() {
    tap({510, 250});
    stage.wait(1);
    return screen.isGalleryOnScreen() ? "nothing" : "it opens";
  }
  const char* swipesOverDrawings() {
    const auto& drawings = shown<QuilloraGridView>();
    const double before = drawings.contentOffset().x();
    drag({500, 520}, {250, 525}, 0.15, 0.6);
    return drawings.contentOffset().x() > before + 60 ? "they scroll" : "one is lifted";
  }
  const char* swipesFolders() {
    auto& folders = shown<FolderStack>();
    const int before = folders.currentFolderViewIndex();
    TremblingFingers fingers(stage, tremble);
    fingers.land({{600, 300}});
    fingers.move({{400, 310}}, 0.4);
    fingers.rest(0.15);
    fingers.move({{404, 310}}, 0.03);  // it rolls as it lifts
    fingers.lift();
    stage.wait(1);
    const int now = folders.currentFolderViewIndex();
    return now == before + 1 ? "the next" : now == before ? "the same" : "another one";
  }
};

const Try<Beginner> kTries[] = {
    {"a tap beside the layers", "drawing", {kFinger, kSlow, kPen}, &Beginner::tapsBesideTheLayers, "they close"},
    {"a tap on a hint", "drawing", {kFinger, kSlow, kPen}, &Beginner::tapsOnAHint, "it goes", true},
    {"a tap with the fill tool", "drawing", {kFinger, kMouse, kPen}, &Beginner::tapsToFill, "it is told how"},
    {"a tap with the cutter", "drawing", {kFinger, kMouse, kPen}, &Beginner::tapsToCut, "it lifts the layer"},
    {"a tap on a sticker", "decals", {kFinger, kSlow, kPen}, &Beginner::tapsOnASticker, "it comes"},
    {"a tap on a hue", "drawing", {kFinger, kSlow, kPen}, &Beginner::tapsOnAHue, "it is taken"},
    {"zoomed paper moved sideways", "drawing", {kFinger}, &Beginner::movesZoomedPaper, "it moves"},
    {"two fingers tap over a guide", "drawing", {kFinger}, &Beginner::undoesOverAGuide, "an undo"},
    {"a sticker moved and scaled", "decals", {kFinger}, &Beginner::movesAndScalesASticker, "it follows"},
    {"tools swiped to the left", "drawing", {kFinger}, &Beginner::swipesToolsAway, "they hide"},
    {"a layer dragged down", "drawing", {kMouse}, &Beginner::dragsALayerDown, "it goes there"},
    {"a drawing dragged to Move", "gallery", {kFinger}, &Beginner::dragsADrawingToMove, "where to"},
    {"a tap on a drawing", "gallery", {kSlow}, &Beginner::tapsOnADrawing, "it opens"},
    {"a calm swipe over drawings", "gallery", {kFinger}, &Beginner::swipesOverDrawings, "they scroll"},
    {"folders swiped, then a rest", "folders", {kFinger}, &Beginner::swipesFolders, "the next"},
};

struct FirstHour : testing::TestWithParam<Try<Beginner>> {};

TEST_P(FirstHour, GivesWhatWasMeant) { GetParam().givesWhatWasMeant(); }

INSTANTIATE_TEST_SUITE_P(, FirstHour, testing::ValuesIn(kTries), [](const auto& test) { return test.param.name(); });

}  // namespace
