// Chosen today, there tomorrow: what is remembered is read from the disk by the next start.

#include "app/main_window.h"
#include "tests/app/application_stage.h"
#include "ui/common/tools.h"

namespace {
using PresetBox = QuilloraBrushSizeBoxViewController;

struct Choice {
  QString name;
  std::function<void()> choose;
  std::function<QVariant()> read;
};

struct NextDay : ApplicationStage {
  std::unique_ptr<MainWindow> window;

  void begin() {
    start();
    app().defaults.set("QuilloraInfoDisplayColorMix", true);
    wait(0.3);
    window = std::make_unique<MainWindow>(stage->window());
  }
  void leave() {
    window.reset();
    end();
  }
  void TearDown() override { leave(); }

  void press(const QString& name) {
    stage->tap(name);
    wait(0.4);
  }
  void tapInBox(int tag) {
    for (Button* button : viewsWithKindOfClass<Button>(PresetBox::currentBox()->view()))
      if (button->tag() == tag) return stage->tap(*button), wait(0.4);
    FAIL() << "no button " << tag;
  }
  void takeUp(const QString& tool) {
    if (!delegate->boxes().presetBoxes.at(tool)->offers(currentPresetName())) press("tool." + tool);
  }
  Choice presetOf(const QString& tool) {
    return {.name = tool,
            .choose =
                [=, this] {
                  takeUp(tool);
                  press("tool." + tool);
                  const QStringList entries = PresetBox::presets()[tool].entries;
                  qsizetype last = entries.size() - 1;
                  while (tipKind(entries[last]) != TipKind::Preset) --last;
                  tapInBox(int(last));
                },
            .read =
                [=, this] {
                  takeUp(tool);
                  return screen().currentPreset().bare;
                }};
  }
  Choice colorOf(const char* end, int which, int index) {
    return {.name = end,
            .choose = [=, this] { press(end), tapInBox(index); },
            .read = [=, this] { return *screen().mixingColor(which); }};
  }
};
}  // namespace

TEST_F(NextDay, WhatWasChosenIsThere) {
  QList<Choice> choices;
  for (const Tool& tool : kTray)
    if (tool.box == Tool::Box::Presets) choices << presetOf(tool.key);
  choices << colorOf("mix.color0", 0, 4) << colorOf("mix.color1", 1, 9);
  choices << Choice{"the mix", [&] { press("mix"); }, [&] { return opaqueColor(screen().color()); }};
  choices << Choice{"the window, maximised", [&] { window->setWindowStates(Qt::WindowMaximized); },
                    [&] { return bool(window->windowStates() & Qt::WindowMaximized); }};
  const auto read = [&] {
    QVariantList values;
    for (const Choice& choice : choices) values << choice.read();
    return values;
  };
  begin();
  const QVariantList before = read();
  const QRect place(40, 60, 700, 500);
  window->setGeometry(place);
  wait(2);
  for (const Choice& choice : choices) choice.choose();
  const QVariantList chosen = read();
  wait(2);
  leave();  // without a farewell

  begin();
  const QVariantList there = read();
  for (qsizetype i = 0; i < choices.size(); ++i) {
    EXPECT_NE(chosen[i], before[i]) << choices[i].name.toStdString();
    EXPECT_EQ(there[i], chosen[i]) << choices[i].name.toStdString();
  }
  EXPECT_EQ(window->geometry(), place) << "where it goes when it is made smaller again";
}
