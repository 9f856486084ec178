#include "kit/animate.h"

#include <algorithm>
#include <cmath>

#include "kit/animating.h"
#include "kit/paint/painting.h"
#include "kit/window/window.h"
#include "services/app.h"

// One value that a Scrub holds.
struct Animating::Recorded {
  const void* track;
  std::shared_ptr<void> to;
  std::function<void()> restore;             // right after the description, as if nothing had been set
  std::function<void(double percent)> show;  // in between
  std::function<void(bool commit)> set;
};

// What is being described right now, and who is on the way.
struct Animating::Described {
  const Motion* motion = nullptr;
  std::vector<Recorded>* recorder = nullptr;
  int switchedOff = 0;
  std::vector<Weak<View>> moving;
  double frame = 0;  // the moment that the picture shows
};

struct Scrub::State {
  double seconds, percent = 0;
  std::vector<Animating::Recorded> values;
  void finish(bool commit, double seconds, std::function<void()> done);
};

namespace {

double mix(double a, double b, double t) { return a + (b - a) * t; }
QPointF mix(QPointF a, QPointF b, double t) { return a + (b - a) * t; }
QRectF mix(QRectF a, QRectF b, double t) {
  return {mix(a.topLeft(), b.topLeft(), t), QSizeF(mix(a.width(), b.width(), t), mix(a.height(), b.height(), t))};
}
QColor mix(QColor a, QColor b, double t) {
  if (!a.isValid()) a = QColor(b.red(), b.green(), b.blue(), 0);
  if (!b.isValid()) b = QColor(a.red(), a.green(), a.blue(), 0);
  t = std::clamp(t, 0., 1.);
  return QColor::fromRgbF(mix(a.redF(), b.redF(), t), mix(a.greenF(), b.greenF(), t), mix(a.blueF(), b.blueF(), t),
                          mix(a.alphaF(), b.alphaF(), t));
}
Shadow mix(const Shadow& a, const Shadow& b, double t) {
  return {mix(a.color, b.color, t), std::max(0., mix(a.radius, b.radius, t)), mix(a.offset, b.offset, t)};
}

// Turns turn and sizes grow: a half turn doesn't pass through a point.
QTransform mix(const QTransform& a, const QTransform& b, double t) {
  auto each = [&](double (QTransform::*value)() const) { return mix((a.*value)(), (b.*value)(), t); };
  const bool upright = a.m12() == 0 && a.m21() == 0 && b.m12() == 0 && b.m21() == 0;
  if (!a.isAffine() || !b.isAffine() || (upright && a.determinant() * b.determinant() <= 0))
    return {each(&QTransform::m11), each(&QTransform::m12), each(&QTransform::m13),
            each(&QTransform::m21), each(&QTransform::m22), each(&QTransform::m23),
            each(&QTransform::m31), each(&QTransform::m32), each(&QTransform::m33)};
  struct Parts {
    double turn, width, height, slant;
    explicit Parts(const QTransform& m) : turn(std::atan2(m.m12(), m.m11())), width(std::hypot(m.m11(), m.m12())) {
      const double x = std::cos(turn), y = std::sin(turn);
      slant = m.m21() * x + m.m22() * y;
      height = m.m22() * x - m.m21() * y;
    }
  };
  const Parts from(a), to(b);
  const double turn = from.turn + std::remainder(to.turn - from.turn, 2 * M_PI) * t;
  const double x = std::cos(turn), y = std::sin(turn), width = mix(from.width, to.width, t),
               height = mix(from.height, to.height, t), slant = mix(from.slant, to.slant, t);
  return {width * x,
          width * y,
          slant * x - height * y,
          slant * y + height * x,
          each(&QTransform::m31),
          each(&QTransform::m32)};
}

double eased(Curve curve, double t) {
  if (curve == Curve::Linear) return t;
  // The phone's curves: a Bezier from 0, 0 by way of x1, 0 and x2, 1 to 1, 1.
  const double x1 = curve == Curve::EaseOut ? 0 : 0.42, x2 = curve == Curve::EaseIn ? 1 : 0.58;
  double low = 0, high = 1, s = t;
  for (int i = 0; i < 20; ++i, s = (low + high) / 2)
    (3 * (1 - s) * s * ((1 - s) * x1 + s * x2) + s * s * s < t ? low : high) = s;
  return s * s * (3 - 2 * s);
}

double progress(const Motion& motion, double seconds) {
  double t = motion.seconds > 0 ? seconds / motion.seconds : 1;
  if (motion.repeats) t = 1 - std::abs(1 - std::fmod(std::max(0., t), 2));
  if (t <= 0) return 0;
  if (t >= 1) return 1;
  if (motion.damping >= 1) return eased(motion.curve, t);
  // Within a thousandth of its end when the time is over.
  const double damping = std::max(0.05, motion.damping), speed = 6.9 / damping;
  const double swing = speed * std::sqrt(1 - damping * damping);
  const double push = (damping * speed - motion.velocity * motion.seconds) / swing;
  return 1 - std::exp(-damping * speed * t) * (std::cos(swing * t) + push * std::sin(swing * t));
}

template <class T>
T valueOf(const typename Track<T>::Leg& leg, double now) {
  return now < leg.start ? leg.from : mix(leg.from, leg.to, progress(leg.motion, now - leg.start));
}

template <class T>
bool isOver(const Track<T>& track, double now) {
  if (track.held) return false;
  for (auto& leg : track.legs)
    if (leg.motion.repeats || now < leg.start + leg.motion.seconds) return false;
  return true;
}

template <class T>
T valueOf(Track<T>& track, double now, const T& end) {
  if (track.held) return *track.held;
  auto& legs = track.legs;
  while (legs.size() > 1 && legs[1].start <= now) {
    legs[1].from = valueOf<T>(legs[0], legs[1].start);
    legs.erase(legs.begin());
  }
  return isOver(track, now) ? end : valueOf<T>(legs[0], now);
}

template <class F>
void eachTrack(Moves& moves, F f) {
  f(moves.center), f(moves.bounds), f(moves.transform), f(moves.alpha), f(moves.background), f(moves.shadow);
  f(moves.dissolve);
}

template <class T>
class With {  // sets a variable while it lives
 public:
  With(T& place, T value) : place_(place), before_(std::exchange(place, value)) {}
  ~With() { place_ = before_; }
  With(const With&) = delete;

