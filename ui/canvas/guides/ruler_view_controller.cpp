#include "ui/canvas/guides/ruler_view_controller.h"

#include "kit/animate.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/guides/bezier_ruler.h"
#include "ui/canvas/guides/circle_ruler.h"
#include "ui/canvas/guides/grid_ruler.h"
#include "ui/canvas/guides/oval_ruler.h"
#include "ui/canvas/guides/shape_ruler.h"
#include "ui/canvas/guides/straight_ruler.h"
#include "ui/canvas/guides/symmetry_ruler.h"
#include "ui/canvas/quillora_view.h"
#include "ui/help/popups/help_popup.h"

namespace {
const QString kHelp = "QuilolraRulersHelp";
constexpr int kHelpTimes = 3;
constexpr double kHelpOffset = 16;

void dismissHelp(bool animated) { QuilloraHelpPopup::dismissHelpForKey(kHelp, animated); }
}  // namespace

QuilloraRulerViewController::QuilloraRulerViewController(QuilloraView& canvas)
    : canvas_(canvas), rulerView_(make<QuilloraRulerView>(canvas)) {
  rulerView_->grabbed.connect(this, "help", [] { dismissHelp(true); });
}

Ref<QuilloraRuler> QuilloraRulerViewController::makeRuler() const {
  switch (type_) {
    case Type::Straight:
      return make<QuilloraStraightRuler>(canvas_);
    case Type::Symmetry:
      return make<QuilloraSymmetryRuler>(canvas_);
    case Type::Grid:
      return make<QuilloraGridRuler>(canvas_);
    case Type::Circle:
      return make<QuilloraCircleRuler>(canvas_);
    case Type::Oval:
      return make<QuilloraOvalRuler>(canvas_);
    case Type::Bezier:
      return make<QuilloraBezierRuler>(canvas_);
    case Type::Shape:
      return make<QuilloraShapeRuler>(canvas_, shape_);
    default:
      return {};
  }
}

void QuilloraRulerViewController::setType(Type type) {
  type_ = type;
  dismissHelp(true);
  rulerView_->setRuler(makeRuler());
  if (ruler()) ruler()->changed.connect(this, "help", [] { dismissHelp(true); });  // it would point at nothing
  QuilloraEngineWrapper::sharedInstance().setMaskPixels({});                       // every guide starts "on line"
  canvas_.setNeedsDisplay();
}

void QuilloraRulerViewController::setShape(RulerShape shape) {
  shape_ = shape;
  if (auto* outline = dynamic_cast<QuilloraShapeRuler*>(ruler())) {
    outline->setType(shape);
    outline->generateMaskIfNeeded();
  }
}

void QuilloraRulerViewController::setDrawOption(DrawOption option) {
  if (!ruler()) return;
  ruler()->setOption(option);
  ruler()->generateMaskIfNeeded();
  if (option != DrawOption::OnLine) ShaderProgram_SetFolder("shaders~coloring/");
}

void QuilloraRulerViewController::showHelpInView(View& screen) {
  dismissHelp(false);
  const RulerHelp help = ruler() ? ruler()->help() : RulerHelp();
  if (help.marks.isEmpty()) return;
  QuilloraHelpPopup::showHelpForKey(help.key, kHelpTimes, [&](qint64) {
    for (QPointF mark : help.marks)
      QuilloraHelpPopup::showCircleHelpForKey(kHelp, screen, canvas_.convertPointToView(mark, &screen), false);
    QuilloraHelpPopup::showArrowBoxHelpForKey(kHelp, screen, canvas_.convertPointToView(help.marks.last(), &screen),
                                              Arrow::BottomLeft, kHelpOffset, help.title, false);
    QuilloraHelpPopup::setDismissModeForKeyWithTap(kHelp, true, QuilloraHelpPopup::kStays);
    QuilloraHelpPopup::setPassThrough(true, kHelp);
  });
}

void QuilloraRulerViewController::setHelperVisible(bool visible, bool animated) {
  if (visible == std::exchange(helperVisible_, visible)) return;
  if (!visible) dismissHelp(animated);
  auto change = [&] { rulerView_->setAlpha(visible ? 1 : 0); };
  if (animated)
    animate({.seconds = 0.1, .delay = 0.1}, change);
  else
    change();
}
