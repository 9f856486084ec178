#include "ui/tools/layers/debug_panel.h"

#include "kit/controls/wheel_picker.h"
#include "kit/controls/widgets.h"
#include "ui/common/look.h"

namespace {
constexpr double kInset = 16, kColumn = 136, kRow = 48, kWheel = 144;
}

void QuilloraDebugViewController::loadView() {
  setView(make<View>(QRectF(0, 0, 2 * (kInset + kColumn), 2 * kRow + kWheel + kInset)));
  dressPanel(view());

  const auto erase = makeTextButton(tr("Erase"), {kInset, 0, kColumn, kRow}, Qt::AlignLeft);
  erase->on(Control::UpInside, this, "erase", [this] { delegate->debugViewWillErase(*this); });
  view().addSubview(erase);
  const auto close = makeTextButton(tr("Close"), {kInset + kColumn, 0, kColumn, kRow}, Qt::AlignRight, true);
  close->on(Control::UpInside, this, "close", [this] { delegate->debugViewWillClose(*this); });
  view().addSubview(close);

  using Layer = QuilloraDebugViewControllerDelegate::Layer;
  addWheel(kInset, {"Background", "Foreground"},
           [this](int row) { delegate->debugViewWillChangeLayer(*this, Layer(row)); });
  addWheel(kInset + kColumn, {"Normal", "Multiply", "Screen"},
           [this](int row) { delegate->debugViewWillChangeBlendMode(*this, LayerBlend(row)); });

  const auto opacity = make<Slider>(QRectF(kInset, kRow + kWheel, 2 * kColumn, kRow));
  opacity->setValue(1);
  opacity->on(Control::UpInside | Control::UpOutside, this, "opacity",
              [this, slider = opacity.get()] { delegate->debugViewWillChangeOpacity(*this, slider->value()); });
  view().addSubview(opacity);
}

void QuilloraDebugViewController::addWheel(double x, const QStringList& titles, std::function<void(int)> chosen) {
  const auto wheel = make<WheelPicker>(QRectF(x, kRow, kColumn, kWheel), titles);
  wheel->on(Control::ValueChanged, this, "choose", [chosen, wheel = wheel.get()] { chosen(wheel->selectedRow()); });
  view().addSubview(wheel);
}
