// Somebody who tries whatever is on the screen, in any order and without waiting for it to come to rest. Each thing
// that takes touches is as likely as any other, however small it is, so that the way leads deep into every screen.
// WANDER=100,50 in the environment goes 50 other ways on each device, from number 100 on; best with the sanitizers.

#include <QPainter>
#include <random>

#include "document/engine_images.h"
#include "document/package/package.h"
#include "tests/app/application_stage.h"
#include "tests/support/sample_drawings.h"
#include "tests/support/screens.h"

namespace {

class Wanderer {
 public:
  explicit Wanderer(unsigned seed) : chance_(seed) {}

  // What to do next, in the words of tools/photo.
  QString nextMove(View& root) {
    const QList<QPoint> places = onePlaceOnEachView(root);
    const QString at = text(places[below(int(places.size()))]);
    const QString to = text(below(2) ? places[below(int(places.size()))] : anywhere(root));
    switch (below(12)) {
      case 0:
      case 1:
        return "drag=" + at + ',' + to;
      case 2:
        return "press=" + at + ",0.8";
      case 3:
        return "down=" + at + " wait=0.7 move=" + to + " up";
      case 4:
        return QString("pinch=%1,%2,%3,%4").arg(at).arg(30 + below(250)).arg(30 + below(400)).arg(below(3) * 50);
      default:
        return "tap=" + at;
    }
  }
  QString nextPause() { return QString("wait=%1").arg(std::array{0.02, 0.1, 0.3, 0.7, 0.7}[size_t(below(5))]); }

 private:
  int below(int count) { return int(chance_() % unsigned(count)); }
  QPoint anywhere(const View& root) { return {below(int(root.width())), below(int(root.height()))}; }
  static QString text(QPoint point) { return QString("%1,%2").arg(point.x()).arg(point.y()); }

  QList<QPoint> onePlaceOnEachView(View& root) {
    constexpr int kStep = 16;
    root.layoutIfNeeded();
    QList<const View*> views;
    QList<QList<QPoint>> hits;
    for (int y = below(kStep); y < root.height(); y += kStep)
      for (int x = below(kStep); x < root.width(); x += kStep) {
        const View* view = root.hitTest(QPointF(x, y));
        if (!views.contains(view)) views.append(view), hits.emplace_back();
        hits[views.indexOf(view)].append({x, y});
      }
    QList<QPoint> places;
    for (const QList<QPoint>& points : hits) places.append(points[below(int(points.size()))]);
    return places;
  }

  std::mt19937 chance_;
};

struct Way {
  QString device;  // as tools/photo names it
  int number;
  QString screen = {};  // where it begins, if not at the start of the application
  QString name() const {
    return QString("%1%2_%3").arg(screen.isEmpty() ? "" : screen + '_', device).arg(number).replace('-', '_');
  }
};
void PrintTo(const Way& way, std::ostream* out) { *out << way.name().toStdString(); }

struct Wander : ApplicationStage, testing::WithParamInterface<Way> {
  QStringList journal;
  QImage shown;  // kept up to date as a window is: only what changed is painted again

  void SetUp() override {
    idiom = GetParam().device == "tablet" ? Idiom::Tablet : Idiom::Phone;
    tall = GetParam().device == "tall-phone";
    hints = GetParam().number % 2;  // half of them are newcomers
    Stage yesterday({.idiom = idiom, .home = home.path(), .tall = tall});
    const QSize page = idiom == Idiom::Phone ? QSize(160, 284) : QSize(256, 192);
    addSampleFolder("Studies", "pattern__2", 4, page);
    addSampleFolder("Travels", "color__4", 1, page);
    yesterday.app().defaults.set("QuilloraInfoDisplayTrashFolder", true);  // hidden, so that nobody empties it
  }
  void TearDown() override {
    if (HasFailure() && stage) {
      const QString name = "wander-" + GetParam().name();
      shown.save(name + "-shown.png");
      stage->photo(name + "-fresh.png");
      std::cerr << "See " << name.toStdString() << "-*.png, after: " << journal.join(' ').toStdString() << '\n';
    }
    ApplicationStage::TearDown();
  }

