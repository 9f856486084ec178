#include "ui/tools/colors/mix_panel.h"

#include "document/drawing/color_palettes.h"
#include "document/drawing/quillora_document.h"
#include "kit/input/gesture.h"
#include "services/app.h"
#include "ui/common/look.h"

using Panel = QuilloraMixColorViewController;
using Box = DrawingPimmBoxSystemViewController;

namespace {
constexpr double kRim = 6, kGap = 8;  // points
constexpr int kMaximum = QuilloraMixColorView::positionMaximum;
const QString kPositionKey = "QuilloraMixColorView.position";
}  // namespace

Panel::QuilloraMixColorViewController(Ref<QuilloraColorBoxViewController> mainBar, const QColor& inUse, Actions actions)
    : mainBar_(std::move(mainBar)),
      mixColorView_(make<QuilloraMixColorView>(QRectF({}, kSize).adjusted(kRim, kRim, -kRim, -kRim))),
      actions_(std::move(actions)) {
  mixColorView_->setColor(1, inUse);
  ownBar_->updater = this;
  ownBar_->setDefault();
  if (const QVariant position = app().defaults.value(kPositionKey); position.isValid())
    mixColorView_->setPosition(position.toInt());
  app().notices.observe(kCreateColorPanel, this, "create", [this](const Notice& notice) {
    if (notice.info.value("reset").toBool()) takeColorsOfDrawing();
  });
}

void Panel::loadView() {
  setView(make<View>(QRectF({}, kSize)));
  dressPanel(view());
  view().addSubview(mixColorView_);
  mixColorView_->setName("mix");
  mixColorView_->on(Control::ValueChanged, this, "mix", [this] {
    moveTo(mixColorView_->position());
    toolHost()->autoColor(false);
  });
  for (int which : {0, 1}) {
    Control& end = mixColorView_->end(which);
    end.setName(which ? "mix.color1" : "mix.color0");
    end.on(Control::UpInside, this, "bar", [this, which] { which ? actions_.toggleMainBar() : toggleOwnBar(); });
    auto press = make<LongPress>();
    press->on(this, "edit", [this, which](Gesture& gesture) {
      if (gesture.state() == Gesture::Began) edit(which);
    });
    end.addGestureRecognizer(press);
  }
}

void Panel::moveTo(int position) {
  mixColorView_->setPosition(position);
  app().defaults.set(kPositionKey, mixColorView_->position());
  actions_.mixed(mixColorView_->interpolatedColor());
}

QColor Panel::colorForPicker() const {
  return mixColorView_->position() == kMaximum ? mixColorView_->color1() : mixColorView_->color0();
}

void Panel::updateColorWithIndex(int, const ColorComponents& color, const ColorComponents&, const ColorComponents*) {
  if (opaqueColor(color) == mixColorView_->color0()) return;
  mixColorView_->setColor(0, opaqueColor(color));
  if (mixColorView_->position() < kMaximum) moveTo(mixColorView_->position());
}

// The bars have found theirs already, unless the palette lacks them.
void Panel::takeColorsOfDrawing() {
  const auto drawing = QuilloraDocument::currentDocument();
  if (!drawing) return;
  const auto take = [&](int which, const std::optional<QColor>& color, int index, QuilloraColorBoxViewController& bar) {
    if (!color || index >= 0) return;
    mixColorView_->setColor(which, *color);
    bar.deselect();
  };
  take(0, drawing->state.color0, drawing->color0Index(), *ownBar_);
  take(1, drawing->state.color1, drawing->color1Index(), *mainBar_);
  moveTo(mixColorView_->position());
}

void Panel::toggleOwnBar() {
  if (Box::currentBox() == ownBar_.get()) return Box::popCurrentBoxAnimated(true);
  toolHost()->popAllBoxAndMenu(true);  // first: the panel moves when the main bar goes
  View& interface = *view().superview();
  ownBar_->setRightMargin(interface.width() - view().frame().left() + kGap);
  Box::pushBox(ownBar_, interface, int(interface.subviews().size()), this, true);
}

// A colour of the palette is replaced there; another one is added to it.
void Panel::edit(int which) {
  moveTo(which ? kMaximum : 0);
  QuilloraColorBoxViewController& bar = which ? *mainBar_ : *ownBar_;
  const bool inPalette = indexOfColor(ColorPalettes::shared().currentColors(), colorForPicker()) >= 0;
  if (inPalette)
    bar.editSelectedColor(true);
  else
    bar.addColorFromSelectedColor();
}

void Panel::takeForOwnColor(const QColor& picked) {
  const int index = indexOfColor(ColorPalettes::shared().currentColors(), picked);
  if (index < 0) {
    ownBar_->deselect();
    mixColorView_->setColor(0, picked);
  } else {
    ownBar_->setColorIndex(index);
  }
  moveTo(0);
  if (auto* picker = ownBar_->colorPicker()) picker->takeColor(picked);
}

void Panel::removeFromScreen() {
  if (Box::currentBox() == ownBar_.get()) Box::popCurrentBoxAnimated(true);
  QuilloraColorBoxViewController::cancelColorPicker();
  view().removeFromSuperview();
  app().defaults.remove(kPositionKey);  // the next panel starts with the colour in use
}
