#include "app/prompts/prompt_views.h"

#include "kit/animate.h"
#include "ui/common/look.h"

namespace {
constexpr double kDissolve = 0.3;  // seconds
}

Ref<DrawingPimmButton> makeAccentButton(const QString& title, QRectF frame, double fontSize, double cornerRadius) {
  auto button = make<DrawingPimmButton>(frame);
  button->setTitle(title);
  button->setTitleColor(Qt::white);
  button->setTitleColor(colorNamed("blush"), Control::Highlighted);
  TextLook look = button->titleLabel().look();
  look.font = systemFont(fontSize, 600);
  look.minimumScale = 0.4;
  button->titleLabel().setLook(look);
  button->contentInsets = {16, 0, 16, 0};
  button->setBackgroundColor(colorNamed("accent"));
  button->setCornerRadius(cornerRadius);
  return button;
}

Ref<Label> makeCenteredLabel(QRectF frame, const QFont& font, const QColor& color) {
  auto label = make<Label>(frame);
  label->setLook({.font = font, .color = color, .alignment = Qt::AlignHCenter | Qt::AlignTop, .lines = 0});
  return label;
}

void presentDissolving(const Ref<Controller>& controller, Presentation style) {
  presentOnTop(controller, style, false);
  View* const overlay = controller->view().superview();
  if (!overlay) return;
  overlay->setAlpha(0);
  animate({.seconds = kDissolve, .touches = true}, [&] { overlay->setAlpha(1); });
}

// A picture of it fades, so that the controller is gone at once and can't be answered twice.
void dismissDissolving(Controller& controller) {
  View* const overlay = controller.view().superview();
  if (!overlay || !controller.presenting()) return;
  const auto picture = make<ImageView>(overlay->snapshotImage());
  picture->setFrame(overlay->frame());
  overlay->superview()->addSubview(picture);
  animate(
      {.seconds = kDissolve}, [&] { picture->setAlpha(0); }, [picture] { picture->removeFromSuperview(); });
  controller.dismiss(false);
}
