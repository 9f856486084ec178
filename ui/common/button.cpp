#include "ui/common/button.h"

#include "services/app.h"
#include "services/info_settings.h"

namespace {

constexpr double kCircle = 46;  // points

struct AllButtons {
  std::vector<Weak<DrawingPimmButton>> live;
  bool zenMode = false;
};
AllButtons& allButtons() { return app().shared<AllButtons>(); }

}  // namespace

DrawingPimmButton::DrawingPimmButton(QRectF frame) : Button(frame) {
  auto& live = allButtons().live;
  std::erase_if(live, [](auto& button) { return !button; });
  live.push_back(this);
}

void DrawingPimmButton::enableZenMode() {
  allButtons().zenMode = true;
  update();
}
void DrawingPimmButton::disableZenMode() {
  allButtons().zenMode = false;
  update();
}
bool DrawingPimmButton::isZenModeEnabled() { return allButtons().zenMode; }
void DrawingPimmButton::update() {
  loop().post([] {
    for (auto& button : allButtons().live)
      if (button) button->setNeedsDisplay();
  });
}

// --- Tints ----------------------------------------------------------------------------------------------------------

DrawingPimmButton::Look* DrawingPimmButton::look(int state) {
  return state == Normal ? &looks_[0] : state == Highlighted ? &looks_[1] : nullptr;
}

void DrawingPimmButton::setTint(const QColor& color) {
  for (auto& look : looks_) look.tint = color;
}
void DrawingPimmButton::setTint(const QColor& color, int state) {
  if (auto* l = look(state)) l->tint = color;
}
QColor DrawingPimmButton::tintForState(int state) const { return look(state) ? look(state)->tint : QColor(); }

void DrawingPimmButton::useBackgroundTint(bool use, int state) {
  if (auto* l = look(state)) l->tintsBackground = use;
}
void DrawingPimmButton::useForegroundTint(bool use, int state) {
  if (auto* l = look(state)) l->tintsForeground = use;
}
bool DrawingPimmButton::isBackgroundTintForState(int state) const {
  return look(state) && look(state)->tintsBackground;
}
bool DrawingPimmButton::isForegroundTintForState(int state) const {
  return look(state) && look(state)->tintsForeground;
}

// A picture for the normal state serves both until the highlighted one gets its own.
void DrawingPimmButton::record(Image Look::*picture, const Image& image, int state) {
  auto& [normal, highlighted] = looks_;
  if (state == Highlighted) highlighted.*picture = image;
  if (state != Normal) return;
  if ((highlighted.*picture).pixels.cacheKey() == (normal.*picture).pixels.cacheKey()) highlighted.*picture = image;
  normal.*picture = image;
}

void DrawingPimmButton::setImage(const Image& image, int state) {
  record(&Look::foreground, image, state);
  Button::setImage(image, state);
}
void DrawingPimmButton::setBackgroundImage(const Image& image, int state) {
  record(&Look::background, image, state);
  Button::setBackgroundImage(image, state);
}

void DrawingPimmButton::setup() {
  for (int state : {Normal, Highlighted}) {
    setup(&Look::background, state, look(state)->tintsBackground);
    setup(&Look::foreground, state, look(state)->tintsForeground);
  }
}

// Only shown: the given pictures stay, so that the next tint starts from them.
void DrawingPimmButton::setup(Image Look::*picture, int state, bool useTint) {
  const Look& l = *look(state);
  if (!l.tint.isValid()) return;
  const Image image = rendered(l.*picture, l.tint, useTint);
  if (image.isNull()) return;
  picture == &Look::background ? Button::setBackgroundImage(image, state) : Button::setImage(image, state);
}

Image DrawingPimmButton::rendered(const Image& source, const QColor& tint, bool useTint) const {
  if (!useTint) return source;
  const QSize size = source.isNull() ? bounds().size().toSize() : source.pixels.size();
  if (size.isEmpty()) return {};
  Image result = source;
  result.isTemplate = false;
  QImage shape = source.pixels.convertToFormat(QImage::Format_ARGB32_Premultiplied);
  if (shape.isNull()) {
    shape = QImage(size, QImage::Format_ARGB32_Premultiplied);
    shape.fill(Qt::white);
  }
  if (type_ == Silhouette) {
    QPainter painter(&shape);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(shape.rect(), tint);
  } else if (type_ == Shaded) {
    // Dark parts take the tint, light ones stay white.
    for (int y = 0; y < size.height(); ++y) {
      auto* pixel = reinterpret_cast<QRgb*>(shape.scanLine(y));
      for (int x = 0; x < size.width(); ++x, ++pixel) {
        const QRgb c = qUnpremultiply(*pixel);
        const int light = qGray(c);
        auto screen = [light](int channel) { return 255 - (255 - light) * (255 - channel) / 255; };
        *pixel = qPremultiply(qRgba(screen(tint.red()), screen(tint.green()), screen(tint.blue()), qAlpha(c)));
      }
    }
  } else {
    shape.fill(Qt::transparent);
  }
  result.pixels = shape;
  return result;
}

