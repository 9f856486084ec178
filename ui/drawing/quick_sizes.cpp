#include "ui/tools/brushes/quick_sizes.h"

#include "services/app.h"
#include "ui/common/look.h"
#include "ui/tools/brushes/brush_settings.h"

namespace {
constexpr double kDisabled = 0.35;

struct Dot {
  const char* name;
  double diameter;
};
constexpr Dot kDots[] = {{"size.low", 6}, {"size.own", 12}, {"size.high", 18}};

Image disc(double diameter, const QColor& color) {
  return drawImage({diameter, diameter}, app().device.scale, [&](QPainter& painter) {
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawEllipse(QRectF(0, 0, diameter, diameter));
  });
}
}  // namespace

QuickSizesView::QuickSizesView(QRectF frame) : View(frame) {
  const double pitch = width() / std::size(kDots);
  for (const Dot& dot : kDots) {
    auto button = make<DrawingPimmButton>(QRectF(pitch * double(dots_.size()), 0, pitch, height()));
    button->setName(dot.name);
    button->setTag(dots_.size());
    button->setImage(disc(dot.diameter, colorNamed("ink")));
    for (int state : {Control::Highlighted, Control::Selected})
      button->setImage(disc(dot.diameter, colorNamed("accent")), state);
    button->on(Control::UpInside, this, "choose", &QuickSizesView::choose);
    addSubview(button);
    dots_ << button;
  }
  app().notices.observe(QuilloraSettings::kDidChange, this, "sizes", [this](const Notice&) { showChoice(); });
}

void QuickSizesView::choose(Control& dot) {
  if (toolHost()->isCanvasBusy()) return;
  toolHost()->popAllBoxAndMenu(true);
  QuilloraSettings::sharedSettings()->setQuickSize(QuickSize(dot.tag()));
}

void QuickSizesView::showChoice() {
  const PresetName preset = presetInHand();
  const bool hasWidth = !preset.isFill() && preset.family() != "cutter";
  setUserInteractionEnabled(hasWidth);
  setAlpha(hasWidth ? 1 : kDisabled);
  const QuickSize chosen = QuilloraSettings::sharedSettings()->quickSize();
  for (const auto& dot : dots_) dot->setSelected(hasWidth && QuickSize(dot->tag()) == chosen);
}
