#include "screens/drawing/tools/quick_sizes.h"

#include "services/app.h"
#include "ui/common/look.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/brush_settings.h"
#include "ui/tools/brushes/preset_tip.h"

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

bool hasWidth(const PresetName& preset) { return !toolOf(preset).fills && !toolOf(preset).cuts; }

// Of the thin and the bold variant, as the preset names them.
struct Factors {
  float width = 1, opacity = 1;
};

Factors factorsOf(QuickSize size) {
  const auto attributes = attributesOfPreset(currentPresetName());
  if (!attributes) return {};
  const QuilloraPresetXMLParserDelegate preset(*attributes);
  const auto orOne = [](double factor) { return factor > 0 ? float(factor) : 1; };
  if (size == QuickSize::Low) return {orOne(preset.layerLowWidth), orOne(preset.layerLowOpacity)};
  return {orOne(preset.layerHighWidth), orOne(preset.layerHighOpacity)};
}

// A size is a share of the way from the brush's thinnest line to its widest, which only the engine knows.
float sizeOfWidthTimes(float size, float factor) {
  const auto widthAt = [](float share) {
    Engine_SetSize(share);
    return Engine_GetSize();
  };
  const float thinnest = widthAt(0), widest = widthAt(1);
  if (widest <= thinnest) return size;
  return std::clamp((widthAt(size) * factor - thinnest) / (widest - thinnest), 0.0f, 1.0f);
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
    button->on(Control::UpInside, this, "choose", [this](Control& dot) {
      if (toolHost()->isCanvasBusy()) return;
      toolHost()->popAllBoxAndMenu(true);
      choose(QuickSize(dot.tag()));
    });
    addSubview(button);
    dots_ << button;
  }
  app().notices.observe(QuilloraSettings::kDidChange, this, "sizes", [this](const Notice&) { showChoice(); });
}

void QuickSizesView::choose(QuickSize size) {
  if (std::exchange(chosen_, size) == size) return;
  const auto settings = QuilloraSettings::sharedSettings();
  const QString key = QuilloraSettings::presetIsFill().text;
  settings->set(settings->record(key), key);
}

void QuickSizesView::scaleBrush(float opacity) {
  const PresetName preset = currentPresetName();
  if (chosen_ == QuickSize::Own || !hasWidth(preset)) return;
  const Factors times = factorsOf(chosen_);
  Engine_SetOpacity(std::min(opacity * times.opacity, 1.0f));
  Engine_SetSize(toolOf(preset).hasCells ? pixelWidthOfSize(width_) * times.width
                                         : sizeOfWidthTimes(width_, times.width));
}

void QuickSizesView::showChoice() {
  const bool usable = hasWidth(currentPresetName());
  setUserInteractionEnabled(usable);
  setAlpha(usable ? 1 : kDisabled);
  for (const auto& dot : dots_) dot->setSelected(usable && QuickSize(dot->tag()) == chosen_);
}