 private:
  T& place_;
  T before_;
};

}  // namespace

Look Look::of(const View& view) {
  return {view.center_, view.anchorPoint_,     view.bounds_, view.transform_,
          view.alpha_,  view.backgroundColor_, view.shadow_};
}

Look Look::shown(const View& view) {
  Look look = of(view);
  if (!view.moves_) return look;
  Moves& moves = *view.moves_;
  const double now = Animating::described().frame;
  look.center = valueOf(moves.center, now, look.center);
  look.bounds = valueOf(moves.bounds, now, look.bounds);
  look.transform = valueOf(moves.transform, now, look.transform);
  look.alpha = std::clamp(valueOf(moves.alpha, now, look.alpha), 0., 1.);
  look.background = valueOf(moves.background, now, look.background);
  look.shadow = valueOf(moves.shadow, now, look.shadow);
  return look;
}

QTransform Look::toSuperview() const {
  const QPointF corner(-bounds.x() - bounds.width() * anchor.x(), -bounds.y() - bounds.height() * anchor.y());
  if (transform.isIdentity()) return QTransform::fromTranslate(corner.x() + center.x(), corner.y() + center.y());
  return QTransform::fromTranslate(corner.x(), corner.y()) * transform *
         QTransform::fromTranslate(center.x(), center.y());
}

Animating::Described& Animating::described() {
  static Described now;
  return now;
}

Moves& Animating::moves(View& view) {
  if (!view.moves_) {
    view.moves_ = std::make_unique<Moves>();
    described().moving.push_back(&view);
  }
  return *view.moves_;
}

template <class T>
void Animating::add(View& view, Track<T>& track, const Motion& motion, const T& from, const T& to) {
  const double now = loop().now(), start = now + motion.delay;
  const T first = valueOf(track, now, from);  // what is shown until the first leg starts
  track.held.reset();
  if (isOver(track, now)) track.legs.clear();
  auto place = std::upper_bound(track.legs.begin(), track.legs.end(), start,
                                [](double time, auto& leg) { return time < leg.start; });
  track.legs.insert(place, {motion, start, first, to});
  if (motion.delay > 0) loop().after(motion.delay, &view, nullptr, [&view] { view.changed(View::Moved); });
}

template <class T, class Setter>
bool Animating::set(View& view, T View::*value, Track<T> Moves::*track, Setter setter, const T& to) {
  const bool animates = !described().switchedOff && (described().recorder || described().motion);
  Track<T>* moving = view.moves_ ? &(view.moves_.get()->*track) : nullptr;
  // An equal value lets a running animation go on: layout sets frames again and again.
  if (view.*value == to && !(animates && moving && moving->moves())) return false;
  if (animates) {
    if (described().recorder)
      record(view, value, track, setter, to);
    else
      add(view, moves(view).*track, *described().motion, view.*value, to);
  } else if (moving) {
    *moving = {};
  }
  view.*value = to;
  return true;
}

template <class T, class Setter>
void Animating::record(View& view, T View::*value, Track<T> Moves::*track, Setter setter, const T& to) {
  auto& recorder = *described().recorder;
  const void* key = &(moves(view).*track);
  for (auto& each : recorder)
    if (each.track == key) return void(*static_cast<T*>(each.to.get()) = to);
  const auto end = std::make_shared<T>(to);
  const T from = view.*value;
  const Weak<View> known(&view);
  auto showAgain = [](View& v) { v.changed(View::Moved | View::Drawn | View::Below); };
  recorder.push_back({key, end,
                      [=] {
                        if (!known) return;
                        known.get()->*value = from;
                        known->kept_.drawn = {};
                        showAgain(*known);
                      },
                      [=](double percent) {
                        if (!known) return;
                        constexpr bool linear = std::is_same_v<T, QTransform>;
                        (moves(*known).*track).held =
                            mix(from, *end, linear ? percent : eased(Curve::EaseInOut, percent));
                        showAgain(*known);
                      },
                      [=](bool commit) {
                        if (!known) return;
                        (known.get()->*setter)(commit ? *end : from);
                        (moves(*known).*track).held.reset();
                      }});
}

