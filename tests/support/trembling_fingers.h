#pragma once
// Fingers as they are: they land and lift one after the other, never hold still, and slip on their way. A screen
// reports all of it. What failed fails again with the same seed.

#include <random>
#include <vector>

#include "tests/support/stage.h"

struct Tremble {
  double slip = 1;   // points around the place that is meant
  int reports = 60;  // a second
  unsigned seed = 1;
  double swing = 0;      // points to each side, five times a second, as old and ill people's hands do
  bool bounces = false;  // one that rests beside another loses touch for a moment
  TouchKind kind = TouchKind::Finger;
  std::string text() const;
};

// Every kind of finger, each with some seeds.
std::vector<Tremble> allTrembles(int seeds = 3);

class TremblingFingers {
 public:
  TremblingFingers(Stage& stage, const Tremble& tremble) : stage_(stage), tremble_(tremble), random_(tremble.seed) {}

  void land(const QList<QPointF>& places);  // beside those that are down
  void rest(double seconds) { move(places_, seconds); }
  void move(QList<QPointF> places, double seconds);  // in order of landing
  void lift();                                       // all

  void tap(const QList<QPointF>& places, double seconds = 0.08);
  void drag(const QList<QPointF>& from, const QList<QPointF>& to, double seconds = 0.4);

  // Each at its own time: it lands, rests, moves until it lifts. Seconds from now.
  struct Part {
    QPointF from, to;
    double lands, moves, lifts;
    TouchKind kind = TouchKind::Finger;
  };
  void play(const QList<Part>& all);

 private:
  double any(double most) { return std::uniform_real_distribution<double>(0, most)(random_); }
  QPointF slipped(QPointF place);
  QList<Part> bounced(QList<Part> parts);

  Stage& stage_;
  Tremble tremble_;
  std::mt19937 random_;
  QList<QPointF> places_;
};
