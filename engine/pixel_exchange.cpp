#include "engine/pixel_exchange.h"

#include "engine/renderer.h"

namespace engine {

void PixelExchange::SetLayerBaseRawData(int layer, const Bytes& rgba, const HostHandler& handler) {}
void PixelExchange::SetLayerBasePNG(int layer, const Bytes& png, const HostHandler& handler) {}
void PixelExchange::BlendLayerWithRawData(int layer, const Bytes& rgba, int mode, int blendDst, bool linear, int width,
                                          int height) {}
void PixelExchange::SetRenderLayerWithRawData(const Bytes& rgba, bool alphaLocked, const HostHandler& handler,
                                              int width, int height) {}
void PixelExchange::GetLayerCurrentRawData(int layer, const HostHandler& handler, int width, int height,
                                           bool withStroke) {}
void PixelExchange::GetPreviewRawData(const HostHandler& handler, int width, int height, bool checker) {}
void PixelExchange::SetPaper(const Paper& paper, const HostHandler& handler, bool recordUndo) {}
void PixelExchange::SetBackgroundTexture(const Bytes& rgba, int width, int height) {}
void PixelExchange::SetCheckerTexture(const Bytes& rgba, int width, int height) {}
void PixelExchange::ExchangePaper(Paper& other) {}
void PixelExchange::DrawBackground() const {}
void PixelExchange::DrawChecker(const Layer& destination) const {}
void PixelExchange::Reset() {}

}  // namespace engine
