#include "engine/sticker.h"

#include "engine/renderer.h"

namespace engine {

class Sticker {};

StickerHolder::StickerHolder(DrawingRenderer& renderer) : renderer_(renderer) {}
StickerHolder::~StickerHolder() = default;

void StickerHolder::CreateFromLayer(int index) {}
void StickerHolder::CreateFromPixels(int width, int height, std::vector<std::uint8_t> rgba,
                                     const std::vector<float>& points, const std::vector<PathInfo>& paths) {}
void StickerHolder::CommitPending() {}
void StickerHolder::Remove() {}
void StickerHolder::GetPNG(const HostHandler& handler) {}
bool StickerHolder::IsUnmoved() const { return false; }
bool StickerHolder::HitTest(Vec2 viewPoint) const { return false; }
bool StickerHolder::SetOutlineSpeed(float step) { return false; }
void StickerHolder::FollowTouch() {}
void StickerHolder::EndGesture() {}
void StickerHolder::OnSecondTouchBegan(float x, float y) {}
void StickerHolder::OnSecondTouchMoved(float x, float y) {}
void StickerHolder::OnSecondTouchEnded(float x, float y) {}
void StickerHolder::MoveWithCanvas(const Rect& oldFrame, const Rect& newFrame) {}
void StickerHolder::Draw(const Layer& destination) {}
void StickerHolder::DrawOutline() {}

}  // namespace engine
