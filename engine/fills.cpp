#include "engine/fills.h"

#include "engine/renderer.h"

namespace engine {

void Fills::SetMaskPixels(const Bytes& rgba) {}
void Fills::SetMaskFileName(const std::string& name) {}
void Fills::EraseLayerWithMask(int index, const Bytes& rgba) {}
void Fills::EraseLayerWithPaths(int index, const std::vector<float>& points, const std::vector<PathInfo>& paths) {}
void Fills::FillLayerWithColorAtPosition(const Bucket& bucket) {}
void Fills::SetTesselationResult(TesselationResult result) {}
void Fills::BeginLasso() {}
Rect Fills::AddLassoPoint(Vec2 canvasPoint) { return {}; }
void Fills::FinishLasso() {}
void Fills::CancelLasso() {}
void Fills::DrawLassoOutline() {}
void Fills::StartFillAnimation(float x, float y) {}
void Fills::PlayFillAnimation() {}
void Fills::StopFillAnimation() {}
bool Fills::IsFillAnimationRunning() const { return false; }
const Layer* Fills::AdvanceFillAnimation() { return nullptr; }
void Fills::Reset() {}

}  // namespace engine
