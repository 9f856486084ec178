#include "ui/drawing/tools/tool_tray.h"

#include "ui/common/look.h"
#include "ui/common/tools.h"

namespace {
struct ToolButton : DrawingPimmButton {
  using DrawingPimmButton::DrawingPimmButton;
  std::function<bool(const Wheel&)> onWheel;
  bool wheelMoved(const Wheel& wheel) override { return onWheel(wheel); }
};
}  // namespace

void ToolTray::addButtons(View& host, QRectF (*frameOfSlot)(int)) {
  int slot = 0;
  for (const Tool& tool : kTray) {
    const QString key = tool.key;
    auto button = make<ToolButton>(frameOfSlot(slot++));
    button->onWheel = [this, key](const Wheel& wheel) { return actions.turned && actions.turned(key, wheel); };
    button->setName("tool." + key);
    button->on(Control::UpInside, this, "tool", [this, key] { tapped(key); });
    host.addSubview(button);
    buttons_[key] = button;
  }
}

void ToolTray::dip(const QColor& paint) {
  constexpr QSizeF kPicture{38, 38};
  for (auto& [key, button] : buttons_)
    button->setImage(imageNamedInColor("tool." + key, visibleOnPanel(paint), kPicture));
}

void ToolTray::showGuide(bool lies) { button("ruler").setBackgroundColor(lies ? colorNamed("blush") : QColor()); }
