#include "tests/support/stage.h"

#include <cmath>

#include "services/replaceable.h"
#include "services/settings.h"
#include "tests/support/loopback_server.h"
#include "tests/support/recorded_desktop.h"
#include "ui/help/popups/help_gate.h"

namespace {
constexpr double frame = 1. / 60;
int frames(double seconds) { return std::max(1, int(std::round(seconds / frame))); }
}  // namespace

Stage::Stage(const StageSetup& setup) {
  if (setup.home.isEmpty()) scratch_ = std::make_unique<QTemporaryDir>();
  app_ = std::make_unique<App>(App::Places{scratch_ ? scratch_->path() : setup.home, {}});
  app_->device.become(setup.idiom);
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
  for (int i = frames(seconds); i > 0; --i) app_->loop.step(frame);
}

void Stage::set(const QString& key, const QString& value) {
  if (const auto error = app_->shared<Settings>().set(key, value)) qFatal("%s", error->text.c_str());
}

void Stage::settle() {
  const Scope scope(*app_);
  settleWithNetwork();
}

void Stage::wait(double seconds) {
  for (int i = frames(seconds); i > 0; --i) settle(), app_->loop.step(frame);
  settle();
}

void Stage::tap(QPointF point) {
  window_->touch(1, Phase::Began, point);
  step(0.05);
  window_->touch(1, Phase::Ended, point);
  step(frame);
}

void Stage::tap(View& view) {
  root().layoutIfNeeded();
  tap(view.convertPointToView(view.bounds().center(), nullptr));
}

void Stage::press(QPointF point, double seconds) {
  window_->touch(1, Phase::Began, point);
  step(seconds);
  window_->touch(1, Phase::Ended, point);
  step(frame);
}

namespace {
template <class Point, class At>
auto along(const QList<Point>& way, double t, At at) {
  const double place = t * double(way.size() - 1);
  const int i = std::min(int(place), int(way.size()) - 2);
  return at(way[i], way[i + 1], place - i);
}
}  // namespace

void Stage::down(QPointF point) {
  window_->touch(1, Phase::Began, finger_ = point);
  step(frame);
}

void Stage::move(QPointF point, double seconds) {
  const QPointF from = std::exchange(finger_, point);
  const int count = frames(seconds);
  for (int i = 1; i <= count; ++i) {
    step(frame);
    window_->touch(1, Phase::Moved, from + (point - from) * i / count);
  }
}

void Stage::up() {
  step(frame);
  window_->touch(1, Phase::Ended, finger_);
  step(frame);
}

void Stage::drag(const QList<QPointF>& way, double seconds) {
  if (way.isEmpty()) return;
  window_->touch(1, Phase::Began, way.first());
  const int count = frames(seconds);
  for (int i = 1; i <= count && way.size() > 1; ++i) {
    step(frame);
    window_->touch(1, Phase::Moved,
                   along(way, double(i) / count, [](QPointF a, QPointF b, double t) { return a + (b - a) * t; }));
  }
  step(frame);
  window_->touch(1, Phase::Ended, way.last());
  step(frame);
}

void Stage::pinch(QPointF centre, double fromDistance, double toDistance, double turn, double seconds) {
  const int count = frames(seconds);
  auto both = [&](Phase phase, double t) {
    const double distance = fromDistance + (toDistance - fromDistance) * t, angle = turn * t;
    const QPointF arm = QPointF(std::cos(angle), std::sin(angle)) * distance / 2;
    window_->touch({{1, phase, centre - arm, {}}, {2, phase, centre + arm, {}}});
  };
  both(Phase::Began, 0);
  for (int i = 1; i <= count; ++i) step(frame), both(Phase::Moved, double(i) / count);
  step(frame);
  both(Phase::Ended, 1);
  step(frame);
}

void Stage::pen(const QList<PenPoint>& way, double seconds) {
  if (way.isEmpty()) return;
  auto send = [&](Phase phase, const PenPoint& at) {
    TouchFacts facts;
    facts.kind = TouchKind::Pen;
    facts.force = at.force;
    facts.maximumForce = 1;
    facts.altitudeAngle = at.altitude;
    facts.azimuthAngle = at.azimuth;
    window_->touch(1, phase, at.point, facts);
  };
  send(Phase::Began, way.first());
  const int count = frames(seconds) * 4;  // pens report 240 times a second
  for (int i = 1; i <= count && way.size() > 1; ++i) {
    app_->loop.step(frame / 4);
    send(Phase::Moved, along(way, double(i) / count, [](const PenPoint& a, const PenPoint& b, double t) {
           auto mix = [t](double x, double y) { return x + (y - x) * t; };
           return PenPoint{a.point + (b.point - a.point) * t, mix(a.force, b.force), mix(a.altitude, b.altitude),
                           mix(a.azimuth, b.azimuth)};
         }));
  }
  step(frame);
  send(Phase::Ended, way.last());
  step(frame);
}

QImage Stage::photo() { return window_->picture(); }

void Stage::photo(const QString& file) { photo().save(file); }
