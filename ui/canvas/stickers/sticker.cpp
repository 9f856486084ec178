#include "ui/canvas/stickers/sticker.h"

#include <cmath>

#include "services/app.h"
#include "ui/canvas/quillora_view.h"
#include "ui/canvas/stickers/sticker_geometry.h"

using Sticker = DrawingPimmSticker;

namespace {
constexpr double kLeastTurn = 10;  // degrees
constexpr QSizeF kVectorRoom{1024, 256};

struct Family {
  Weak<Sticker> current, last;
  QTransform base;
  QPointF viewScale{1, 1};
  bool glueMode = false;
};
Family& family() { return app().shared<Family>(); }

QList<Ref<Sticker>> stickersIn(const View& view) {
  QList<Ref<Sticker>> stickers;
  for (auto& subview : view.subviews())
    if (auto sticker = std::dynamic_pointer_cast<Sticker>(subview)) stickers << sticker;
  return stickers;
}

QList<Ref<Sticker>> restingStickersIn(const View& view) {
  QList<Ref<Sticker>> stickers = stickersIn(view);
  stickers.removeIf([](const Ref<Sticker>& sticker) { return sticker.get() == Sticker::currentSticker(); });
  return stickers;
}

QImage blankPicture(const View& view, const QColor& color) {
  QImage picture((view.bounds().size() * app().device.scale).toSize(), QImage::Format_RGBA8888_Premultiplied);
  picture.fill(color.isValid() ? color : Qt::transparent);
  return picture;
}
}  // namespace

Sticker::DrawingPimmSticker(const Image& image, Kind kind) : UISVGView(image), kind_(kind) { addButton(); }

Sticker::DrawingPimmSticker(const QString& fileName, const QColor& color, Kind kind)
    : UISVGView(fileName, color), kind_(kind) {
  addButton();
}

Ref<Sticker> Sticker::generateStickerOfClass(Kind kind, const DrawingPimmStickerParameters& parameters,
                                             const QColor& currentColor) {
  const QString& name = parameters.imageName;
  if (name.contains("%02d") || name.contains("Dino")) return {};
  auto sticker = make<Sticker>(name, parameters.isColorDependant ? currentColor : QColor(), kind);
  sticker->isAlphaActive = parameters.isAlphaActive;
  const QSizeF size = sticker->isSVG() ? imageFromSVGFile(name, kVectorRoom).size() / 2 : sticker->image().size();
  sticker->setBounds({{}, parameters.widthClamped ? size : limitedStickerSize(size)});
  return sticker;
}

void Sticker::addButton() {
  setUserInteractionEnabled(true);
  std::function<void()> glue;
  if (kind_ == Appliable || family().glueMode) glue = [this] { apply(); };
  buttons_ = make<StickerButtons>(
      *this, [this] { remove(); }, glue);
  buttons_->setButtons();
}

// --- Selection and removal -------------------------------------------------------------------------------------------

void Sticker::selectSticker() {
  if (!superview()) return;
  for (auto& other : stickersIn(*superview()))
    if (other.get() != this) other->deselectSticker();
  family().last = this;
  buttons_->setButtons();
  bringStickerViewAboveAllSticker();
}

void Sticker::deselectSticker() {
  if (family().last == this) family().last = nullptr;
  buttons_->hideButtonsWithAnimation(false);
}

// Stickers stay behind all other views.
void Sticker::bringStickerViewAboveAllSticker() {
  const auto& siblings = superview()->subviews();
  const auto other = std::ranges::find_if(siblings, [](auto& view) { return !dynamic_cast<Sticker*>(view.get()); });
  if (other == siblings.end()) return superview()->bringSubviewToFront(this);
  superview()->insertSubviewBelowSubview(Weak<View>(this).lock(), other->get());
}

void Sticker::apply() {
  glued_ = true;
  remove();
}

void Sticker::remove() {
  deselectSticker();
  if (family().current == this) family().current = nullptr;
  delegate->stickerWillRemove(*this);
  removeFromSuperview();
}

// --- Touches ---------------------------------------------------------------------------------------------------------

bool Sticker::isOpaqueAt(QPointF point) const {
  if (isAlphaActive || isSVG()) return true;
  const QImage pixels = image().upright();
  const QPoint at(int(point.x() * pixels.width() / width()), int(point.y() * pixels.height() / height()));
  return pixels.valid(at) && pixels.pixelColor(at).alpha() != 0;
}

View* Sticker::hitTest(QPointF point) {
  const QuilloraView* canvas = QuilloraView::currentView();
  if (hidden() || !userInteractionEnabled() || (canvas && canvas->state() != QuilloraView::Idle)) return nullptr;
  if (Button* button = buttons_->buttonAt(point)) return button;
  if (currentSticker()) return currentSticker() == this ? this : nullptr;  // its second finger may be anywhere
  return pointInside(point) && isOpaqueAt(point) ? this : nullptr;
}

QLineF Sticker::fingers() const {
  return {firstTouch_->locationInView(superview()), secondTouch_->locationInView(superview())};
}

