#pragma once
// Animators drive one parameter of a brush from speed, pressure and travelled distance while a stroke is drawn.

#include <deque>
#include <memory>
#include <vector>

#include "engine/brush/brush_base.h"

namespace engine {

// What an animator remembers of one point, to draw the last stretch of a stroke again with its tapers.
struct AnimatorState {
  float speed = 0, pressure = 0;  // the values that they give there
  bool hasPressure = false;
  float distance = 0;  // from the stroke's start
};
using AnimatorStates = std::vector<AnimatorState>;  // one for each Speed of the preset, in their order

class Animator {
 public:
  virtual ~Animator() = default;
  virtual void Reset(const PenSample&) {}
  virtual void AddInputPoint(const PenSample&, Vec2 point, float distanceScale) {}
  virtual void ApplySegment(const PenSample&, const Segment&) {}
  virtual void ApplyTap() {}
  virtual void SaveState(const PenSample&, const Segment&, AnimatorStates&) {}  // appends
  // `left` is the way from there to the stroke's end, `index` says which of the states is this animator's.
  virtual void RestoreState(float left, const AnimatorStates&, std::size_t index = 0) {}
  virtual void EndStroke() {}
};

enum class CurveType { Gamma, Symmetric };
CurveType CurveType_FromName(std::string_view name);  // "gamma"; anything else is the symmetric S-curve
enum class PressureMode { Mix, Multiply };
PressureMode PressureMode_FromName(std::string_view name);

// Turns a measured value into one of a parameter, and smooths it from sample to sample.
struct Curve {
  float fromValue = 0, toValue = 1;  // toValue belongs to 1: slow, or pressed firmly
  float from = 0, to = 1;            // range of the measured value
  float filter = 1;                  // share of a new sample at 240 a second; 1 and 0 don't smooth
  float gamma = 1;
  CurveType type = CurveType::Symmetric;

  float previous = 0, current = 0;                   // smoothed outputs
  void Apply(float x, float seconds, bool restart);  // `seconds` since the last sample
  float At(float progress) const { return previous + progress * (current - previous); }
};

class Speed : public Animator {
 public:
  BrushBase* object = nullptr;  // of the same preset, which owns both
  Key key = Key::Unknown;

  Curve speed, pressure;
  float startValue = 0, startDistance = 0;
  float endValue = 0, endDistance = 0;
  float startSpeedMaxCoef = 1;
  float pressureRatio = 1;
  PressureMode pressureMode = PressureMode::Mix;

  void Reset(const PenSample&) override;
  void AddInputPoint(const PenSample&, Vec2 point, float distanceScale) override;
  void ApplySegment(const PenSample&, const Segment&) override;
  void ApplyTap() override;
  void SaveState(const PenSample&, const Segment&, AnimatorStates&) override;
  void RestoreState(float left, const AnimatorStates&, std::size_t index) override;

 private:
  AnimatorState Advance(const PenSample&, const Segment&);
  // `fromEnd`: the nearest of the stroke's ends that is tapered.
  void Set(const AnimatorState&, float fromEnd);
  void Set(float value);

  float travelled_ = 0;
  int inputCount_ = 0;
  std::int64_t lastTime_ = 0;
  struct Passed {
    std::int64_t time;
    Vec2 point;
  };
  std::deque<Passed> recent_;
};

class CompositeAnimator : public Animator {
 public:
  void Add(std::unique_ptr<Speed>);
  const std::vector<std::unique_ptr<Speed>>& children() const { return children_; }

  void Reset(const PenSample&) override;
  void AddInputPoint(const PenSample&, Vec2 point, float distanceScale) override;
  void ApplySegment(const PenSample&, const Segment&) override;
  void ApplyTap() override;
  void SaveState(const PenSample&, const Segment&, AnimatorStates&) override;
  void RestoreState(float left, const AnimatorStates&, std::size_t index) override;
  void EndStroke() override;

 private:
  std::vector<std::unique_ptr<Speed>> children_;
};

// All Speed animators of a preset, whether it has a CompositeAnimator, a single one or none.
std::vector<Speed*> SpeedsOf(Animator*);

}  // namespace engine
