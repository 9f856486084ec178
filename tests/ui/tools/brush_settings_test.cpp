#include "ui/tools/brushes/brush_settings.h"

#include <QTemporaryDir>

#include "tests/ui/tools/tool_screen.h"
#include "ui/tools/brushes/brush_size_box.h"

namespace {
using Box = QuilloraBrushSizeBoxViewController;

Ref<Box> boxOf(const QString& tool, ToolScreen& screen) {
  auto box = make<Box>(tool);
  box->updater = Delegate<DrawingPimmSettingsUpdater>(&screen);
  return box;
}
BrushRecord settingsNow() { return QuilloraSettings::sharedSettings()->record(QuilloraSettings::presetIsFill().text); }
}  // namespace

TEST(BrushSettings, BelongToTheirPresetAndSurviveARestart) {
  const BrushRecord broad{.opacity = 0.25f,
                          .size = 0.75f,
                          .texture = 0.5f,
                          .contrast = 0.125f,
                          .colorBlending = false,
                          .textureEnabled = false};
  QTemporaryDir home;
  {
    ToolScreen screen(home.path());
    screen.loadPreset("marker.02");
    const float usual = Engine_GetSize();
    QuilloraSettings::sharedSettings()->set(broad, QuilloraSettings::presetIsFill().text);
    const float wide = Engine_GetSize();
    EXPECT_NE(wide, usual);
    screen.loadPreset("pencil.01");
    EXPECT_NE(settingsNow(), broad);
    screen.loadPreset("marker.02");
    EXPECT_EQ(settingsNow(), broad);
    EXPECT_EQ(Engine_GetSize(), wide);
  }
  ToolScreen screen(home.path());
  screen.loadPreset("marker.02");
  EXPECT_EQ(settingsNow(), broad);
}

TEST(BrushSettings, AFailedLoadIsNotRemembered) {
  ToolScreen screen;
  screen.loadPreset("there is no such brush");
  EXPECT_FALSE(screen.stage.app().defaults.value("Settings").toMap().contains(screen.preset.path()));
}

TEST(BrushSettings, WhatIsMissingOrUnsoundInTheStoreTakesItsDefault) {
  const struct {
    const char* name;
    double version;
    QVariantList stored;
    BrushRecord read;
  } cases[] = {{"another version", 1, {0.25, 0.75}, {}},
               {"one value", 2, {0.25}, {}},
               {"an old record", 2, {0.25, 0.75, 0.5}, {.opacity = 0.25f, .size = 0.75f, .texture = 0.5f}},
               {"no numbers", 2, {NAN, "wide", -4, 9}, {.texture = 0}}};
  for (const auto& c : cases) {
    Stage stage;
    stage.app().defaults.set("SettingsVersion", c.version);
    stage.app().defaults.set("Settings", QVariantMap{{"xmls/pen.01.xml", c.stored}});
    EXPECT_EQ(QuilloraSettings::sharedSettings()->record("xmls/pen.01.xml"), c.read) << c.name;
  }
}

TEST(BrushSettings, ALockedLayerAndTheErasingBarChangeNoBrush) {
  const auto contrasts = [](const std::function<void(bool)>& hinder) {
    ToolScreen screen;
    QMap<QString, std::pair<float, float>> all;  // as it is first taken up, and as it is set meanwhile
    for (const auto& box : Box::presets())
      for (const QString& file : box.entries) {
        if (!file.endsWith(".xml")) continue;
        hinder(true);
        screen.loadPreset(PresetName::fromFile(file).bare);
        hinder(true);  // a loaded brush paints
        BrushRecord record = settingsNow();
        const float own = record.contrast;
        record.contrast = 0.625f;
        QuilloraSettings::sharedSettings()->set(record, screen.preset.path());
        hinder(false);
        all[file] = {own, Engine_GetContrast()};
      }
    return all;
  };
  const auto usual = contrasts([](bool) {});
  EXPECT_GT(usual.size(), 30);
  EXPECT_EQ(contrasts([](bool on) { Engine_SetLayerAlphaLocked(Engine_GetCurrentLayerIndex(), on); }), usual);
  EXPECT_EQ(contrasts([](bool on) { Engine_SetEraseMode(on); }), usual);
}

TEST(BrushSettings, AContrastThatWasLostComesBackOnce) {
  const QVariantMap stored{{"xmls/watercolor.01.xml", QVariantList{0.25, 0.75, 0.5, 0.0}},
                           {"xmls/ink.05.xml", QVariantList{0.25, 0.75, 0.5, 0.125}},
                           {"xmls/pencil.01.xml", QVariantList{0.25, 0.75, 0.5, 0.0}}};
  QTemporaryDir home;
  const auto contrasts = [] {
    const auto settings = QuilloraSettings::sharedSettings();
    return std::array{settings->contrastForPreset("xmls/watercolor.01.xml"),
                      settings->contrastForPreset("xmls/ink.05.xml"),
                      settings->contrastForPreset("xmls/pencil.01.xml")};
  };
  {
    ToolScreen screen(home.path());
    screen.stage.app().defaults.set("SettingsVersion", 2.0);
    screen.stage.app().defaults.set("Settings", stored);
    EXPECT_EQ(contrasts(), (std::array{0.45f, 0.125f, 0.0f}));
    screen.loadPreset("watercolor.01");
    BrushRecord record = settingsNow();
    record.contrast = 0;
    QuilloraSettings::sharedSettings()->set(record, screen.preset.path());
    QuilloraSettings::sharedSettings()->synchronize();
  }
  ToolScreen screen(home.path());
  EXPECT_EQ(contrasts(), (std::array{0.0f, 0.125f, 0.0f})) << "now it is wanted";
}

