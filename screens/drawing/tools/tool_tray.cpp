#include "screens/drawing/tools/tool_tray.h"

#include "ui/common/look.h"
#include "ui/common/tools.h"

namespace {
struct ToolButton : DrawingPimmButton {
  using DrawingPimmButton::DrawingPimmButton;
  std::function<bool(const Wheel&)> onWheel;
  std::function<bool()> hasSize;
  bool wheelMoved(const Wheel& wheel) override { return onWheel(wheel); }
  QString tooltip() const override {
    const QString name = DrawingPimmButton::tooltip();
    return hasSize() ? tr("%1: turn the wheel to change its size").arg(name) : name;
  }
};
}  // namespace

void ToolTray::addButtons(View& host, QRectF (*frameOfSlot)(int)) {
  int slot = 0;
  for (const Tool& tool : kTray) {
    const QString key = tool.key;
    auto button = make<ToolButton>(frameOfSlot(slot++));
    button->onWheel = [this, key](const Wheel& wheel) { return actions.turned && actions.turned(key, wheel); };
    button->hasSize = [this, key] { return actions.hasSize && actions.hasSize(key); };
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
