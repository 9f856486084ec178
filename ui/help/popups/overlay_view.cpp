#include "ui/help/popups/overlay_view.h"

#include "ui/common/look.h"

namespace {

constexpr double kIconColumn = 48, kNoIconColumn = 20, kEndColumn = 22, kHelpColumn = 58, kCompactColumn = 12;
constexpr double kPadding = 14, kPaddingWithSubtext = 12.5, kCompactPadding = 10;
constexpr double kIconSize = 24, kIconLeft = 14, kHelpWidth = 52, kAnswerHeight = 50, kLeastQuestionWidth = 300;

QSizeF sizeOf(const Label& label, double widest) {
  return label.text().isEmpty() ? QSizeF(0, 0) : label.sizeThatFits({widest, 1e4});
}

}  // namespace

QuilloraHelpPopupOverlayView::QuilloraHelpPopupOverlayView(const QString& title, const QString& subtext,
                                                           const Image& icon, HelpStyle style,
                                                           QuilloraHelpPopup::Action help)
    : titleLabel(make<Label>()), subtextLabel(make<Label>()), iconImage(make<ImageView>()), style_(style) {
  const bool blue = style == HelpStyle::Blue;
  if (blue)
    setBackgroundColor(QuilloraHelpPopup::helpBlueColor());
  else
    dressPanel(*this);
  setTintColor(blue ? Qt::white : colorNamed("accent"));
  titleLabel->setLook({.font = systemFont(17), .color = blue ? Qt::white : colorNamed("ink"), .lines = 0});
  titleLabel->setText(title);
  subtextLabel->setLook(
      {.font = systemFont(13), .color = blue ? QColor(255, 255, 255, 217) : colorNamed("quiet"), .lines = 0});
  subtextLabel->setText(subtext);
  iconImage->setContentMode(Fill::AspectFit);
  iconImage->setImage(icon.isNull() ? icon : icon.asTemplate());
  for (const Ref<View>& view : QList<Ref<View>>{titleLabel, subtextLabel, iconImage}) addSubview(view);
  if (!help) return;
  helpButton_ = make<Button>();
  helpButton_->setName("hint.help");
  helpButton_->setImage(imageNamed("icon.help").asTemplate());
  helpButton_->on(UpInside, this, "action1", std::move(help));
  addSubview(helpButton_);
}

void QuilloraHelpPopupOverlayView::addAnswer(const QString& title, QuilloraHelpPopup::Action action) {
  const Answer added{make<Button>(), makeHairline({})};
  added.button->setTitle(title);
  added.button->on(UpInside, this, "answer", std::move(action));
  addSubview(added.line);
  addSubview(added.button);
  answers_.append(added);
  for (const Answer& answer : answers_) {
    const bool goesOn = answer.button == added.button;
    answer.button->titleLabel().setFont(systemFont(17, goesOn ? 600 : 400));
    answer.button->setTitleColor(style_ == HelpStyle::Blue ? Qt::white : colorNamed(goesOn ? "accent" : "ink"));
  }
}

void QuilloraHelpPopupOverlayView::makeCompact() {
  compact_ = true;
  titleLabel->setLook(makeHintTitle({})->look());
}

QMarginsF QuilloraHelpPopupOverlayView::textMargins() const {
  const double left = compact_ ? kCompactColumn : iconImage->image().isNull() ? kNoIconColumn : kIconColumn;
  const double padding = compact_ ? kCompactPadding : subtextLabel->text().isEmpty() ? kPadding : kPaddingWithSubtext;
  return {left, padding, helpButton_ ? kHelpColumn : kEndColumn, padding + answersHeight()};
}

double QuilloraHelpPopupOverlayView::answersHeight() const { return answers_.isEmpty() ? 0 : kAnswerHeight; }

QSizeF QuilloraHelpPopupOverlayView::sizeThatFits(QSizeF limit) const {
  const double widest = limit.shrunkBy(textMargins()).width();
  const QSizeF title = sizeOf(*titleLabel, widest), subtext = sizeOf(*subtextLabel, widest);
  const QSizeF text(std::ceil(std::max(title.width(), subtext.width())), title.height() + subtext.height());
  const double least = answers_.isEmpty() ? 0 : std::min(limit.width(), kLeastQuestionWidth);
  return text.grownBy(textMargins()).expandedTo({least, 0});
}

void QuilloraHelpPopupOverlayView::layoutSubviews() {
  const QRectF text = bounds().marginsRemoved(textMargins());
  const double subtextHeight = sizeOf(*subtextLabel, text.width()).height(), head = height() - answersHeight();
  titleLabel->setFrame(text.adjusted(0, 0, 0, -subtextHeight));
  subtextLabel->setFrame({text.left(), text.bottom() - subtextHeight, text.width(), subtextHeight});
  iconImage->setFrame({kIconLeft, (head - kIconSize) / 2, kIconSize, kIconSize});
  if (helpButton_) helpButton_->setFrame({width() - kHelpWidth, 0, kHelpWidth, head});
  for (int i = 0; i < answers_.size(); ++i) {
    const double each = width() / double(answers_.size());
    answers_[i].button->setFrame({i * each, head, each, kAnswerHeight});
    answers_[i].line->setFrame(i == 0 ? QRectF(0, head, width(), 1) : QRectF(i * each, head, 1, kAnswerHeight));
  }
}