template bool Animating::set(View&, QPointF View::*, Track<QPointF> Moves::*, void (View::*)(QPointF), const QPointF&);
template bool Animating::set(View&, QRectF View::*, Track<QRectF> Moves::*, void (View::*)(QRectF), const QRectF&);
template bool Animating::set(View&, QTransform View::*, Track<QTransform> Moves::*, void (View::*)(const QTransform&),
                             const QTransform&);
template bool Animating::set(View&, double View::*, Track<double> Moves::*, void (View::*)(double), const double&);
template bool Animating::set(View&, QColor View::*, Track<QColor> Moves::*, void (View::*)(QColor), const QColor&);
template bool Animating::set(View&, Shadow View::*, Track<Shadow> Moves::*, void (View::*)(const Shadow&),
                             const Shadow&);

bool Animating::passesTouches(const View& view) {
  if (!view.moves_) return false;
  const double now = loop().now();
  bool passes = false;
  eachTrack(*view.moves_, [&](auto& track) {
    if (&track == static_cast<void*>(&view.moves_->dissolve)) return;
    passes |= track.held.has_value();
    for (auto& leg : track.legs)
      passes |= !leg.motion.touches && now >= leg.start && (leg.motion.repeats || now < leg.start + leg.motion.seconds);
  });
  return passes;
}

bool Animating::advance(const Window* window) {
  const double now = described().frame = loop().now();
  bool goesOn = false;
  std::erase_if(described().moving, [&](auto& known) {
    View* view = known.get();
    if (!view) return true;
    bool over = true, runs = false;
    eachTrack(*view->moves_, [&](auto& track) {
      over &= isOver(track, now);
      runs |= !track.held && !isOver(track, now) && now >= track.legs[0].start;
    });
    if (over || runs) view->changed(View::Moved | View::Below);
    if (over) view->moves_.reset();
    goesOn |= runs && view->window() == window;
    return over;
  });
  return goesOn;
}

double Animating::dissolved(const View& view) {
  if (!view.moves_) return 1;
  return valueOf(view.moves_->dissolve, described().frame, 1.);
}

void animate(const Motion& motion, const std::function<void()>& changes, std::function<void()> done) {
  {
    With describing(Animating::described().motion, &motion);
    changes();
  }
  if (done) loop().after(std::max(0., motion.delay + motion.seconds), nullptr, nullptr, std::move(done));
}

void Animating::dissolve(View& view, double seconds, const Image& before, QRectF frame) {
  if (described().switchedOff || !view.window()) return;
  Moves& moving = moves(view);
  moving.before = before;
  moving.beforeFrame = frame;
  moving.dissolve = {};
  add(view, moving.dissolve, {.seconds = seconds}, 0., 1.);
  view.changed(View::Moved | View::Below);
}

void crossDissolve(View& view, double seconds, const std::function<void()>& changes, std::function<void()> done) {
  const auto [before, frame] = Painting::picture(view, app().device.scale);
  changes();
  Animating::dissolve(view, seconds, before, frame);
  if (done) loop().after(seconds, nullptr, nullptr, std::move(done));
}

NoAnimation::NoAnimation() { ++Animating::described().switchedOff; }
NoAnimation::~NoAnimation() { --Animating::described().switchedOff; }

Scrub::Scrub(double seconds, const std::function<void()>& changes) : state_(std::make_shared<State>()) {
  state_->seconds = seconds;
  {
    With recording(Animating::described().recorder, &state_->values);
    changes();
  }
  for (auto value = state_->values.rbegin(); value != state_->values.rend(); ++value) value->restore();
  setPercent(0);
}

Scrub::~Scrub() { state_->finish(false, 0, {}); }

void Scrub::setPercent(double percent) {
  state_->percent = std::clamp(percent, 0., 1.);
  for (auto& value : state_->values) value.show(state_->percent);
}

void Scrub::commit(std::function<void()> done) {
  state_->finish(true, state_->seconds * (1 - state_->percent), std::move(done));
}

void Scrub::revert(std::function<void()> done) {
  state_->finish(false, state_->seconds * state_->percent, std::move(done));
}

void Scrub::State::finish(bool commit, double rest, std::function<void()> done) {
  auto set = [held = std::exchange(values, {}), commit] {
    for (auto& value : held) value.set(commit);
  };
  if (rest > 0)
    animate({.seconds = rest, .curve = Curve::EaseOut}, set, std::move(done));
  else if (set(); done)
    loop().post(std::move(done));
}
