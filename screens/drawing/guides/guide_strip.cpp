#include "screens/drawing/guides/guide_strip.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/guides/ruler_options.h"
#include "ui/canvas/guides/ruler_panels.h"
#include "ui/common/look.h"

namespace {
using OptionsBar = QuilloraRulerOptionsViewController;

double pitch() { return app().device.isPhone() ? 42 : 50; }
}  // namespace

GuideStrip::GuideStrip(View& host, Actions actions) : host_(host), actions_(std::move(actions)) {
  dressPanel(*this, TopLeftCorner | TopRightCorner);
  setAutoresizingMask(FlexibleTop);
  addButton("ql20.close", "guide.close", actions_.close);
  addButton("icon.help", "guide.help", actions_.help);
  shapesButton_ = addButton("tips.universel/tip.ruler.shape", "guide.shapes", [this] { toggleShapePicker(); });
  shapesButton_->setImage(imageNamed("tips.universel/tip.ruler.shape.on"), Control::Selected);
  place(false);
}

Ref<DrawingPimmButton> GuideStrip::addButton(const char* icon, const char* name, std::function<void()> action) {
  auto button = makeIconButton(icon, {pitch() * double(subviews().size()), 0, pitch(), OptionsBar::kHeight});
  button->setName(name);
  button->on(Control::UpInside, this, name, std::move(action));
  addSubview(button);
  return button;
}

void GuideStrip::place(bool shown) {
  const double width = pitch() * (shapesButton_->hidden() ? 2 : 3);
  const double right = host_.width() / 2 - OptionsBar::kLeftOfCentre - OptionsBar::kGap;
  setFrame({right - width, host_.height() - (shown ? OptionsBar::kHeight : 0), width, OptionsBar::kHeight});
  setAlpha(shown ? 1 : 0);
}

void GuideStrip::show(bool withShapes) {
  shapesButton_->setHidden(!withShapes);
  place(false);
  animate({.seconds = 0.2, .touches = true}, [&] { place(true); });
}

void GuideStrip::hide() {
  closeShapePicker();
  animate({.seconds = 0.2}, [&] { place(false); });
}

void GuideStrip::toggleShapePicker() {
  if (shapePicker_) return closeShapePicker();
  shapePicker_ = makeShapePicker(actions_.shape(), [this](RulerShape shape) {
    closeShapePicker();
    actions_.setShape(shape);
  });
  const QSizeF size = shapePicker_->bounds().size();
  const double left = std::max(frame().right() - size.width(), OptionsBar::kGap);
  shapePicker_->setFrame({QPointF(left, frame().top() - OptionsBar::kGap - size.height()), size});
  showPanel(shapePicker_, host_, true, [this] { closeShapePicker(); });
  shapesButton_->setSelected(true);
}

void GuideStrip::closeShapePicker() {
  removePanel(std::exchange(shapePicker_, nullptr), true);
  shapesButton_->setSelected(false);
}
