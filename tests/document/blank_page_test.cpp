// A new page that is left at once goes; one on which anything was done stays.

#include <QFile>
#include <QFileInfo>

#include "document/drawing/current_paper.h"
#include "tests/document/store_fixture.h"

namespace {

const struct {
  const char* what;
  std::function<void(StoreFixture&)> act;
  bool stays = true;
} cases[] = {
    {"nothing", [](auto&) {}, false},
    {"saved again", [](auto& s) { s.save(); }, false},
    {"a stroke", [](auto& s) { s.paint(1, 7); }},
    {"a stroke that was saved", [](auto& s) { s.paint(1, 7), s.save(); }},
    {"one that can't be undone", [](auto& s) { s.paint(1, 7), drawingOnCanvas().stackedEvents = 0, s.save(); }},
    {"a paper",
     [](auto&) {
       CurrentPaper::shared().choose({"canvas.paper.png", {1, 0, 0, 1}});
     }},
    {"a palette", [](auto&) { ColorPalettes::shared().currentColors() = {QColor(1, 2, 3)}; }},
    {"a layer", [](auto&) { configureNumberOfLayers(3); }},
    {"turned", [](auto& s) { s.store->rotateElementAtIndex(s.store->currentDrawingIndex(), Orientation::Clockwise); }},
    {"somebody's file in it",
     [](auto&) {
       const QString folder = QuilloraDocument::currentDocument()->fileURL() + "/films";
       ASSERT_TRUE(QDir().mkpath(folder) && QFile(folder + "/film.mov").open(QIODevice::WriteOnly));
     }},
};

enum class Then { AnotherIsOpened, ANewOneIsStarted, TheProgramIsClosedAndStartedAgain };

TEST(BlankPage, StaysOnlyWhenSomethingWasDoneWithIt) {
  for (const auto& [what, act, stays] : cases)
    for (const Then then : {Then::AnotherIsOpened, Then::ANewOneIsStarted, Then::TheProgramIsClosedAndStartedAgain}) {
      SCOPED_TRACE(what + (", then " + std::to_string(int(then))));
      QTemporaryDir home;
      auto s = std::make_optional<StoreFixture>(home.path());
      const QString other = s->drawing(1);
      ASSERT_TRUE(s->startNew() && s->save());
      const QString page = QuilloraDocument::currentDocument()->fileURL();
      ASSERT_TRUE(QFileInfo::exists(page)) << "the gallery shows it as long as it is on the canvas";
      act(*s);
      s->settle();
      const auto open = [&](const QString& drawing) {
        return s->open(s->store->drawingsFolderAtIndex(0)->getIndexOfFile(drawing));
      };
      if (then == Then::TheProgramIsClosedAndStartedAgain) {
        ASSERT_TRUE(s->save());
        s.reset();
        s.emplace(home.path());
        ASSERT_TRUE(open(page));
      }
      ASSERT_TRUE(then == Then::ANewOneIsStarted ? s->startNew() : open(other));
      EXPECT_EQ(QFileInfo::exists(page), stays);
      EXPECT_EQ(s->store->numberOfDrawings(), 1 + stays);
    }
}

}  // namespace
