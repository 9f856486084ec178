#pragma once
// The whole application on a device of its own. It can be left and started again. With PHOTOS=folder in the
// environment every step leaves a picture there.

#include <gtest/gtest.h>

#include "app/delegate.h"
#include "document/drawing/quillora_document.h"
#include "kit/controls/alert.h"
#include "screens/drawing/screen_layout.h"
#include "services/language_manager.h"
#include "tests/support/stage.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/common/geometry.h"

// For touches where a button is, or was: those that mean the button itself tap it by name.
inline const ScreenLayout kLayout = layoutScreen({});

struct ApplicationStage : testing::Test {
  QTemporaryDir home;
  std::unique_ptr<Stage> stage;
  Ref<DrawingPimmAppDelegate> delegate;
  int photos = 0;
  bool hints = false;
  Idiom idiom = Idiom::Tablet;
  bool tall = false;

  void start(double then = 1) {
    stage = std::make_unique<Stage>(StageSetup{.idiom = idiom, .home = home.path(), .hints = hints, .tall = tall});
    LanguageManager::setupCurrentLanguage();
    delegate = make<DrawingPimmAppDelegate>();
    delegate->applicationDidFinishLaunching(stage->window());
    stage->app().didBecomeActive();
    wait(then);
  }
  bool quit() {  // answers whether the window closed
    bool left = false;
    delegate->quit([&] { left = true; });
    wait(0.5);
    return left;
  }
  void end() {
    delegate = nullptr;
    stage.reset();
  }
  void restart() {
    ASSERT_TRUE(quit());
    end();
    start();
  }
  void TearDown() override { end(); }

  DrawingPimmViewController& screen() { return delegate->viewController(); }
  QuilloraEngineWrapper& bridge() { return QuilloraEngineWrapper::sharedInstance(); }
  Ref<QuilloraFileManager> store() { return screen().fileManager(); }
  int drawings() { return store()->numberOfDrawings(); }
  QImage canvas() {  // as the user sees it when the paint is dry
    bridge().dryIfNeeded();
    screen().quilloraView()->display();
    return screen().quilloraView()->pixels();
  }

  void wait(double seconds) { stage->wait(seconds); }
  void tap(double x, double y, double then = 0.6) {
    stage->tap(QPointF(x, y));
    wait(then);
  }
  QPointF moreMenuRow(const QString& title) {  // opens the menu
    tap("more", 0.3);
    for (Button* row : viewsWithKindOfClass<Button>(*viewWithKindOfClass<MoreMenu>(stage->root())))
      if (row->titleForState(Control::Normal).plain() == title)
        return row->convertPointToView(row->bounds().center(), nullptr);
    ADD_FAILURE() << "no row " << title.toStdString();
    return {};
  }
  void chooseInMoreMenu(const QString& title, double then = 1) {
    stage->tap(moreMenuRow(title));
    wait(then);
  }
  void tap(const char* name, double then = 0.6) {
    stage->tap(name);
    wait(then);
  }
  void paint(const QList<QPointF>& way) {
    stage->drag(way, 0.4);
    wait(0.5);
  }
  void pickColor(QPointF from) {  // also the paper's: the finger looks for it
    stage->down(from);
    wait(0.8);
    stage->move(from + QPointF(30, 0));
    wait(0.5);
    stage->up();
    wait(0.6);
  }
  void photo(const char* what) {
    const QString folder = qEnvironmentVariable("PHOTOS");
    if (!folder.isEmpty()) stage->photo(QString("%1/%2 %3.png").arg(folder).arg(++photos, 2, 10, QChar('0')).arg(what));
  }
  QString question() {  // what an alert says
    QStringList texts;
    std::function<void(View&)> read = [&](View& view) {
      if (auto* label = dynamic_cast<Label*>(&view)) texts << label->text().plain();
      for (auto& child : view.subviews()) read(*child);
    };
    const auto& all = stage->root().subviews();
    if (all.size() > 1) read(*all.last());
    return texts.join('|');
  }
};
