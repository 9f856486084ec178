// The tools as a painter meets them: in the bar, in their boxes, on the card with their settings.

#include "tests/app/application_stage.h"
#include "ui/common/geometry.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/brush_popup.h"
#include "ui/tools/brushes/brush_settings.h"
#include "ui/tools/brushes/brush_swatch.h"
#include "ui/tools/layers/layer_button.h"

namespace {
using PresetBox = QuilloraBrushSizeBoxViewController;

struct Brushes : ApplicationStage {
  static constexpr QPointF kOpacityTrack{190, 342}, kSizeTrack{250, 400}, kInk{286, 588};
  static inline const QPointF kColors{27, 688}, kLayers = kLayout.layers.center();

  void SetUp() override { start(); }
  static double rowOf(const QString& tool) {
    const auto slot = std::ranges::find(kTray, tool, [](const Tool& slot) { return QString(slot.key); });
    return layoutScreen({}).palette.y() + toolFrame(int(slot - kTray.begin())).center().y();
  }
  void openBox(const QString& tool) {
    for (int taps = 0; taps < 2 && !PresetBox::currentBox(); ++taps) tap(27, rowOf(tool), 0.25);
    ASSERT_TRUE(PresetBox::currentBox()) << tool.toStdString();
  }
  void choose(const QString& tool, const QString& entry) {
    const QStringList entries = PresetBox::presets()[tool].entries;
    const TipsLayout layout = layoutTips(entries);
    tap(81, rowOf(tool) - 17 - layout.emptyOffset + layout.tops[entries.indexOf(entry)] + 20, 0.3);
  }
  void openCard(const QString& tool) {
    openBox(tool);
    choose(tool, "settings");
    ASSERT_TRUE(isCardShown());
  }
  bool isBoxOfToolInHandOpen() {
    auto* box = dynamic_cast<PresetBox*>(PresetBox::currentBox());
    return box && box->offers(currentPresetName());
  }
  void touch(QPointF point) { tap(point.x(), point.y(), 0.3); }
  bool isCardShown() { return FullScreenPastelPopupViewController::currentViewController(); }
};
}  // namespace

TEST_F(Brushes, EveryPresetOfEveryToolLeavesItsMark) {
  int stroke = 0;
  for (const Tool& tool : kTray) {
    if (tool.box != Tool::Box::Presets) continue;
    for (const QString& entry : PresetBox::presets()[tool.key].entries) {
      if (tipKind(entry) != TipKind::Preset) continue;
      SCOPED_TRACE(entry.toStdString());
      openBox(tool.key);
      const QRectF box = PresetBox::currentBox()->view().frame();
      EXPECT_TRUE(box.top() >= 4 && box.bottom() <= 764);
      if (currentPresetName().file() == entry)
        tap(81, rowOf(tool.key), 0.25);  // on its tab
      else
        choose(tool.key, entry);
      EXPECT_EQ(currentPresetName().file(), entry);
      EXPECT_FALSE(PresetBox::currentBox());

      // Those that paint do it side by side; the others go across that.
      const QImage before = canvas();
      const double x = 200 + 20 * stroke, y = 150 + 40 * (stroke % 10);
      stage->drag(Engine_GetBrushTraits().color && !entry.startsWith("pixelator") ? QList<QPointF>{{x, 120}, {x, 560}}
                                                                                  : QList<QPointF>{{300, y}, {700, y}},
                  0.1);
      wait(0.1);
      EXPECT_NE(canvas(), before);
      ++stroke;
    }
  }
  photo("every preset");
}

