#include "ui/tools/brushes/size_wheel.h"

#include <cmath>

#include "kit/animate.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/brush_settings.h"

namespace {
constexpr double kNotch = 48, kStep = 0.04, kGamma = 1.5;  // points of a notch; a share of the way to the widest
constexpr double kRest = 0.8, kFade = 0.2;                 // seconds
constexpr double kSample = 120, kGap = 12;                 // points
}  // namespace

bool SizeWheel::isOfUse() {
  const Tool& kind = toolOf(currentPresetName());
  return !kind.fills && !kind.cuts;
}

bool SizeWheel::turn(const Wheel& wheel, const View& tool) {
  if (!isOfUse() || wheel.delta.y() == 0) return false;
  if (toolHost()->isCanvasBusy()) return true;
  const auto settings = QuilloraSettings::sharedSettings();
  const QString key = QuilloraSettings::presetIsFill().text;
  BrushRecord record = settings->record(key);
  // Thin brushes change by less, so that a notch looks the same everywhere.
  const double place = std::pow(record.size, 1 / kGamma) + wheel.delta.y() / kNotch * kStep;
  record.size = float(std::pow(std::clamp(place, 0., 1.), kGamma));
  settings->set(record, key);
  showSample(tool, record.opacity);
  loop().after(kRest, this, "rest", [this] { rest(); });
  return true;
}

void SizeWheel::showSample(const View& tool, double opacity) {
  View* const screen = toolHost()->screenView();
  if (!screen) return;
  const QRectF button = tool.convertRectToView(tool.bounds(), screen);
  QRectF frame(button.right() + kGap, button.center().y() - kSample / 2, kSample, kSample);
  if (frame.right() > screen->width()) frame.moveBottomLeft({button.left(), button.top() - kGap});
  frame.moveTop(std::clamp(frame.top(), kGap, std::max(kGap, screen->height() - kSample - kGap)));
  if (!sample_) {
    sample_ = make<QuilloraPreviewView>(frame);
    sample_->setUserInteractionEnabled(false);
    sample_->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
    screen->addSubview(sample_);
  }
  const NoAnimation atOnce;
  sample_->setFrame(frame);
  sample_->setAlpha(1);
  const QColor paint =
      Engine_GetBrushTraits().color ? visibleOnPanel(opaqueColor(toolHost()->color())) : colorNamed("quiet");
  sample_->show(paint, opacity, Engine_GetSize());
}

void SizeWheel::rest() {
  QuilloraSettings::sharedSettings()->synchronize();
  if (!sample_) return;
  const Ref<View> sample = std::exchange(sample_, nullptr);
  animate(
      {.seconds = kFade}, [&] { sample->setAlpha(0); }, [sample] { sample->removeFromSuperview(); });
}