  void act(const QString& words) {
    journal << words;
    for (const QString& word : words.split(' ')) ASSERT_TRUE(play(*stage, word));
    const QList<QRect> changes = stage->window().changes(shown.size());
    QPainter painter(&shown);
    for (const QRect& change : changes) stage->window().paint(painter, shown.size(), change);
  }
  static int differentPixels(const QImage& a, const QImage& b) {
    constexpr int kRounding = 8;
    int count = std::abs(a.width() - b.width()) + std::abs(a.height() - b.height());
    for (int y = 0; count == 0 && y < a.height(); ++y)
      for (int x = 0; x < a.width(); ++x) count += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y))) > kRounding;
    return count;
  }
  int stalePixels() { return differentPixels(stage->photo(), shown); }
  int drawnPackages() {  // a blank page goes when it is left
    const auto entries = app().files.list(app().files.documents, true);
    return int(std::ranges::count_if(entries, [](const Files::Entry& entry) {
      return entry.name.endsWith(".qlk") && readPackageProperties(entry.path).value("DocumentStrokeCounter", 1) != 0;
    }));
  }
  bool anythingAnswers() {
    const std::function<bool(View&)> answers = [&](View& view) {
      const bool listens = dynamic_cast<Control*>(&view) || !view.gestureRecognizers().isEmpty();
      const View* hit = stage->root().hitTest(view.convertPointToView(view.bounds().center(), nullptr));
      if (listens && hit && hit->isDescendantOfView(&view)) return true;
      return std::ranges::any_of(view.subviews(), [&](const Ref<View>& child) { return answers(*child); });
    };
    return stage->window().userInteractionEnabled() && answers(stage->root());
  }
};

TEST_P(Wander, LeavesEverythingInOrder) {
  start();
  shown = stage->photo();
  Wanderer wanderer{unsigned(GetParam().number)};
  int kept = drawnPackages();
  for (int rest = 0; rest < 8; ++rest) {
    for (int move = 0; move < 20; ++move) act(wanderer.nextMove(stage->root()) + ' ' + wanderer.nextPause());
    act("wait=3");
    photo(qPrintable(GetParam().name()));
    ASSERT_EQ(stalePixels(), 0);
    ASSERT_TRUE(anythingAnswers());
    ASSERT_FALSE(screen().isCanvasBusy());
    ASSERT_TRUE(store()->isReady());
    ASSERT_TRUE(drawnPackages() >= kept || idiom == Idiom::Phone);  // it has no Trash
    kept = drawnPackages();
  }

  if (screen().isGalleryOnScreen()) return;                       // its drawing may be in the Trash by now
  if (QuilloraDocument::currentDocument()->coloringPage) return;  // the next start opens the last drawing
  ASSERT_TRUE(quit());
  const int layers = bridge().numberOfLayers();
  const QImage drawing = previewImage();
  end();
  start();
  EXPECT_EQ(bridge().numberOfLayers(), layers);
  EXPECT_EQ(differentPixels(previewImage(), drawing), 0) << "the drawing isn't as it was left";
}

auto ways() {
  std::vector<Way> ways;
  for (const auto& [device, usual] : {std::pair{"tablet", "1,4"}, {"phone", "1,2"}, {"tall-phone", "3,2"}}) {
    const QStringList asked = qEnvironmentVariable("WANDER", usual).split(',');
    for (int i = 0; i < asked.value(1, "1").toInt(); ++i) ways.push_back({device, asked[0].toInt() + i});
  }
  return testing::ValuesIn(ways);
}
INSTANTIATE_TEST_SUITE_P(Way, Wander, ways(), testing::PrintToStringParamName());

// Screens that lie too deep to be found by chance.
struct WanderFromScreen : Wander {
  void SetUp() override {
    idiom = GetParam().device == "tablet" ? Idiom::Tablet : Idiom::Phone;
    stage = std::make_unique<Stage>(StageSetup{.idiom = idiom, .hints = GetParam().number % 2 == 1});
  }
};

TEST_P(WanderFromScreen, NeverGetsStuck) {
  ASSERT_TRUE(showScreen(GetParam().screen, *stage));
  stage->wait(1);
  shown = stage->photo();
  Wanderer wanderer{unsigned(GetParam().number)};
  for (int move = 0; move < 20; ++move) act(wanderer.nextMove(stage->root()) + ' ' + wanderer.nextPause());
  act("wait=3");
  photo(qPrintable(GetParam().name()));
  EXPECT_EQ(stalePixels(), 0);
  EXPECT_TRUE(anythingAnswers());
}

auto waysFromScreens() {
  const QStringList asked = qEnvironmentVariable("WANDER", "1,1").split(',');
  std::vector<Way> ways;
  for (int i = 0; i < asked.value(1, "1").toInt(); ++i)
    for (const char* screen :
         {"community-in-gallery", "community-post", "decals", "rollers", "import", "text", "canvas-size", "guides",
          "stylus", "share", "sharing-dialog", "preferences", "help-deck", "folders"})
      for (const char* device : {"tablet", "phone"}) ways.push_back({device, asked[0].toInt() + i, screen});
  return testing::ValuesIn(ways);
}
INSTANTIATE_TEST_SUITE_P(Way, WanderFromScreen, waysFromScreens(), testing::PrintToStringParamName());

}  // namespace
