#include "tests/support/stage.h"

#include <cmath>
#include <stdexcept>

#include "kit/controls/control.h"

#include "services/replaceable.h"
#include "services/settings.h"
#include "tests/support/loopback_server.h"
#include "tests/support/recorded_desktop.h"
#include "ui/help/popups/help_gate.h"

namespace {
constexpr double kFrame = 1. / 60;
int frames(double seconds) { return std::max(1, int(std::round(seconds / kFrame))); }

QPointF middleOf(const View& view) { return view.convertPointToView(view.bounds().center(), nullptr); }

void collect(View& view, const QString& name, QList<View*>& found) {
  if (view.hidden() || view.alpha() < 0.01) return;
  if (view.name() == name) return found.append(&view);
  if (auto* label = dynamic_cast<Label*>(&view); label && label->text().plain() == tr(name)) found.append(label);
  for (auto& child : view.subviews()) collect(*child, name, found);
}

// A title is reached through the button or the row that it lies on.
bool isWithinReach(View& root, View& view) {
  const View* hit = root.hitTest(middleOf(view));
  return hit && (hit->isDescendantOfView(&view) || (view.name().isEmpty() && view.isDescendantOfView(hit)));
}

bool isTitleOfControl(const View* view) {
  while (view && !dynamic_cast<const Control*>(view)) view = view->superview();
  return view != nullptr;
}
}  // namespace

Stage::Stage(const StageSetup& setup) {
  if (setup.home.isEmpty()) scratch_ = std::make_unique<QTemporaryDir>();
  app_ = std::make_unique<App>(App::Places{scratch_ ? scratch_->path() : setup.home, {}});
  app_->device.become(setup.idiom);
  if (setup.idiom == Idiom::Phone) app_->device.name = "Phone";
  if (setup.idiom == Idiom::Phone && setup.tall) {
    app_->device.screen = {390, 844};
    app_->device.safeArea = {0, 47, 0, 34};
  }
  app_->device.scale = setup.scale;
  scope_ = std::make_unique<Scope>(*app_);
  desktop_ = &replaceService<Desktop, RecordedDesktop>();
  app_->shared<HelpGate>().usedUp = !setup.hints;
  window_ = make<Window>();
}

Stage::~Stage() {
  window_.reset();
  app_->loop.settle();
  scope_.reset();
}

void Stage::step(double seconds) {
  for (int i = frames(seconds); i > 0; --i) app_->loop.step(kFrame);
}

void Stage::set(const QString& key, const QString& value) {
  if (const auto error = app_->shared<Settings>().set(key, value)) qFatal("%s", error->text.c_str());
}

void Stage::settle() {
  const Scope scope(*app_);
  settleWithNetwork();
}

void Stage::wait(double seconds) {
  for (int i = frames(seconds); i > 0; --i) settle(), app_->loop.step(kFrame);
  settle();
}

void Stage::tap(QPointF point) { press(point, 0.05); }

void Stage::tap(View& view) {
  root().layoutIfNeeded();
  tap(middleOf(view));
}

View* Stage::find(const QString& name) {
  root().layoutIfNeeded();
  QList<View*> found;
  collect(root(), name.section('#', 0, 0), found);
  found.removeIf([&](View* view) { return !isWithinReach(root(), *view); });
  std::ranges::stable_sort(found, {}, [](const View* view) {  // a button comes before a heading of the same words
    return std::tuple(view->name().isEmpty() && !isTitleOfControl(view), middleOf(*view).y(), middleOf(*view).x());
  });
  return found.value(std::max(1, name.section('#', 1).toInt()) - 1);
}

QPointF Stage::place(const QString& name) {
  if (const View* view = find(name)) return middleOf(*view);
  throw std::runtime_error("No control \"" + name.toStdString() + "\" is within reach.");
}

