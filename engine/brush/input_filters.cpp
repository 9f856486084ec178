#include "engine/brush/input_filters.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

float defaultTimeConstant = 0.03f;
constexpr float kShortest = 0.001f;  // time constant; up to it points pass unchanged

}  // namespace

void Chaikin::Reset(const PenSample&) { count_ = 0; }

void Chaikin::Process(const PenSample&, std::span<const Vec2> points, std::vector<Vec2>& out) {
  for (const Vec2 point : points) {
    last_[0] = last_[1], last_[1] = last_[2], last_[2] = point;
    count_ = std::min(count_ + 1, 3);
    const auto [a, b, c] = last_;
    if (count_ == 2) {
      out.push_back(b * 0.625f + c * 0.375f);
      out.push_back(b * 0.375f + c * 0.625f);
    } else if (count_ == 3) {
      out.push_back(a * 0.1875f + b * 0.75f + c * 0.0625f);
      out.push_back(a * 0.0625f + b * 0.75f + c * 0.1875f);
      out.push_back(b * 0.625f + c * 0.375f);
      out.push_back(b * 0.375f + c * 0.625f);
    }
  }
}

void PT1::SetDefaultTimeConstant(float seconds) { defaultTimeConstant = seconds; }

PT1::PT1() : timeConstant(defaultTimeConstant) {}

void PT1::Reset(const PenSample& input) {
  first_ = true;
  lastTime_ = input.time;
}

void PT1::Process(const PenSample& input, std::span<const Vec2> points, std::vector<Vec2>& out) {
  if (points.empty()) return;
  const float elapsed = MillisecondsSince(lastTime_, input) / 1000.0f / static_cast<float>(points.size());
  lastTime_ = input.time;
  const float rest = Calms() ? std::exp(-elapsed / timeConstant) : 0;
  for (const Vec2 point : points) {
    state_ = first_ ? point : point + (state_ - point) * rest;
    first_ = false;
    out.push_back(state_);
  }
}

bool PT1::Calms() const { return timeConstant > kShortest; }

void CompositeFilter::Append(std::unique_ptr<InputFilter> child) { children_.push_back(std::move(child)); }
void CompositeFilter::Prepend(std::unique_ptr<InputFilter> child) {
  children_.insert(children_.begin(), std::move(child));
}

void CompositeFilter::Reset(const PenSample& input) {
  for (auto& child : children_) child->Reset(input);
}

void CompositeFilter::Process(const PenSample& input, std::span<const Vec2> points, std::vector<Vec2>& out) {
  constexpr std::size_t kMostPoints = 1000;  // of a sample: each child may make four of one
  current_.assign(points.begin(), points.end());
  for (auto& child : children_) {
    if (current_.size() > kMostPoints) break;
    next_.clear();
    child->Process(input, current_, next_);
    current_.swap(next_);
  }
  out.insert(out.end(), current_.begin(), current_.end());
}

void CompositeFilter::EndStroke() {
  for (auto& child : children_) child->EndStroke();
}

bool CompositeFilter::Calms() const {
  return std::ranges::any_of(children_, [](const auto& child) { return child->Calms(); });
}

}  // namespace engine
