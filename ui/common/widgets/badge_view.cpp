#include "ui/common/widgets/badge_view.h"

#include "kit/animate.h"
#include "services/loop.h"
#include "ui/common/helpers/view_styles.h"

namespace {

constexpr double kHeight = 23, kBellSide = 42;
constexpr double kWidestInCircle = 30, kActionPadding = 40;
constexpr int kFirstBell = 10, kLastBell = 40, kBellsASecond = 30;
constexpr QColor kRed{255, 0, 69}, kSlate{92, 103, 105};

}  // namespace

Ref<QuilloraBadgeView> QuilloraBadgeView::badgeViewWithText(const QString& text) {
  auto badge = make<QuilloraBadgeView>();
  badge->textLabel = make<Label>();
  badge->textLabel->setLook({.font = systemFont(12), .color = Qt::white, .alignment = Qt::AlignCenter});
  badge->addSubview(badge->textLabel);
  badge->setBackgroundColor(kRed);
  roundCorners(*badge, kHeight / 2);
  badge->showText(text);
  badge->setFrame(badge->bounds());
  return badge;
}

Ref<QuilloraBadgeView> QuilloraBadgeView::actionBadgeViewWithText(const QString& text, std::function<void()> handler) {
  auto badge = make<QuilloraBadgeView>();
  badge->addButton(std::move(handler));
  badge->textButton->setTitleColor(kSlate);
  badge->textButton->titleLabel().setFont(systemFont(12));
  setBorder(*badge, kSlate, 1);
  roundCorners(*badge, kHeight / 2);
  badge->showText(text);
  badge->setFrame(badge->bounds());
  return badge;
}

Ref<QuilloraBadgeView> QuilloraBadgeView::bellBadgeViewWithHandler(std::function<void()> handler) {
  auto badge = make<QuilloraBadgeView>();
  for (int i = kFirstBell; i <= kLastBell; ++i) badge->images_.append(imageNamed(QString("Bell_%1").arg(i)));
  badge->setFrame({0, 0, kBellSide, kBellSide});
  badge->addButton(std::move(handler));
  badge->textButton->setFrame(badge->bounds());
  badge->textButton->setImage(badge->images_.first());
  badge->textButton->setImage(imageNamed("Bell_40.ON"), Control::Highlighted);
  return badge;
}

void QuilloraBadgeView::addButton(std::function<void()> action) {
  handler = std::move(action);
  textButton = make<Button>();
  textButton->on(Control::UpInside, this, "touchUpInside", [this] {
    if (const auto call = handler) call();  // a copy: it may replace itself
  });
  addSubview(textButton);
}

void QuilloraBadgeView::showText(const QString& text) {
  double width = std::ceil(measure(text, {.font = systemFont(12)}).width());
  if (textLabel) {
    textLabel->setText(text);
  } else {
    textButton->setTitle(text);
    width = width > kWidestInCircle ? width + kActionPadding : kHeight;
  }
  width = std::max(width, kHeight);
  setFrame({frame().right() - width, frame().top(), width, kHeight});
  subviews().first()->setFrame(bounds());
}

void QuilloraBadgeView::setText(const QString& text, bool animated, std::function<void()> completion) {
  if (animated)
    return animate(
        {}, [&] { showText(text); }, std::move(completion));
  showText(text);
  if (completion) completion();
}

void QuilloraBadgeView::animateWithCompletion(std::function<void()> completion) {
  if (images_.isEmpty() && completion) return completion();
  for (qsizetype k = 0; k < images_.size(); ++k)
    loop().after(double(k) / kBellsASecond, this, nullptr,
                 [self = Weak<QuilloraBadgeView>(this).lock(), k, completion] {
                   self->textButton->setImage(self->images_[k]);
                   if (k + 1 == self->images_.size() && completion) completion();
                 });
}
