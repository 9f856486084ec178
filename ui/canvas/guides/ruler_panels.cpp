#include "ui/canvas/guides/ruler_panels.h"

#include "kit/animate.h"
#include "kit/controls/wheel_picker.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/canvas/guides/symmetry_ruler.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/look.h"
#include "ui/common/sliders.h"

namespace {

constexpr double kFade = 0.2;
constexpr double kCell = 50, kGap = 8, kSymmetryWidth = 203, kWheelHeight = 92;
constexpr int kSmallestGrid = 2, kLargestGrid = 20, kWidestAngle = 90;

Ref<View> makePanel(QRectF frame) {
  auto panel = make<View>(frame);
  dressPanel(*panel);
  return panel;
}

Ref<WheelPicker> makeNumberWheel(QRectF frame, int first, int last, int value, std::function<void(int)> choose) {
  QStringList titles;
  for (int number = first; number <= last; ++number) titles << QString::number(number);
  auto wheel = make<WheelPicker>(frame, titles);
  wheel->selectRow(value - first);
  wheel->on(Control::ValueChanged, wheel.get(), "choose",
            [wheel = wheel.get(), first, choose] { choose(first + wheel->selectedRow()); });
  return wheel;
}

void showAxisCount(View& panel, int count) {
  for (auto& button : panel.subviews()) {
    const bool chosen = button->tag() == count;
    button->setBackgroundColor(chosen ? colorNamed("accent") : QColor());
    button->setTintColor(chosen ? QColor(Qt::white) : colorNamed("ink"));
  }
}

Ref<View> makeAxisCountOptionsView(QuilloraSymmetryRuler& ruler) {
  auto panel = makePanel({0, 0, kSymmetryWidth, kCell});
  for (int count = 1; count <= QuilloraSymmetryRuler::kMostAxes; ++count) {
    auto button = make<DrawingPimmButton>(QRectF(4 + 49 * (count - 1), 4, 48, kCell - 8));
    button->setImage(imageNamed(QString("bt.ruler.axis.%1").arg(count)).asTemplate());
    button->setName(QString("axes.%1").arg(count));
    button->setCornerRadius(8);
    button->setTag(count);
    button->on(Control::UpInside, &ruler, "symmetryAxis", [&ruler, count](Control& sender) {
      ruler.setAxisCount(count);
      showAxisCount(*sender.superview(), count);
    });
    panel->addSubview(button);
  }
  showAxisCount(*panel, ruler.axisCount());
  return panel;
}

Image shapeIcon(RulerShape shape, const QColor& color) {
  constexpr double kIcon = 28, kOutline = 24;
  return drawImage({kIcon, kIcon}, app().device.scale, [&](QPainter& painter) {
    const Path outline = bezierPathForShape(shape);
    const QRectF box = outline.bounds();
    const double scale =
        (shape == RulerShape::Rectangle ? kOutline - 4 : kOutline) / std::max(box.width(), box.height());
    painter.strokePath(outline.mapped(similarity(box.center(), {kIcon / 2, kIcon / 2}, scale, 0)).painterPath(),
                       QPen(color, 1.75, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  });
}

}  // namespace

Ref<View> makeSymmetryPanel(QuilloraSymmetryRuler& ruler) {
  auto angleOptionsView = makePanel({0, kCell + kGap, kSymmetryWidth, kWheelHeight});
  angleOptionsView->addSubview(makeNumberWheel(angleOptionsView->bounds(), -kWidestAngle, kWidestAngle,
                                               int(std::lround(ruler.angle() * 180 / M_PI)),
                                               [ruler = Weak<QuilloraSymmetryRuler>(&ruler)](int degrees) {
                                                 if (ruler) ruler->setAngle(degrees * M_PI / 180);
                                               }));
  auto both = make<View>(QRectF(0, 0, kSymmetryWidth, angleOptionsView->frame().bottom()));
  both->addSubview(makeAxisCountOptionsView(ruler));
  both->addSubview(angleOptionsView);
  return both;
}

Ref<View> makeGridSizePanel(QuilloraView& canvas) {
  auto sizeOptionsView = makePanel({0, 0, 140, 160});
  auto caption = makeCaption(tr("Size"), {0, 2, sizeOptionsView->width(), 28});
  caption->setAlignment(Qt::AlignCenter);
  auto sizeSlider = make<LinearSlider>(QRectF(12, 122, sizeOptionsView->width() - 24, 36));
  sizeSlider->setMin(kSmallestGrid);
  sizeSlider->setMax(kLargestGrid);
  sizeSlider->setSize(canvas.directionLockedGridSize);
  auto sizePickerView = makeNumberWheel({0, 30, sizeOptionsView->width(), kWheelHeight}, kSmallestGrid, kLargestGrid,
                                        int(canvas.directionLockedGridSize),
                                        [&canvas, slider = Weak<LinearSlider>(sizeSlider)](int size) {
                                          canvas.directionLockedGridSize = size;
                                          if (slider) slider->setSize(size);
                                        });
  sizeSlider->on(Control::ValueChanged, sizePickerView.get(), "size",
                 [&canvas, wheel = sizePickerView.get()](Control& slider) {
                   const auto size = std::lround(static_cast<LinearSlider&>(slider).size());
                   canvas.directionLockedGridSize = double(size);
                   wheel->selectRow(int(size) - kSmallestGrid);
                 });
  for (const auto& part : QList<Ref<View>>{caption, sizePickerView, sizeSlider}) sizeOptionsView->addSubview(part);
  return sizeOptionsView;
}

Ref<View> makeShapePicker(RulerShape chosen, std::function<void(RulerShape)> choose) {
  constexpr int kColumns = 4;
  auto panel = makePanel({0, 0, kColumns * kCell, kRulerShapes / kColumns * kCell});
  for (int i = 0; i < kRulerShapes; ++i) {
    const auto shape = RulerShape(i);
    auto button = make<DrawingPimmButton>(QRectF(i % kColumns * kCell, i / kColumns * kCell, kCell, kCell));
    button->setImage(shapeIcon(shape, colorNamed(shape == chosen ? "accent" : "ink")));
    button->setName(QString("shape.%1").arg(i));
    button->on(Control::UpInside, panel.get(), "shape", [choose, shape] { choose(shape); });
    panel->addSubview(button);
  }
  return panel;
}

void showPanel(const Ref<View>& panel, View& host, bool animated, std::function<void()> close) {
  panel->setAutoresizingMask(FlexibleTop);
  host.addSubview(panel);
  presentOverlay(*panel, {.cancel = std::move(close), .modal = false});
  if (!animated) return;
  panel->setAlpha(0);
  animate({.seconds = kFade, .touches = true}, [&] { panel->setAlpha(1); });
}

void removePanel(const Ref<View>& panel, bool animated) {
  if (!panel) return;
  withdrawOverlay(*panel);
  if (!animated) return panel->removeFromSuperview();
  animate(
      {.seconds = kFade}, [&] { panel->setAlpha(0); }, [panel] { panel->removeFromSuperview(); });
}