void Sticker::touchesBegan(const Touches& touches, const TouchEvent&) {
  for (const Ref<Touch>& touch : touches) {
    if (touch->view() != this) continue;
    if (!firstTouch_) {
      firstTouchBegan(touch);
    } else if (!secondTouch_) {
      secondTouch_ = touch;
      grip_ = {fingers(), bounds().size(), transform()};
    }
  }
}

void Sticker::firstTouchBegan(const Ref<Touch>& touch) {
  firstTouch_ = touch;
  const QPointF location = touch->locationInView(superview());
  delegate->enterInStickerMode();
  delegate->isNeededToHideAllBoxesWithTouch(location);
  offset_ = center() - location;
  family().current = this;
  selectSticker();
  buttons_->showButtonsWithAnimation(true);
}

void Sticker::touchesMoved(const Touches& touches, const TouchEvent&) {
  if (!firstTouch_) return;
  if (touches.contains(firstTouch_)) {
    delegate->isNeededToHideAllBoxesWithTouch(firstTouch_->locationInView(superview()));
    buttons_->hideButtonsWithAnimation(false);
  }
  follow();
}

void Sticker::touchesEnded(const Touches& touches, const TouchEvent&) {
  if (!firstTouch_) return;
  if (superview()) follow();
  if (touches.contains(secondTouch_)) secondTouch_ = nullptr;
  if (!touches.contains(firstTouch_)) return;
  firstTouch_ = secondTouch_ = nullptr;
  family().current = nullptr;
  buttons_->showButtonsWithAnimation(false);
  buttons_->hideButtonsSoon();
}

void Sticker::follow() {
  setCenter(firstTouch_->locationInView(superview()) + offset_);
  if (secondTouch_) {
    const double ratio = std::max(fingers().length(), 1.0) / std::max(grip_.fingers.length(), 1.0);
    const double turn = -std::remainder(grip_.fingers.angleTo(fingers()), 360);  // lines count against the clock
    grip_.turns |= std::abs(turn) >= kLeastTurn;
    setBounds({{}, limitedStickerSize(grip_.size * ratio)});
    setTransform(grip_.transform * QTransform().rotate(grip_.turns ? turn : 0));
  }
  buttons_->setButtons();
}

// --- Into pictures ---------------------------------------------------------------------------------------------------

void Sticker::render(QPainter& inSuperview) {
  inSuperview.save();
  inSuperview.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
  inSuperview.scale(app().device.scale, app().device.scale);
  inSuperview.translate(center());
  inSuperview.setTransform(transform(), true);
  inSuperview.translate(-bounds().center());
  drawRect(inSuperview);
  inSuperview.restore();
}

QImage Sticker::imageByApplyingOnImage(const QImage& base) {
  if (!superview()) return base;
  QImage picture = blankPicture(*superview(), Qt::transparent);
  QPainter painter(&picture);
  painter.drawImage(picture.rect(), base);
  render(painter);
  return picture;
}

QByteArray Sticker::pixelsByApplyingOnPixels(const QByteArray& rgba) {
  if (!superview()) return {};
  QImage picture = blankPicture(*superview(), Qt::white);
  if (!rgba.isEmpty() && rgba.size() != picture.sizeInBytes()) return {};
  std::ranges::copy(rgba, picture.bits());
  picture = imageByApplyingOnImage(picture);
  return {reinterpret_cast<const char*>(picture.constBits()), picture.sizeInBytes()};
}

// --- All stickers of a view ------------------------------------------------------------------------------------------

Sticker* Sticker::currentSticker() { return family().current.get(); }
Sticker* Sticker::lastSticker() { return family().last.get(); }

void Sticker::setBaseTransform(View& view, const QTransform& base) {
  const QTransform before = std::exchange(family().base, base);
  for (auto& sticker : restingStickersIn(view)) sticker->setTransform(before.inverted() * sticker->transform() * base);
}

void Sticker::applyViewScale(View& view, QPointF scale) {
  if (scale.x() <= 0 || scale.y() <= 0) return;
  const QPointF before = std::exchange(family().viewScale, scale);
  const QTransform step = QTransform::fromScale(scale.x() / before.x(), scale.y() / before.y());
  for (auto& sticker : stickersIn(view)) {
    sticker->setBounds(step.mapRect(sticker->bounds()));
    sticker->setCenter(step.map(sticker->center()));
  }
}

void Sticker::deselectAllSticker(View& view) {
  for (auto& sticker : restingStickersIn(view)) sticker->deselectSticker();
}

void Sticker::eraseAllSticker(View& view) {
  for (auto& sticker : stickersIn(view)) sticker->remove();
}

void Sticker::changeTypeOfSticker(View& view, bool intoAppliableSticker) {
  family().glueMode = intoAppliableSticker;
  for (auto& sticker : restingStickersIn(view)) sticker->addButton();
}

QImage Sticker::finalImage(View& view) {
  QImage picture = blankPicture(view, view.backgroundColor());
  QPainter painter(&picture);
  for (auto& sticker : stickersIn(view)) sticker->render(painter);
  return picture;
}
