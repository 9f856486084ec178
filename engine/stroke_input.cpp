#include "engine/stroke_input.h"

#include "engine/renderer.h"

namespace engine {

void TouchInput::OnTouchBegan(const StrokeInput& sample, float x, float y, bool isStylus) {}
void TouchInput::OnTouchMoved(const StrokeInput& sample, float x, float y) {}
void TouchInput::OnTouchEnded(const StrokeInput& sample, float x, float y) {}
void TouchInput::Tap(float x, float y) {}
void TouchInput::CancelStroke() {}
void TouchInput::SetRuler(HostHandler ruler) {}
void TouchInput::SetRenderedPoints(const std::vector<float>& points) {}
bool TouchInput::ProcessPoint() { return false; }
void TouchInput::Clear() {}

}  // namespace engine
