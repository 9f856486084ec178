#include "tests/support/screens.h"

#include <map>

#include "kit/overlay.h"
#include "services/logical_screen.h"
#include "tests/support/recorded_desktop.h"

namespace {
std::map<QString, std::function<void(Stage&)>>& screens() {
  static std::map<QString, std::function<void(Stage&)>> all;
  return all;
}
std::map<QString, std::function<void(Stage&, const QString&)>>& words() {
  static std::map<QString, std::function<void(Stage&, const QString&)>> all;
  return all;
}

}  // namespace

void addWord(const QString& name, std::function<void(Stage&, const QString&)> act) { words()[name] = std::move(act); }

void addScreen(const QString& name, std::function<void(Stage&)> show) { screens()[name] = std::move(show); }

QStringList screenNames() {
  QStringList names;
  for (auto& [name, show] : screens()) names.append(name);
  return names;
}

bool showScreen(const QString& name, Stage& stage) {
  const auto found = screens().find(name);
  if (found == screens().end()) return false;
  found->second(stage);
  return true;
}

QSizeF windowSize(const QString& text) { return {text.section('x', 0, 0).toDouble(), text.section('x', 1).toDouble()}; }

bool play(Stage& stage, const QString& word) {
  const QString what = word.section('=', 0, 0);
  QList<double> n;
  for (auto& number : word.section('=', 1).split(',')) n.append(number.toDouble());
  if (what == "wait")
    stage.wait(n[0]);
  else if (what == "resize")
    logicalScreen().takeShapeOf(windowSize(word.section('=', 1)));
  else if (what == "tap" && n.size() == 2)
    stage.tap(QPointF(n[0], n[1]));
  else if (what == "tap" && stage.find(word.section('=', 1))) {
    stage.tap(word.section('=', 1));
    stage.wait(1);
  } else if (word == "escape")
    cancelTopOverlay();
  else if (word == "return")
    confirmTopOverlay();
  else if (what == "down" && n.size() == 2)
    stage.down({n[0], n[1]});
  else if (what == "move" && n.size() == 2)
    stage.move({n[0], n[1]});
  else if (what == "up")
    stage.up();
  else if (words().contains(what))
    words()[what](stage, word.section('=', 1));
  else if (what == "pick")
    stage.desktop().pick(word.section('=', 1));
  else if (what == "photo")
    stage.photo(word.section('=', 1));
  else if (what == "press" && n.size() == 3)
    stage.press({n[0], n[1]}, n[2]);
  else if (what == "pinch" && (n.size() == 4 || n.size() == 5))
    stage.pinch({n[0], n[1]}, n[2], n[3], n.value(4) * M_PI / 180);
  else if (what == "drag" && n.size() >= 4 && n.size() % 2 == 0) {
    QList<QPointF> way;
    for (int i = 0; i < n.size(); i += 2) way.append({n[i], n[i + 1]});
    stage.drag(way);
  } else if (what == "pen" && n.size() >= 6 && n.size() % 3 == 0) {
    QList<Stage::PenPoint> way;
    for (int i = 0; i < n.size(); i += 3) way.append({{n[i], n[i + 1]}, n[i + 2]});
    stage.pen(way);
  } else {
    return false;
  }
  return true;
}
