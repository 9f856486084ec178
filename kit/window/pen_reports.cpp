#include "kit/window/pen_reports.h"

#include <QLineF>
#include <QTabletEvent>
#include <utility>

#include "services/app.h"

namespace {

constexpr double kComesBack = 0.4;  // seconds; one that rests longer draws a straight line
constexpr double kFades = 0.1;      // seconds after a lift in which its force may still be told
constexpr double kSilent = 0.02;    // seconds without a report, where one on the tablet tells of each tremble
constexpr double kStill = 5;        // pixels that one trembles and slips
constexpr int kFaster = 4;          // times its last step the next one is, at most

}  // namespace

PenReports::Act PenReports::take(const QTabletEvent& told, double time) {
  const double force = told.pressure(), height = told.position().y(), next = height + kFaster * (height - was_.y());
  const bool isBack = isAway_ && isDown_ && !told.buttons() && force > 0;
  loop().cancel(this, "lose");
  if (std::exchange(isAway_, isBack) && !isBack) lose();
  const bool hasLifted = hasLiftedUnheard(told, time);
  if (told.type() == QEvent::TabletRelease && !isBack) {
    hovers_ = kHovers;
    isDown_ = false;
    return Act::Lifts;
  }
  const bool presses = told.type() == QEvent::TabletPress;
  const double remains = time < doubtedUntil_ ? doubtedForce_ : 0;
  const bool seemsDown = isBack || (told.buttons() & Qt::LeftButton && !hasLifted && (isDown_ || force > remains));
  if (!(presses ? hovers_ >= kHovers : seemsDown)) {
    lose();
    if (presses) doubtedForce_ = force, doubtedUntil_ = time + kFades;
    if (presses || force == 0) ++hovers_;
    return Act::Hovers;
  }
  // With its next report it may be over the title bar, and would seem to rest: its curve would become a straight line.
  if (onWayland_ && next < kStill)
    loop().after(kComesBack, this, "lose", [this] {
      lose();
      hovers_ = 1;  // what is still pressed goes on as a new stroke
    });
  if (std::exchange(hovers_, 0) == 0 && !presses) return isDown_ ? Act::Moves : Act::Hovers;
  isDown_ = true;
  return Act::Presses;
}

// Where the distance isn't told while a pen is down, the last one stays.
bool PenReports::hasLiftedUnheard(const QTabletEvent& told, double time) {
  const bool isFelt = told.pressure() > 0;
  if (told.type() == QEvent::TabletPress) pressedAt_ = told.z();
  const bool wasSilent = isDown_ && !isFelt && time - feltAt_ > kSilent;
  const bool isElsewhere = QLineF(was_, told.position()).length() > kStill;
  if (!wasSilent) was_ = told.position(), feltAt_ = isFelt ? time : INFINITY;
  return !isFelt && (told.z() > pressedAt_ || (wasSilent && isElsewhere));
}

void PenReports::leaveWindow() { hovers_ = 0; }

bool PenReports::leaveTablet() {
  isAway_ = isDown_;
  if (isAway_) loop().after(kComesBack, this, "lose", [this] { lose(); });
  return isAway_;
}

void PenReports::endIfAway() {
  if (isAway_) lose();
}

void PenReports::lose() {
  if (std::exchange(isDown_, false)) lost();
}
