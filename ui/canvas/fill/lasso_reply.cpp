#include "ui/canvas/fill/lasso_reply.h"

#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/input/direction_lock.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/geometry.h"

namespace {

// Nothing lies between there and back.
bool isLine(const QPolygonF& outline) {
  constexpr double kWidth = 3;  // canvas points
  double area = 0, length = 0;
  for (qsizetype i = 0; i < outline.size(); ++i) {
    const QPointF from = outline[i], to = outline[(i + 1) % outline.size()];
    area += from.x() * to.y() - from.y() * to.x();  // twice
    length += distanceBetweenPoints(from, to);
  }
  return std::abs(area) < kWidth * length;
}

}  // namespace

float currentRotation(const QuilloraView& view) { return float(transformRotationAngle(view.transform())); }

TesselationResult fillingReply(QuilloraView& view) {
  const auto& bridge = QuilloraEngineWrapper::sharedInstance();
  TesselationResult result{.clearFirst = true,
                           .alphaLocked = bridge.isLayerAlphaLockedAtIndex(bridge.currentLayerIndex())};
  if (view.isCutting()) return result;
  view.quilloraDelegate->viewWillBeFilled(view);
  const FillSettings& filling = view.filling;
  if (!filling.edgePreset.isEmpty()) result.outlinePreset = PresetName{filling.edgePreset}.path().toStdString();
  result.opacity = filling.opacity;
  result.grainAngle = currentRotation(view) + filling.rotation;
  result.grainScale = filling.calibratedScale();
  result.grains = filling.engineGrains();
  return result;
}

void sendReply(void (*send)(TesselationResult), TesselationResult result) {
  auto* guide = QuilloraTouch::brushHandler();
  const bool enabled = QuilloraTouch::areModifiersEnabled();
  QuilloraTouch::setModifiersEnabled(enabled && guide && guide->shouldEnableFillModifiers());
  send(std::move(result));
  QuilloraTouch::setModifiersEnabled(enabled);
}

void answerLasso(QuilloraView& view, QPolygonF outline) {
  if (view.directionLocked() && !outline.isEmpty())
    outline << view.directionLock().corner(outline.last(), outline.first());
  auto* guide = QuilloraTouch::brushHandler();
  QList<QPolygonF> paths;
  if (!outline.isEmpty()) paths = guide ? guide->modifyFillPathPoints(outline) : QList<QPolygonF>{outline};
  std::vector<float> points;
  std::vector<PathInfo> infos;
  for (const auto& path : paths) {
    infos.push_back({std::int64_t(points.size() / 2), path.size()});
    for (QPointF p : path) points.insert(points.end(), {float(p.x()), float(p.y())});
  }

  TesselationResult result = fillingReply(view);
  if (!view.isCutting()) {
    result.pathCount = int(infos.size());
    result.points = points;
    result.pathInfos = infos;
  }
  sendReply(Engine_SetTesselationResult, std::move(result));
  if (!view.isCutting()) return;

  auto& bridge = QuilloraEngineWrapper::sharedInstance();
  const int layer = bridge.currentLayerIndex();
  view.quilloraDelegate->viewWillEraseWithMask(view);
  if (points.empty())
    Engine_CreateStickerFromLayer(layer);
  else
    Engine_EraseLayerWithPaths(layer, int(infos.size()), points, infos);
  bridge.copyStickerToPasteBoard(tr(isLine(outline) ? "Draw around a part to cut it out" : "This layer is empty here"));
  view.setNeedsDisplay();
}
