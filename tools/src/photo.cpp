// Photographs a screen of the program without a window.
// libraries: screens
#include <QApplication>
#include <QCommandLineParser>
#include <cstdio>

#include "tests/support/sample_drawings.h"
#include "tests/support/screens.h"

#include "services/logical_screen.h"

namespace {
int say(const QString& text) {
  std::fprintf(stderr, "%s\n", qPrintable(text));
  return 1;
}
}  // namespace

int main(int argc, char** argv) {
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);

  QCommandLineParser options;
  options.setApplicationDescription(
      "Photographs a screen: tools/photo SCREEN out.png [tap=gallery tap=500,300 escape return press=500,300,0.8 "
      "drag=100,100,300,200 "
      "pinch=500,400,300,100 pen=100,100,0.2,300,200,0.9 wait=0.5 down=100,100 move=100,300 up photo=between.png "
      "resize=1280x800 pick=answer-to-file-dialog.png open=handed-over.psd ...]\nScreens: " +
      screenNames().join(", "));
  const QCommandLineOption device("device", "tablet, phone or tall-phone", "kind", "tablet");
  const QCommandLineOption window("window", "The screen has the shape of a window of this size, such as 1920x1080.",
                                  "size", "1024x768");
  const QCommandLineOption scale("scale", "Pixels a point.", "pixels", "2");
  const QCommandLineOption home("home", "Keeps its files in this folder: the next photograph goes on from there.",
                                "folder");
  const QCommandLineOption language("language", "Its texts in this language: en, fr, zh-Hant or zh-Hans.", "code",
                                    "en");
  const QCommandLineOption pictures("pictures", "The sample drawings show these, not the covers' paintings.",
                                    "a.png,b.png");
  const QCommandLineOption hints("hints", "Shows the hints that a newcomer gets.");
  options.addOptions({device, window, scale, home, language, pictures, hints});
  options.addHelpOption();
  options.process(application);
  QStringList words = options.positionalArguments();
  if (words.size() < 2) return say(options.helpText());

  const QString kind = options.value(device);
  if (!QStringList{"tablet", "phone", "tall-phone"}.contains(kind)) return say(options.helpText());

  Stage stage({.idiom = kind == "tablet" ? Idiom::Tablet : Idiom::Phone,
               .scale = options.value(scale).toDouble(),
               .home = options.value(home),
               .hints = options.isSet(hints),
               .tall = kind == "tall-phone"});
  logicalScreen().takeShapeOf(windowSize(options.value(window)));
  if (options.isSet(pictures)) stage.app().shared<SamplePictures>().files = options.value(pictures).split(',');
  stage.app().device.languages = {options.value(language)};
  stage.app().bundle.setLanguage(options.value(language));
  const QString screen = words.takeFirst(), file = words.takeFirst();
  try {
    if (!showScreen(screen, stage))
      return say("There is no screen \"" + screen + "\". There are: " + screenNames().join(", "));
  } catch (const std::runtime_error& error) {
    return say("This device doesn't get to \"" + screen + "\". " + error.what());
  }
  stage.settle();
  stage.step(1);
  for (auto& word : words)
    if (!play(stage, word))
      return say("\"" + word + "\" isn't known, or not within reach. tools/photo --help tells what is.");
  stage.settle();
  if (!stage.photo().save(file)) return say("\"" + file + "\" can't be written.");
  return 0;
}
