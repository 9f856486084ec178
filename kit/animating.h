#pragma once
// How a view looks at this moment, while its values already are what they will be. For the kit itself.

#include <optional>
#include <vector>

#include "kit/animate.h"

// The animated values of a view.
struct Look {
  QPointF center, anchor;
  QRectF bounds;
  QTransform transform;
  double alpha;
  QColor background;
  Shadow shadow;

  static Look of(const View& view);     // as it will be
  static Look shown(const View& view);  // in the picture that is being made
  QTransform toSuperview() const;
};

// One value on its way. Legs are in the order in which they start; each takes over from what the one before it shows.
template <class T>
struct Track {
  struct Leg {
    Motion motion;
    double start;
    T from, to;
  };
  std::vector<Leg> legs;
  std::optional<T> held;  // by a Scrub
  bool moves() const { return held || !legs.empty(); }
};

struct Moves {
  Track<QPointF> center;
  Track<QRectF> bounds;
  Track<QTransform> transform;
  Track<double> alpha;
  Track<QColor> background;
  Track<Shadow> shadow;
  Track<double> dissolve;  // from the picture of how the view was before, 0, to how it is, 1
  Image before;
  QRectF beforeFrame;  // in the view
};

struct Animating {
  // Stores a value, and how the picture gets there when an animation is being described. False: nothing changed.
  template <class T, class Setter>
  static bool set(View& view, T View::*value, Track<T> Moves::*track, Setter setter, const T& to);
  static bool passesTouches(const View& view);
  // Goes to the present moment and marks what moves in this window. Answers whether anything will go on moving.
  static bool advance(const Window* window);
  static void dissolve(View& view, double seconds, const Image& before, QRectF frame);
  static double dissolved(const View& view);  // 1: no cross-dissolve

  struct Described;
  struct Recorded;
  template <class T, class Setter>
  static void record(View& view, T View::*value, Track<T> Moves::*track, Setter setter, const T& to);
  static Described& described();
  static Moves& moves(View& view);
  template <class T>
  static void add(View& view, Track<T>& track, const Motion& motion, const T& from, const T& to);
};