void Stage::press(QPointF point, double seconds) {
  window_->touch(1, Phase::Began, slipped(point));
  for (int i = frames(seconds); i > 0; --i) {
    step(kFrame);
    if (slip > 0) window_->touch(1, Phase::Moved, slipped(point));
  }
  window_->touch(1, Phase::Ended, slipped(point));
  step(2 * kFrame);  // now it is clear that it doesn't come back
}

QPointF Stage::slipped(QPointF point) {
  std::uniform_real_distribution<double> share;
  const double angle = share(random_) * 2 * M_PI, way = slip * std::sqrt(share(random_));
  return point + QPointF(std::cos(angle), std::sin(angle)) * way;
}

namespace {
template <class Point, class At>
auto along(const QList<Point>& path, double t, At at) {
  const double place = t * double(path.size() - 1);
  const int i = std::min(int(place), int(path.size()) - 2);
  return at(path[i], path[i + 1], place - i);
}
}  // namespace

void Stage::down(QPointF point) {
  window_->touch(1, Phase::Began, finger_ = point);
  step(kFrame);
}

void Stage::move(QPointF point, double seconds) {
  const QPointF from = std::exchange(finger_, point);
  const int count = frames(seconds);
  for (int i = 1; i <= count; ++i) {
    step(kFrame);
    window_->touch(1, Phase::Moved, from + (point - from) * i / count);
  }
}

void Stage::up() {
  step(kFrame);
  window_->touch(1, Phase::Ended, finger_);
  step(kFrame);
}

void Stage::drag(const QList<QPointF>& path, double seconds) {
  if (path.isEmpty()) return;
  window_->touch(1, Phase::Began, path.first());
  const int count = frames(seconds);
  for (int i = 1; i <= count && path.size() > 1; ++i) {
    step(kFrame);
    window_->touch(1, Phase::Moved,
                   along(path, double(i) / count, [](QPointF a, QPointF b, double t) { return a + (b - a) * t; }));
  }
  step(kFrame);
  window_->touch(1, Phase::Ended, path.last());
  step(2 * kFrame);
}

void Stage::pinch(QPointF centre, double fromDistance, double toDistance, double turn, double seconds) {
  const int count = frames(seconds);
  auto both = [&](Phase phase, double t) {
    const double distance = fromDistance + (toDistance - fromDistance) * t, angle = turn * t;
    const QPointF arm = QPointF(std::cos(angle), std::sin(angle)) * distance / 2;
    window_->touch({{1, phase, slipped(centre - arm), {}}, {2, phase, slipped(centre + arm), {}}});
  };
  both(Phase::Began, 0);
  for (int i = 1; i <= count; ++i) step(kFrame), both(Phase::Moved, double(i) / count);
  step(kFrame);
  both(Phase::Ended, 1);
  step(kFrame);
}

void Stage::pen(const QList<PenPoint>& path, double seconds) {
  if (path.isEmpty()) return;
  auto send = [&](Phase phase, const PenPoint& at) {
    TouchFacts facts;
    facts.kind = TouchKind::Pen;
    facts.force = at.force;
    facts.maximumForce = 1;
    facts.altitudeAngle = at.altitude;
    facts.azimuthAngle = at.azimuth;
    window_->touch(1, phase, at.point, facts);
  };
  send(Phase::Began, path.first());
  const int count = frames(seconds) * 4;  // pens report 240 times a second
  for (int i = 1; i <= count && path.size() > 1; ++i) {
    app_->loop.step(kFrame / 4);
    send(Phase::Moved, along(path, double(i) / count, [](const PenPoint& a, const PenPoint& b, double t) {
           auto mix = [t](double x, double y) { return x + (y - x) * t; };
           return PenPoint{a.point + (b.point - a.point) * t, mix(a.force, b.force), mix(a.altitude, b.altitude),
                           mix(a.azimuth, b.azimuth)};
         }));
  }
  step(kFrame);
  send(Phase::Ended, path.last());
  step(kFrame);
}

QImage Stage::photo() { return window_->picture(); }

void Stage::photo(const QString& file) { photo().save(file); }