TEST_F(Brushes, ToolPresetAndSettingsAreThereTheNextDay) {
  openBox("pen");
  choose("pen", "pen.03.xml");
  openBox("pen");
  choose("pen", "settings");
  const float usual = Engine_GetSize();
  for (QPointF control : {kOpacityTrack, kSizeTrack, kInk}) touch(control);
  const float size = Engine_GetSize();
  EXPECT_NE(size, usual);
  const auto line = [&] {
    stage->drag({{600, 300}, {900, 320}}, 0.2);
    wait(0.2);
    const QImage drawn = canvas();
    Engine_Undo();
    canvas();
    return drawn.pixelColor(750, 310);
  };
  const QColor ink = line();
  EXPECT_TRUE(isCardShown() && PresetBox::currentBox()) << "a setting can be tried at once";
  tap(27, rowOf("eraser"));  // which is never the tool to start with

  restart();
  EXPECT_EQ(currentPresetName().bare, "pen.03");
  EXPECT_EQ(Engine_GetSize(), size);
  EXPECT_EQ(QuilloraSettings::sharedSettings()->compositingMode(), ToolCompositing::Multiply);
  EXPECT_EQ(line(), ink);
}

TEST_F(Brushes, PresetsAreComparedBesideTheCard) {
  openBox("marker");
  choose("marker", "marker.01.xml");  // a second tap on the chosen one
  EXPECT_TRUE(isCardShown());
  choose("marker", "marker.02.xml");
  EXPECT_TRUE(PresetBox::currentBox()) << "presets can be compared";
  stage->tap("Close");
  wait(0.3);
  EXPECT_FALSE(isCardShown() || PresetBox::currentBox());
}

TEST_F(Brushes, ATouchOnTheArrivingCardDoesNotPaint) {
  screen().showPastelSettingsPopup();
  stage->step(0.1);
  touch(kSizeTrack);
  EXPECT_FALSE(Engine_CanUndo());
}

