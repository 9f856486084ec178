#include "ui/tools/brush_settings.h"

#include <QTemporaryDir>

#include "tests/tools/tool_screen.h"
#include "ui/tools/brush_size_box.h"

namespace {
using Box = QuilloraBrushSizeBoxViewController;

Ref<Box> boxOf(const QString& tool, ToolScreen& screen) {
  auto box = make<Box>(tool);
  box->updater = Delegate<DrawingPimmSettingsUpdater>(&screen);
  return box;
}
BrushRecord settingsNow() { return QuilloraSettings::sharedSettings()->record(QuilloraSettings::currentKey().text); }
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
    QuilloraSettings::sharedSettings()->set(broad, QuilloraSettings::currentKey().text);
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

TEST(PresetBox, InkBlendingStaysWithItsTool) {
  QTemporaryDir home;
  {
    ToolScreen screen(home.path());
    auto marker = boxOf("marker", screen), pen = boxOf("pen", screen), eraser = boxOf("eraser", screen);
    pen->selectAtOpening();
    screen.compositeLayersWithMode(5);  // as the brush settings do
    EXPECT_TRUE(pen->isMultiplyEnable());
    marker->selectAtOpening();
    marker->setMultiply(false);
    eraser->selectAtOpening();
    screen.compositeLayersWithMode(5);
    EXPECT_FALSE(eraser->isMultiplyEnable());
  }
  ToolScreen screen(home.path());
  for (auto [tool, mode] : {std::pair("pen", 5), std::pair("marker", 0), std::pair("watercolor", 5)}) {
    boxOf(tool, screen)->selectAtOpening();
    EXPECT_EQ(QuilloraSettings::sharedSettings()->compositingMode(), mode) << tool;
  }
}
