#include "engine/brush/animators.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

constexpr float kFilterRate = 240;  // samples a second for which the smoothing of a curve is given
// Speed is measured over so much; over less, the steps of clock and mouse would be those of the speed.
constexpr int kSteady = 16, kSlowest = 100;  // milliseconds
constexpr float kSteadyWay = 4;              // canvas points, unless they take longer than the slowest
constexpr int kReport = 8;                   // milliseconds

float Mix(float a, float b, float share) { return a + share * (b - a); }

// Quarter of a circle from 0 to 1: a ramp that starts steep, like the tip of a brush.
float RoundRamp(float x) {
  const float rest = 1 - std::clamp(x, 0.0f, 1.0f);
  return std::sqrt(1 - rest * rest);
}

}  // namespace

CurveType CurveType_FromName(std::string_view name) {
  return name == "gamma" ? CurveType::Gamma : CurveType::Symmetric;
}
PressureMode PressureMode_FromName(std::string_view name) {
  return name == "multiply" ? PressureMode::Multiply : PressureMode::Mix;
}

void Curve::Apply(float x, float seconds, bool restart) {
  x = std::clamp(x, 0.0f, 1.0f);
  float bent;
  if (type == CurveType::Gamma)
    bent = std::pow(x, gamma);
  else
    bent = x < 0.5f ? std::pow(2 * x, gamma) / 2 : 1 - std::pow(std::abs(2 * x - 2), gamma) / 2;
  const float value = Mix(fromValue, toValue, bent);
  // A slow mouse must not smooth longer than a fast stylus.
  const float share = filter > 0 && filter < 1 ? 1 - std::pow(1 - filter, kFilterRate * seconds) : 1;
  previous = restart ? value : current;
  current = Mix(previous, value, share);
}

void Speed::Reset(const PenSample& input) {
  travelled_ = 0;
  inputCount_ = 0;
  recent_.clear();
  lastTime_ = input.time;
}

void Speed::AddInputPoint(const PenSample& input, Vec2 point, float distanceScale) {
  recent_.push_back({input.time, point});
  if (++inputCount_ == 1) return;
  const bool second = inputCount_ == 2;
  // It may come right after the hand was set down, and tell of as much way as any.
  if (second) recent_.front().time = std::min(recent_.front().time, input.time - kReport);
  const auto isSteady = [&](const Passed& since) {
    const std::int64_t time = input.time - since.time;
    return time >= kSlowest || (time >= kSteady && Length(point - since.point) >= kSteadyWay);
  };
  while (recent_.size() > 2 && isSteady(recent_[1])) recent_.pop_front();

  const float seconds = MillisecondsSince(lastTime_, input) / 1000.0f;
  lastTime_ = input.time;
  const float fastest = std::max(speed.from, speed.to) * (second ? startSpeedMaxCoef : 1);
  const float slowest = std::min({speed.from, speed.to, fastest});
  const float since = MillisecondsSince(recent_.front().time, input) / 1000.0f;
  // A mouse goes up slopes by stairs of whole pixels, which are longer: so as the crow flies, which may turn back once.
  float way = 0;
  for (const Passed& turn : recent_)
    way = std::max(way, Length(turn.point - recent_.front().point) + Length(point - turn.point));
  const float measured = std::clamp(distanceScale * way / since, slowest, fastest);
  const float slowness = speed.from == speed.to ? 0 : (measured - speed.to) / (speed.from - speed.to);

  const bool both = (pressureRatio > 0 && pressureRatio < 1) || pressureMode == PressureMode::Multiply;
  if (!input.hasPressure || both || pressureRatio <= 0) speed.Apply(slowness, seconds, second);
  if (input.hasPressure && (both || pressureRatio >= 1)) pressure.Apply(input.pressure, seconds, second);
  if (second) ApplySegment(input, {point, point, 0});
}

AnimatorState Speed::Advance(const PenSample& input, const Segment& segment) {
  const float progress = std::clamp(segment.progress, 0.0f, 1.0f);
  travelled_ += Length(segment.to - segment.from);
  return {speed.At(progress), pressure.At(progress), input.hasPressure, travelled_};
}

void Speed::Set(const AnimatorState& state, float fromEnd) {
  float s = state.speed, p = state.pressure;
  if (state.distance < startDistance) {
    const float k = RoundRamp(state.distance / startDistance);
    s = Mix(startValue, s, k), p = Mix(startValue, p, k);
  }
  const float value = !state.hasPressure                       ? s
                      : pressureMode == PressureMode::Multiply ? s * p
                                                               : Mix(s, p, std::clamp(pressureRatio, 0.0f, 1.0f));
  Set(fromEnd < endDistance ? Mix(endValue, value, RoundRamp(fromEnd / endDistance)) : value);
}

void Speed::ApplySegment(const PenSample& input, const Segment& segment) {
  const float before = travelled_;
  Set(Advance(input, segment), before);
}

void Speed::ApplyTap() { Set((speed.fromValue + speed.toValue) / 2); }

void Speed::SaveState(const PenSample& input, const Segment& segment, AnimatorStates& states) {
  states.push_back(Advance(input, segment));
}

void Speed::RestoreState(float left, const AnimatorStates& states, std::size_t index) {
  if (index < states.size()) Set(states[index], left);
}

void Speed::Set(float value) {
  if (object) object->SetKeyValue(key, value);
}

void CompositeAnimator::Add(std::unique_ptr<Speed> child) { children_.push_back(std::move(child)); }

void CompositeAnimator::Reset(const PenSample& input) {
  for (auto& child : children_) child->Reset(input);
}
void CompositeAnimator::AddInputPoint(const PenSample& input, Vec2 point, float distanceScale) {
  for (auto& child : children_) child->AddInputPoint(input, point, distanceScale);
}
void CompositeAnimator::ApplySegment(const PenSample& input, const Segment& segment) {
  for (auto& child : children_) child->ApplySegment(input, segment);
}
void CompositeAnimator::ApplyTap() {
  for (auto& child : children_) child->ApplyTap();
}
void CompositeAnimator::SaveState(const PenSample& input, const Segment& segment, AnimatorStates& states) {
  for (auto& child : children_) child->SaveState(input, segment, states);
}
void CompositeAnimator::RestoreState(float left, const AnimatorStates& states, std::size_t index) {
  for (auto& child : children_) child->RestoreState(left, states, index++);
}
void CompositeAnimator::EndStroke() {
  for (auto& child : children_) child->EndStroke();
}

std::vector<Speed*> SpeedsOf(Animator* animator) {
  if (auto* speed = dynamic_cast<Speed*>(animator)) return {speed};
  std::vector<Speed*> speeds;
  if (auto* composite = dynamic_cast<CompositeAnimator*>(animator))
    for (auto& child : composite->children()) speeds.push_back(child.get());
  return speeds;
}

}  // namespace engine
