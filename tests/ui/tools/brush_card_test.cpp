#include "ui/tools/brushes/brush_card.h"

#include "tests/ui/tools/tool_screen.h"
#include "ui/common/geometry.h"
#include "ui/tools/brushes/brush_size_box.h"

namespace {
using Card = QuilloraPopupSettingsViewController;
constexpr QPointF kTextureSwitch(66, 454), kBlendingSwitch(274, 454);  // in the card

struct BrushCard : testing::Test {
  void SetUp() override {
    const float white[]{1, 1, 1, 1};
    Engine_SetPaper({}, white, "grains/Paper 11 smooth.grain.pvr", "grains/Paper 11 smooth.grey.pvr", {}, 0);
    screen.drawingColor = {0.8f, 0.2f, 0.1f, 1};
    screen.loadPreset("pencil.01");
    screen.show(*card, {300, 100});
  }
  HorizontalLinearSlider& slider(Card::SliderTag tag) { return *card->view().viewWithTag<HorizontalLinearSlider>(tag); }
  bool isUsable(Card::SliderTag tag) { return slider(tag).superview()->userInteractionEnabled(); }
  QString valueText(Card::SliderTag tag) {
    return dynamic_cast<Label&>(*slider(tag).superview()->subviews()[1]).text().plain();
  }
  void slide(Card::SliderTag tag, double value) {
    auto& moved = slider(tag);
    const QPointF way((value - moved.value()) * (moved.width() - 2 * moved.handleRadius), 0);
    const QPointF handle = moved.convertPointToView(moved.handlePosition(), nullptr);
    screen.stage.drag({handle, handle + way}, 0.02);
  }
  void tap(QPointF point) { screen.stage.tap(card->view().convertPointToView(point, nullptr)); }
  QImage sample() {
    card->view().layoutIfNeeded();
    return viewWithKindOfClass<QuilloraPopupSettingsPreviewView>(card->view())->image().pixels;
  }
  BrushRecord stored() { return QuilloraSettings::sharedSettings()->record(screen.preset.path()); }

  ToolScreen screen;
  Ref<Card> card = make<Card>();
};
}  // namespace

TEST_F(BrushCard, SlidersAndStoreFollowEachOther) {
  QuilloraSettings::sharedSettings()->set({.opacity = 0, .texture = 0.25f, .contrast = 0.4f}, screen.preset.path());
  EXPECT_EQ(valueText(Card::Opacity), "1%");
  EXPECT_EQ(valueText(Card::Texture), "75%");
  EXPECT_EQ(valueText(Card::Contrast), "40%");

  slide(Card::Size, 1);
  EXPECT_EQ(valueText(Card::Size), "12.0");
  slide(Card::Texture, 0.1);
  EXPECT_NEAR(stored().texture, 0.9, 0.001);
  const QVariantList kept = screen.stage.app().defaults.value("Settings").toMap()["xmls/pencil.01.xml"].toList();
  EXPECT_EQ(kept.value(1).toFloat(), 1) << "the end of a drag keeps it";

  tap(kTextureSwitch);
  slide(Card::Texture, 0.8);
  EXPECT_NEAR(stored().texture, 0.9, 0.001) << "a texture that is off takes no touches";

  screen.loadPreset("pixelator.01");
  EXPECT_EQ(valueText(Card::Size), "8.0");
  EXPECT_EQ(Engine_GetSize(), 8);
}

TEST_F(BrushCard, EveryControlChangesTheSampleOrIsDimmed) {
  QSet<QString> presets;
  for (const TipsGroup& group : QuilloraBrushSizeBoxViewController::presets())
    for (const QString& entry : group.entries)
      if (tipKind(entry) == TipKind::Preset && entry != "cutter.xml") presets << entry;
  ASSERT_GT(presets.size(), 40);
  for (const QString& file : presets) {
    SCOPED_TRACE(file.toStdString());
    screen.loadPreset(PresetName::fromFile(file).bare);
    const BrushRecord own = stored();
    const QImage usual = sample();
    ASSERT_FALSE(usual.isNull());
    const auto changes = [&](const BrushRecord& other) {
      QuilloraSettings::sharedSettings()->set(other, screen.preset.path());
      const bool changed = sample() != usual;
      QuilloraSettings::sharedSettings()->set(own, screen.preset.path());
      return changed;
    };
    for (const auto& [tag, setting] : {std::pair(Card::Opacity, &BrushRecord::opacity),
                                       {Card::Size, &BrushRecord::size},
                                       {Card::Texture, &BrushRecord::texture},
                                       {Card::Contrast, &BrushRecord::contrast}}) {
      BrushRecord other = own;
      other.*setting += own.*setting < 0.5f ? 0.4f : -0.4f;
      const bool changed = changes(other);
      EXPECT_EQ(changed, isUsable(tag)) << "slider " << tag;
    }
    BrushRecord other = own;
    other.textureEnabled = !own.textureEnabled;
    const bool hasTexture = changes(other);
    EXPECT_EQ(sample(), usual) << "the same settings give the same stroke: it doesn't flicker";
    tap(kTextureSwitch);
    EXPECT_EQ(stored().textureEnabled != own.textureEnabled, hasTexture);
  }
}

TEST_F(BrushCard, ColourBlendingIsSwitchedWherePaintMixes) {
  for (const auto& [preset, mixes] : {std::pair("pastel.01", true), {"pen.01", false}}) {
    screen.loadPreset(preset);
    tap(kBlendingSwitch);
    EXPECT_EQ(stored().colorBlending, !mixes) << preset;
  }
}

TEST_F(BrushCard, SamplesLeaveTheDrawingAlone) {
  screen.loadPreset("watercolor.01");
  screen.stage.drag({{20, 60}, {180, 60}});
  screen.pass();
  const QImage wet = screen.canvas->pixels();
  slide(Card::Size, 0.9);
  screen.pass();
  EXPECT_EQ(screen.canvas->pixels(), wet);
  EXPECT_TRUE(Engine_HasWetPaint());
  screen.undo();
  EXPECT_FALSE(Engine_CanUndo());
}

TEST_F(BrushCard, PaintOfThePapersColourIsSeen) {
  screen.drawingColor = {1, 1, 1, 1};
  screen.loadPreset("marker.01");
  const QImage shown = sample();
  EXPECT_GT(shown.pixelColor(shown.rect().center()).lightness(), shown.pixelColor(4, 4).lightness() + 30);
}
