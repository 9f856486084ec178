#include "ui/canvas/lasso_reply.h"

#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/geometry.h"

float currentRotation(const QuilloraView& view) { return float(transformRotationAngle(view.transform())); }

void answerLasso(QuilloraView& view, const QPolygonF& outline) {
  auto* guide = QuilloraTouch::brushHandler();
  QList<QPolygonF> paths;
  if (!outline.isEmpty()) paths = guide ? guide->modifyFillPathPoints(outline) : QList<QPolygonF>{outline};
  std::vector<float> points;
  std::vector<PathInfo> infos;
  for (const auto& path : paths) {
    infos.push_back({std::int64_t(points.size() / 2), path.size()});
    for (QPointF p : path) points.insert(points.end(), {float(p.x()), float(p.y())});
  }

  auto& bridge = QuilloraEngineWrapper::sharedInstance();
  const int layer = bridge.currentLayerIndex();
  TesselationResult result{.clearFirst = true, .alphaLocked = bridge.isLayerAlphaLockedAtIndex(layer)};
  const bool cutting = view.isCutting();
  if (!cutting) {
    view.quilloraDelegate->viewWillBeFilled(view);
    const FillSettings& filling = view.filling;
    result.pathCount = int(infos.size());
    result.points = points;
    result.pathInfos = infos;
    if (!filling.edgePreset.isEmpty()) result.outlinePreset = PresetName{filling.edgePreset}.path().toStdString();
    result.opacity = filling.opacity;
    result.grainAngle = currentRotation(view) + filling.rotation;
    result.grainScale = filling.calibratedScale();
    result.grains = filling.engineGrains();
  }
  // The outline is drawn with a brush. A guide bends it only if it asks to.
  const bool enabled = QuilloraTouch::areModifiersEnabled();
  QuilloraTouch::setModifiersEnabled(enabled && guide && guide->shouldEnableFillModifiers());
  Engine_SetTesselationResult(std::move(result));
  QuilloraTouch::setModifiersEnabled(enabled);
  if (!cutting) return;

  view.quilloraDelegate->viewWillEraseWithMask(view);
  if (points.empty())
    Engine_CreateStickerFromLayer(layer);
  else
    Engine_EraseLayerWithPaths(layer, int(infos.size()), points, infos);
  bridge.copyStickerToPasteBoard();
  view.setNeedsDisplay();
}
