#include "kit/controls/control.h"
#include "services/app.h"

namespace {

constexpr double kGap = 8;  // between picture and title
constexpr double kPressed = 0.5, kDisabled = 0.35;

template <class T>
T forState(const std::map<int, T>& looks, int state) {
  for (int nearest : {state, state & ~Control::Highlighted, int(Control::Normal)})
    if (auto found = looks.find(nearest); found != looks.end()) return found->second;
  return {};
}

}  // namespace

Button::Button(QRectF frame) : Control(frame), titleLabel_(make<Label>()), imageView_(make<ImageView>()) {
  addSubview(imageView_);
  addSubview(titleLabel_);
  titleLabel_->setAlignment(Qt::AlignCenter);
  imageView_->setContentMode(Fill::AspectFit);
}

void Button::setTitle(const StyledText& title, int state) {
  titles_[state] = title;
  stateChanged();
}

void Button::setTitleColor(const QColor& color, int state) {
  colors_[state] = color;
  stateChanged();
}

void Button::setImage(const Image& image, int state) {
  images_[state] = image;
  stateChanged();
}

void Button::setBackgroundImage(const Image& image, int state) {
  backgrounds_[state] = image;
  setNeedsDisplay();
}

StyledText Button::titleForState(int state) const { return forState(titles_, state); }
Image Button::imageForState(int state) const { return forState(images_, state); }
Image Button::backgroundImageForState(int state) const { return forState(backgrounds_, state); }

// Icons turn to the accent while pressed or selected; other pictures and texts fade.
void Button::stateChanged() {
  const int now = state();
  const bool hasOwnImage = now == Normal || images_.contains(now), hasOwnColor = colors_.contains(now);
  const Image image = imageForState(now);
  imageView_->setImage(image);
  if (image.isTemplate && !hasOwnImage && now & (Highlighted | Selected))
    imageView_->setTintColor(app().bundle.color("accent"));
  else
    imageView_->setTintColor({});
  imageView_->setAlpha(hasOwnImage                              ? 1
                       : now & Disabled                         ? kDisabled
                       : now & Highlighted && !image.isTemplate ? kPressed
                                                                : 1);

  titleLabel_->setText(titleForState(now));
  const QColor color = forState(colors_, now);
  titleLabel_->setTextColor(color.isValid() ? color : app().bundle.color("ink"));
  titleLabel_->setAlpha(hasOwnColor ? 1 : now & Disabled ? kDisabled : now & Highlighted ? kPressed : 1);
  setNeedsLayout();
  setNeedsDisplay();
}

// Picture and title lie side by side; as a whole they follow contentAlignment.
void Button::layoutSubviews() {
  const QRectF room = bounds().marginsRemoved(contentInsets);
  QSizeF image = imageView_->image().size();
  if (image.width() > room.width() || image.height() > room.height()) image.scale(room.size(), Qt::KeepAspectRatio);
  const bool hasTitle = !titleLabel_->text().isEmpty();
  const double between = image.isEmpty() || !hasTitle ? 0 : kGap;
  const double free = std::max(0., room.width() - image.width() - between);
  const double title = hasTitle ? std::min(free, titleLabel_->sizeThatFits({free, room.height()}).width()) : 0;

  double left = room.left(), rest = room.width() - image.width() - between - title;
  if (contentAlignment & Qt::AlignHCenter) left += rest / 2;
  if (contentAlignment & Qt::AlignRight) left += rest;
  imageView_->setFrame({left, room.center().y() - image.height() / 2, image.width(), image.height()});
  titleLabel_->setFrame({left + image.width() + between, room.top(), title, room.height()});
}

void Button::drawRect(QPainter& painter) {
  const Image background = backgroundImageForState(state());
  if (background.isNull()) return;
  const bool hasOwn = state() == Normal || backgrounds_.contains(state());
  painter.save();
  if (!hasOwn) painter.setOpacity(state() & Disabled ? kDisabled : state() & Highlighted ? kPressed : 1);
  background.draw(painter, bounds());
  painter.restore();
}

QSizeF Button::sizeThatFits(QSizeF limit) const {
  const QSizeF image = imageView_->image().size(), title = titleLabel_->sizeThatFits(limit);
  const double between = image.isEmpty() || title.isEmpty() ? 0 : kGap;
  return QSizeF(image.width() + between + title.width(), std::max(image.height(), title.height()))
      .grownBy(contentInsets);
}
