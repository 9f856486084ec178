#pragma once
// The way of a drawing that comes or goes, and the same way held still under a finger.

#include <functional>
#include <memory>
#include <vector>

#include "kit/animate.h"

struct GridPose {
  QPointF center;
  QTransform transform;
  double alpha = 1;

  static GridPose of(const View& view) { return {view.center(), view.transform(), view.alpha()}; }
  GridPose at(QPointF point, const QTransform& then = {}) const { return {point, transform * then, alpha}; }
  GridPose faded(double to) const { return {center, transform, to}; }
};

// Its two ends, each told by the drawing as it stands before it.
struct GridMovement {
  using End = std::function<GridPose(const View&)>;
  End from = GridPose::of, to = GridPose::of;

  void run(View& element, const Motion& motion) const;
};

// Only the picture follows the percentage: the drawings keep their real places until it ends. Dropping it leaves them
// there.
class GridControlledAnimation {
 public:
  ~GridControlledAnimation();
  void add(const Ref<View>& element, double seconds, const GridMovement& movement);
  void setPercent(double share);
  // The drawings go on to the ends of their movements, or back to their starts, and stay. Answers the seconds it takes.
  double commit();
  double revert();

 private:
  struct Frozen {
    Ref<View> element;
    double seconds, percent;
    GridPose own;
    std::unique_ptr<Scrub> scrub;
  };
  std::vector<Frozen> frozen_;
};
