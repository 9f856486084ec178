#include <gtest/gtest.h>

#include "tests/support/stage.h"
#include "ui/common/tools.h"
#include "ui/tools/box_system.h"
#include "ui/tools/brushes/brush_settings.h"
#include "ui/tools/brushes/brush_size_box.h"
#include "ui/tools/brushes/preset_tip.h"
#include "ui/tools/brushes/tips_table.h"

TEST(TipsTable, GroupsEntriesAndDefaults) {
  const TipsTable tips = parseTips(
      "lost\tlost.xml\n"  // its group is replaced below
      "pencil\tpencil.01.xml\t1\r\n"
      "\tpencil.02.xml\t2\r\n"
      "\tpencil.03.xml\t1\r\n"
      "\tempty\n"
      "lost\tfound.xml\n");
  EXPECT_EQ(tips["pencil"].entries, (QStringList{"pencil.01.xml", "pencil.02.xml", "pencil.03.xml", "empty"}));
  EXPECT_EQ(tips["pencil"].standard, "pencil.02.xml");
  EXPECT_EQ(tips["lost"].entries, QStringList{"found.xml"});

  const TipsLayout layout = layoutTips({"a.xml", "empty", "separator", "help"});
  EXPECT_EQ(layout.emptyOffset, 40);
  EXPECT_EQ(layout.height, 7 + 40 + 34 + 15 + 40);
  EXPECT_EQ(layoutTips({}).height, 7);
  EXPECT_EQ(layoutTips({"help", "empty", "a.xml"}, false).height, 7 + 40 + 34) << "a preset that isn't shown";

  EXPECT_EQ(preselectedTip({{"empty", "a.xml", "b.xml"}, "b.xml"}, 7), 2) << "the first place holds no preset";
  EXPECT_EQ(preselectedTip({{"empty", "a.xml", "b.xml"}, ""}, {}), 1) << "none is marked";
}

TEST(PresetFile, FactorsThatAreMissingOrNoNumbersAreAbsent) {
  QXmlStreamReader xml(R"(<Preset layerLowWidth="0.5" layerHighWidth="nan" layerHighOpacity="2"/>)");
  xml.readNextStartElement();
  const QuilloraPresetXMLParserDelegate read(xml.attributes());
  EXPECT_EQ((QList{read.layerLowWidth, read.layerHighWidth, read.layerLowOpacity, read.layerHighOpacity}),
            (QList{0.5, -1.0, -1.0, 2.0}));
}

TEST(PresetBox, ShowsThePresetsOfTheToolWhoseKeyItIsGiven) {
  Stage stage;
  auto box = make<QuilloraBrushSizeBoxViewController>("pencil");
  QuilloraBrushSizeBoxViewController::pushBox(box, stage.root(), {54, 100}, 0, {}, true);
  box->setCurrentKey("eraser");
  stage.step(0.5);
  EXPECT_TRUE(stage.root().subviews().isEmpty());
  EXPECT_EQ(box->currentPreset(), "eraser.03.xml");
  box->setCurrentKey("no tool");
  EXPECT_EQ(box->view().frame().size(), QSizeF(54, 7));
  EXPECT_TRUE(box->view().subviews().isEmpty());
}

// The brush card shows the button of the tool whose preset it sets.
TEST(PresetBox, OffersPresetsThatTheTableOfToolsKnowsAsTheirs) {
  Stage stage;
  for (const Tool& tool : kTray)
    for (const QString& entry : QuilloraBrushSizeBoxViewController::presets()[tool.key].entries) {
      if (tipKind(entry) != TipKind::Preset) continue;
      const Tool& row = toolOf(PresetName::fromFile(entry));
      EXPECT_STREQ(row.offeredBy ? row.offeredBy : row.key, tool.key) << entry.toStdString();
    }
}

TEST(Pixelator, CellsKeepTheirWidthThroughTheSettings) {
  for (float width : {0.5f, 1.f, 2.f, 4.f, 8.f, 16.f, 32.f, 64.f})
    EXPECT_EQ(pixelWidthOfSize(sizeOfPixelWidth(width)), width);
}

namespace {
struct TestBox : DrawingPimmBoxSystemViewController {
  TestBox() {
    iPad_frame = {0, 100, 54, 200};
    animationData = {0.2, 0.2, {-110, 0}, {-190, 0}};
  }
  void loadView() override { setView(make<View>(iPad_frame)); }
  void boxDidAppear() override { log += "+"; }
  void boxDidDisappear() override { log += "-"; }
  QString log;
};
}  // namespace

TEST(BoxSystem, OneBoxAtATimeAndNoTapIsLost) {
  Stage stage;
  View& host = stage.root();
  auto first = make<TestBox>(), second = make<TestBox>();
  using Box = DrawingPimmBoxSystemViewController;
  Box::pushBox(first, host, 0, {}, true);
  EXPECT_EQ(Box::currentBox(), first.get());
  stage.step(0.05);  // still sliding in
  Box::pushBox(second, host, 0, {}, true);
  EXPECT_EQ(Box::currentBox(), second.get());
  EXPECT_EQ(first->log, "+") << "it leaves while the other one comes";
  stage.step(0.5);
  EXPECT_EQ(first->log, "+-");
  EXPECT_EQ(first->view().superview(), nullptr);
  EXPECT_EQ(second->view().frame(), second->iPad_frame);

  Box::popCurrentBoxAnimated(true);
  stage.step(0.05);
  Box::pushBox(second, host, 0, {}, true);  // called back on its way out
  stage.step(0.5);
  EXPECT_EQ(second->view().frame(), second->iPad_frame);

  Box::addFixedBoxInArray(second, host, 0, {});
  Box::popCurrentBoxAnimated(false);
  EXPECT_EQ(second->view().superview(), &host) << "a pinned box stays";
  Box::removeFixedBoxOfArray(second.get(), true);
  EXPECT_EQ(Box::currentBox(), second.get()) << "the next tap elsewhere closes it";
  Box::popCurrentBoxAnimated(true);
  stage.step(0.5);
  EXPECT_EQ(second->view().superview(), nullptr);
  EXPECT_EQ(second->log, "+-+-");

  Box::pushBox(first, host, 0, {}, true);
  Box::removeCurrentBoxFromSuperview();
  EXPECT_EQ(first->log, "+-+-") << "at once";
  EXPECT_EQ(Box::currentBox(), nullptr);
}

TEST(PresetFile, TheSoundsAndPatternsThatItNamesAreShipped) {
  Stage stage;
  for (const TipsGroup& group : QuilloraBrushSizeBoxViewController::presets())
    for (const QString& entry : group.entries)
      if (const auto sounds = attributesOfElement("xmls/" + entry, u"SoundEngine")) {
        for (const QString& name : QuilloraSoundsXMLParserDelegate(*sounds).files())
          EXPECT_FALSE(app().bundle.path(name, {}, "sounds").isEmpty()) << name.toStdString();
      }
  const QString pattern = attributesOfPreset({"marker.pattern"})->value("layerGrain1").toString();
  const QuilloraPatternPreviewXMLParserDelegate preview(attributesOfElement(pattern, u"Image").value());
  EXPECT_FALSE(preview.image.isNull() || preview.size.isEmpty());
}