TEST_F(Brushes, TheCardNeverStandsWithoutTheBoxOfItsTool) {
  const struct {
    const char* name;
    QPointF place;
    bool stays;
  } cases[] = {{"its tab", {81, rowOf("marker")}, false},
               {"another tool", {27, rowOf("ink")}, true},
               {"the cutter", {27, rowOf("cutter")}, false},
               {"the colours", kColors, false},
               {"the layers", kLayers, false},
               {"the canvas", {600, 300}, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    screen().popAllBoxAndMenu(false);
    openCard("marker");
    touch(c.place);
    EXPECT_EQ(isCardShown(), c.stays);
    EXPECT_EQ(isBoxOfToolInHandOpen(), c.stays);
    photo(c.name);
  }
}

TEST_F(Brushes, ABrushCanBeTriedInTheColoursOfAPinnedBar) {
  touch(kColors);
  tap("colors.pin");  // the pin
  openCard("marker");
  const ColorComponents before = screen().color();
  tap(999, 138);
  EXPECT_NE(screen().color(), before);
  EXPECT_TRUE(isCardShown() && isBoxOfToolInHandOpen());
}

TEST_F(Brushes, ABoxTakesThePlaceOfLayersAndPicker) {
  touch(kLayers);
  openCard("marker");
  EXPECT_FALSE(viewWithKindOfClass<QuilloraLayerButton>(stage->root()));

  touch(kColors);
  stage->press({999, 138}, 0.8);
  wait(0.5);
  ASSERT_TRUE(viewWithKindOfClass<QuilloraColorPickerHueSelector>(stage->root()));
  openCard("ink");
  EXPECT_FALSE(viewWithKindOfClass<QuilloraColorPickerHueSelector>(stage->root())) << "it would cover half of both";
}

// Box and card stay open while a setting is tried, where the side of a hand comes down on them.
TEST_F(Brushes, ALineIsNotChangedByWhatAnotherFingerTouches) {
  const auto line = [&](QPointF touched) {
    stage->down({600, 300});
    stage->move({750, 310}, 0.3);
    if (!touched.isNull())
      for (Phase phase : {Phase::Began, Phase::Ended}) stage->window().touch(2, phase, touched);
    stage->move({900, 320}, 0.3);
    stage->up();
    wait(0.5);
    const QImage drawn = canvas();
    photo("a line");
    Engine_Undo();
    canvas();
    return drawn;
  };
  openCard("pen");
  const QImage alone = line({});
  for (QPointF touched : {kSizeTrack, kInk, QPointF(81, rowOf("pen") + 40)}) {
    EXPECT_TRUE(line(touched) == alone) << touched.y();
    EXPECT_FALSE(Engine_CanUndo());
  }
}

TEST_F(Brushes, ACutDoesNotTurnIntoPaintWhenAFingerLeavesAnotherTool) {
  tap(27, rowOf("cutter"));
  const QImage empty = canvas();
  stage->window().touch(2, Phase::Began, {27, rowOf("pen")});
  stage->down({600, 300});
  stage->move({750, 310});
  stage->window().touch(2, Phase::Ended, {27, rowOf("pen")});
  stage->move({900, 420});
  stage->up();
  wait(0.5);
  EXPECT_TRUE(canvas() == empty);
}

TEST_F(Brushes, TheErasersTrashClearsTheLayerAndGivesTheBrushBack) {
  tap(27, rowOf("pencil"));
  paint({{300, 300}, {700, 300}});
  tap(27, rowOf("eraser"));
  const auto& eraser = delegate->boxes().presetBoxes.at("eraser");
  const int layer = Engine_GetCurrentLayerIndex();
  EXPECT_EQ(eraser->isLayered(), layer > 0);
  ASSERT_FALSE(Engine_IsLayerEmpty(layer));
  eraser->clickOnTrash();
  wait(0.3);
  EXPECT_TRUE(Engine_IsLayerEmpty(layer));
  EXPECT_EQ(currentPresetName().family(), "pencil");
  screen().undo();
  wait(0.3);
  EXPECT_FALSE(Engine_IsLayerEmpty(layer));
}

TEST_F(Brushes, TheDialsSetTheBrushAndKeepIt) {
  using Popup = FullScreenPastelPopupViewController;
  const auto record = [] { return QuilloraSettings::sharedSettings()->record("xmls/pastel.01.xml"); };
  openBox("pastel");
  choose("pastel", "pastel.01.xml");  // a second tap
  ASSERT_TRUE(Popup::isShown(Popup::Dials));
  const float width = Engine_GetSize();
  for (const char* name : {"dial.size", "dial.contrast", "dial.multiply"}) stage->tap(name);  // in their middles
  wait(0.3);
  EXPECT_NEAR(record().size, 0.354, 0.02);
  EXPECT_GT(Engine_GetSize(), width);

  stage->down({157, 374});  // ten points below the handle, which doesn't jump
  EXPECT_EQ(record().opacity, 1);
  stage->move({157, 454});
  photo("dials");
  stage->up();
  const BrushRecord set = record();
  EXPECT_NEAR(set.opacity, 0.5, 0.01);
  EXPECT_NEAR(set.contrast, 0.5, 0.01);

  choose("pastel", "settings");
  EXPECT_TRUE(Popup::isShown(Popup::Card) && isBoxOfToolInHandOpen());
  restart();
  EXPECT_EQ(record(), set);
  EXPECT_EQ(QuilloraSettings::sharedSettings()->compositingMode(), ToolCompositing::Multiply);
}

TEST_F(Brushes, TheWheelOverTheToolInHandTurnsItsSize) {
  const auto turn = [&](const char* tool, double notches) {
    stage->window().wheel({stage->place(tool), {0, 48 * notches}});
  };
  const auto sample = [&] { return viewWithKindOfClass<QuilloraPreviewView>(stage->root()); };
  stage->tap("tool.pen");
  wait(0.5);
  const float before = Engine_GetSize();
  EXPECT_EQ(stage->find("tool.marker")->tooltip(), "Marker");
  EXPECT_EQ(stage->find("tool.pen")->tooltip(), "Pen: turn the wheel to change its size");
  turn("tool.marker", 3);
  EXPECT_EQ(Engine_GetSize(), before) << "it isn't in hand";
  turn("tool.pen", 3);
  const float wide = Engine_GetSize();
  EXPECT_GT(wide, before);
  EXPECT_TRUE(sample());
  photo("size by the wheel");
  turn("tool.pen", -3);
  EXPECT_NEAR(Engine_GetSize(), before, 0.01);
  turn("tool.pen", 3);
  wait(1.5);
  EXPECT_FALSE(sample());
  restart();
  EXPECT_NEAR(Engine_GetSize(), wide, 0.01);
}