TEST(BrushSettings, OfAFillBelongToItsGrain) {
  ToolScreen screen;
  FillSettings& filling = screen.canvas->filling;
  const auto takeUp = [&](const QString& grain) {
    filling.grains = {grain};
    screen.loadPreset("pen.01");
    screen.loadPreset("fill");
  };
  const auto resize = [](float size) {
    QuilloraSettings::sharedSettings()->set({.size = size}, QuilloraSettings::presetIsFill().text);
  };
  takeUp("hatch.g.xml");
  resize(0.25f);
  takeUp("hatch.i.xml");
  resize(1);
  takeUp("hatch.g.xml");
  EXPECT_EQ(filling.scale, 0.25f);
}

TEST(PresetBox, ANewPresetWearsItsBadgeUntilItIsTried) {
  ToolScreen screen;
  const int place = Box::presets()["marker"].entries.indexOf("marker.stipple.01.xml");
  auto box = boxOf("marker", screen);
  screen.show(*box, {300, 100});
  EXPECT_TRUE(box->view().viewWithTag(~place));
  screen.stage.tap(*box->view().viewWithTag(place));
  EXPECT_EQ(screen.preset.bare, "marker.stipple.01");
  EXPECT_FALSE(box->view().viewWithTag(~place));
  EXPECT_FALSE(boxOf("marker", screen)->view().viewWithTag(~place));
}

TEST(PresetBox, StartsWithTheStoredPresetOrASoundOne) {
  ToolScreen any;
  const QStringList marker = Box::presets()["marker"].entries;
  const QString standard = Box::presets()["marker"].standard;
  const struct {
    const char* name;
    QVariant stored;
    QString preset;
  } cases[] = {{"nothing stored", {}, standard},   {"second preset", 1, marker[1]},
               {"below the list", -3, marker[0]},  {"beyond the list", 99, marker[0]},
               {"no number", "pencil", marker[0]}, {"a slot without a preset", marker.indexOf("settings"), standard}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ToolScreen screen;
    if (c.stored.isValid()) screen.stage.app().defaults.set("QuilloraCurrentTool.marker", c.stored);
    auto box = boxOf("marker", screen);
    box->preselectBrushWithoutPushingBox({});
    EXPECT_EQ(screen.preset.file(), c.preset);
  }
}

TEST(PresetBox, TheNextDayBeginsWithTheLastPresetThatCouldBeRead) {
  QTemporaryDir home;
  {
    ToolScreen screen(home.path());
    auto box = boxOf("marker", screen);
    screen.show(*box, {300, 100});
    const auto choose = [&](const char* entry) {
      screen.stage.tap(*box->view().viewWithTag(Box::presets()["marker"].entries.indexOf(entry)));
    };
    choose("marker.stipple.01.xml");
    screen.presetsCanBeRead = false;
    choose("marker.02.xml");
    EXPECT_EQ(box->currentPreset(), "marker.stipple.01.xml") << "what the box shows";
    EXPECT_FALSE(boxOf("pen", screen)->preselectBrushWithoutPushingBox({}));
  }
  ToolScreen screen(home.path());
  EXPECT_TRUE(boxOf("marker", screen)->preselectBrushWithoutPushingBox({}));
  EXPECT_EQ(screen.preset.bare, "marker.stipple.01");
}

TEST(PresetBox, InkBlendingStaysWithItsTool) {
  QTemporaryDir home;
  {
    ToolScreen screen(home.path());
    auto marker = boxOf("marker", screen), pen = boxOf("pen", screen), eraser = boxOf("eraser", screen);
    pen->selectAtOpening();
    screen.compositeLayersWithMode(ToolCompositing::Multiply);  // as the brush settings do
    EXPECT_TRUE(pen->isMultiplyEnable());
    marker->selectAtOpening();
    marker->setMultiply(false);
    eraser->selectAtOpening();
    screen.compositeLayersWithMode(ToolCompositing::Multiply);
    EXPECT_FALSE(eraser->isMultiplyEnable());
  }
  ToolScreen screen(home.path());
  for (auto [tool, mode] : {std::pair("pen", 5), std::pair("marker", 0), std::pair("watercolor", 5)}) {
    boxOf(tool, screen)->selectAtOpening();
    EXPECT_EQ(int(QuilloraSettings::sharedSettings()->compositingMode()), mode) << tool;
  }
}