// --- Touches --------------------------------------------------------------------------------------------------------

// A disabled button is hit all the same, so that its touches don't fall through to what lies behind.
View* DrawingPimmButton::hitTest(QPointF point) { return View::hitTest(point); }

void DrawingPimmButton::setUserInteractionEnabled(bool enabled) {
  Button::setUserInteractionEnabled(enabled);
  if (!enabled && touched_) discard_ = true;
}

void DrawingPimmButton::touchesBegan(const Touches& touches, const TouchEvent& event) {
  touched_ = true;
  if (enabled()) Button::touchesBegan(touches, event);
}

void DrawingPimmButton::touchesMoved(const Touches& touches, const TouchEvent& event) {
  if (enabled() && !discard_) Button::touchesMoved(touches, event);
}

void DrawingPimmButton::touchesEnded(const Touches& touches, const TouchEvent& event) {
  const bool discarded = std::exchange(discard_, false);
  touched_ = false;
  if (discarded || !enabled()) return Button::touchesCancelled(touches, event);
  const bool endsInside = state() == Highlighted;
  if (endsInside && !allTargets().isEmpty() && QuilloraInfoSettings::shared().playAudio)
    app().sounds->play("clic03", "aiff");
  Button::touchesEnded(touches, event);  // may remove this button
}

void DrawingPimmButton::touchesCancelled(const Touches& touches, const TouchEvent& event) {
  touched_ = discard_ = false;
  Button::touchesCancelled(touches, event);
}

// --- Look -----------------------------------------------------------------------------------------------------------

void DrawingPimmButton::setAddCircle(bool add) {
  addCircle_ = add;
  setNeedsDisplay();
}

void DrawingPimmButton::setCircleStandsOut(bool standsOut) {
  circleStandsOut_ = standsOut;
  setNeedsDisplay();
}

void DrawingPimmButton::drawRect(QPainter& painter) {
  const bool opened = selected();  // its panel is there, which has to show on any paper
  if (addCircle_ && (opened || (!isZenModeEnabled() && QuilloraInfoSettings::shared().buttonBackground))) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const bool standsOut = circleStandsOut_ && !opened;
    painter.setPen(standsOut ? QPen(app().bundle.color("line"), 1) : QPen(Qt::NoPen));
    painter.setBrush(opened ? app().bundle.color("accent") : QColor(255, 255, 255, standsOut ? 217 : 128));
    painter.drawEllipse(bounds().center(), kCircle / 2, kCircle / 2);
    painter.restore();
  }
  Button::drawRect(painter);
}

// --- Radio group ----------------------------------------------------------------------------------------------------

DrawingPimmRadioButtons::DrawingPimmRadioButtons(const QList<Ref<Button>>& buttons,
                                                 Delegate<DrawingPimmRadioButtonsDelegate> delegate)
    : delegate(delegate) {
  setButtons(buttons);
}

DrawingPimmRadioButtons::~DrawingPimmRadioButtons() { detach(); }

void DrawingPimmRadioButtons::setButtons(const QList<Ref<Button>>& buttons) {
  detach();
  buttons_ = buttons;
  for (auto& button : buttons_) {
    button->on(Control::UpInside, this, "onButtonUp", &DrawingPimmRadioButtons::onButtonUp);
    // A control drops its highlight when the finger lifts; the selected one keeps it.
    button->highlightedChanged.connect(this, "keepHighlight", [this, b = button.get()] {
      if (b == selected_.get() && highlightedWhenSelected_ && !b->highlighted()) b->setHighlighted(true);
    });
  }
}

void DrawingPimmRadioButtons::detach() {
  for (auto& button : buttons_) {
    button->off(this);
    button->highlightedChanged.disconnect(this);
  }
}

void DrawingPimmRadioButtons::onButtonUp(Control& sender) {
  auto& button = static_cast<Button&>(sender);
  delegate->radioButtonsDidSelectButton(*this, button);
  setSelected(&button);
}

void DrawingPimmRadioButtons::setSelected(Button* button) {
  if (button && std::none_of(buttons_.begin(), buttons_.end(), [&](auto& b) { return b.get() == button; })) return;
  if (button != selected_.get()) {
    Button* previous = selected_.get();
    selected_ = nullptr;
    if (previous) {
      previous->setHighlighted(false);
      previous->setUserInteractionEnabled(true);
    }
    selected_ = button;
    if (button) {
      button->setHighlighted(highlightedWhenSelected_);
      button->setUserInteractionEnabled(!highlightedWhenSelected_);
    }
  }
  delegate->radioButtonsValueChanged(*this);
}
