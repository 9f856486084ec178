#pragma once
// Input filters smooth the points of a stroke before the brush sees them.

#include <memory>
#include <span>
#include <vector>

#include "engine/stroke/stroke_context.h"

namespace engine {

class InputFilter {
 public:
  virtual ~InputFilter() = default;
  virtual void Reset(const PenSample&) {}
  // Appends the smoothed points to `out`: none, one or several for each point given.
  virtual void Process(const PenSample&, std::span<const Vec2> points, std::vector<Vec2>& out) = 0;
  virtual void EndStroke() {}
  virtual bool Calms() const { return false; }  // a hand that trembles, for which the line trails it
};

// Corner cutting: replaces each corner by four points on a curve around it.
class Chaikin : public InputFilter {
 public:
  void Reset(const PenSample&) override;
  void Process(const PenSample&, std::span<const Vec2> points, std::vector<Vec2>& out) override;

 private:
  Vec2 last_[3];  // the last three points of the stroke, the newest at the end
  int count_ = 0;
};

// First-order low-pass: the line trails the pen and is calmer than the hand.
class PT1 : public InputFilter {
 public:
  static void SetDefaultTimeConstant(float seconds);  // of filters created from now on

  PT1();
  void Reset(const PenSample&) override;
  void Process(const PenSample&, std::span<const Vec2> points, std::vector<Vec2>& out) override;
  bool Calms() const override;

  float timeConstant;  // seconds

 private:
  bool first_ = true;
  Vec2 state_;
  std::int64_t lastTime_ = 0;
};

// Several filters, one after the other.
class CompositeFilter : public InputFilter {
 public:
  void Append(std::unique_ptr<InputFilter>);
  void Prepend(std::unique_ptr<InputFilter>);
  const std::vector<std::unique_ptr<InputFilter>>& children() const { return children_; }

  void Reset(const PenSample&) override;
  void Process(const PenSample&, std::span<const Vec2> points, std::vector<Vec2>& out) override;
  void EndStroke() override;
  bool Calms() const override;

 private:
  std::vector<std::unique_ptr<InputFilter>> children_;
  std::vector<Vec2> current_, next_;
};

}  // namespace engine
