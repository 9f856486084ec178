#include "screens/drawing/tools/fill_tap.h"

#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/fill/lasso_reply.h"
#include "ui/canvas/quillora_view.h"

void fillAtPoint(QuilloraView& canvas, QPointF point) {
  if (!canvas.quilloraFrame().contains(point)) return;  // beside the paper
  auto& bridge = QuilloraEngineWrapper::sharedInstance();
  bridge.dryIfNeededWithCompletion(
      [&bridge, view = Weak<QuilloraView>(&canvas), x = float(point.x()), y = float(point.y())] {
        if (!view) return;
        view->makeCurrent();  // the animation takes its first picture at once, without the engine's queue
        Engine_StartFillAnimation(x, y);
        const FillSettings& filling = view->filling;
        Engine_FillLayerWithColorAtPosition(bridge.currentLayerIndex(), filling.engineGrains(), x, y, filling.opacity,
                                            currentRotation(*view) + filling.rotation, filling.calibratedScale());
        view->display();
        Engine_PlayFillAnimation();
        view->setNeedsDisplay();
      });
}
