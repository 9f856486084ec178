#include "ui/help/decks/help_card.h"

#include "services/app.h"
#include "ui/common/look.h"
#include "ui/help/decks/help_tables.h"

namespace {
constexpr double kPictureRatio = 356.0 / 520, kDotsHeight = 40, kMargin = 16, kGap = 6, kTitleHeight = 28;
const QColor kGrey = QColor::fromRgbF(0.4f, 0.4f, 0.4f);

QSizeF cardSize() { return app().device.isPhone() ? QSizeF(288, 440) : QSizeF(520, 552); }
}  // namespace

Ref<Button> makeCloseButton(const View& card) {
  const auto button = makeIconButton("bt.cancel", {card.width() - 49, 9, 40, 40});
  button->setName("Close");
  button->setBackgroundColor(colorNamed("well"));
  button->setCornerRadius(20);
  return button;
}

Ref<Button> makeOutlinedButton(const QString& title, double cornerRadius) {
  const auto button = makeTextButton(title, {}, Qt::AlignCenter, true);
  button->setCornerRadius(cornerRadius);
  button->setBorderWidth(1);
  button->setBorderColor(colorNamed("accent"));
  button->setClipsToBounds(true);
  button->setFrame({0, 0, std::ceil(button->sizeThatFits(app().device.screen).width()) + 32, 40});
  return button;
}

QuilloraHelpElementView::QuilloraHelpElementView(const QString& card)
    : View({{}, cardSize()}),
      imageView(make<ImageView>(QRectF(0, 0, width(), std::round(width() * kPictureRatio)))),
      titleView(make<Label>()),
      textView(make<Label>()),
      subtextView(make<Label>()),
      button(makeOutlinedButton({}, 20)),
      closeButton(makeCloseButton(*this)),
      pageControl(make<PageControl>(QRectF(0, height() - kDotsHeight - 4, width(), kDotsHeight))) {
  setBackgroundColor(colorNamed("panel"));
  setCornerRadius(20);
  setClipsToBounds(true);
  for (const Ref<View>& part :
       QList<Ref<View>>{imageView, titleView, textView, subtextView, button, closeButton, pageControl})
    addSubview(part);

  const help_tables::Words words = help_tables::wordsOfCard(card);
  if (card == help_tables::kMoreHelpCard) {
    becomeLink(words.title);
    return;
  }
  button->setHidden(true);
  imageView->setBackgroundColor(colorNamed("well"));
  imageView->setContentMode(Fill::AspectFit);
  imageView->setImage(help_tables::pictureOfCard(card));
  titleView->setText(words.title);
  textView->setText(words.text);
  subtextView->setText(words.subtext);
  placeWords();
  if (card == help_tables::kPastelCard) fillWithPicture();
}

// A language that needs more lines gets smaller letters.
void QuilloraHelpElementView::placeWords() {
  const double wide = width() - 2 * kMargin, top = imageView->frame().bottom() + kMargin;
  titleView->setLook(
      {.font = font("SFUIText-Bold", 20), .color = Qt::black, .alignment = Qt::AlignCenter, .minimumScale = 0.6});
  titleView->setFrame({kMargin, top, wide, kTitleHeight});
  const auto place = [&](Label& label, const QFont& letters, const View& below) {
    label.setLook({.font = letters, .color = kGrey, .alignment = Qt::AlignHCenter | Qt::AlignTop, .lines = 0});
    label.setFrame({kMargin, below.frame().bottom() + kGap, wide, std::ceil(label.sizeThatFits({wide, 1e4}).height())});
  };
  for (double size = 18; size >= 13; --size) {
    place(*textView, font("SFUIText-Light", size), *titleView);
    place(*subtextView, font("SFUIText-Regular", size - 2), *textView);
    if (subtextView->frame().bottom() <= pageControl->frame().top() + kGap) break;
  }
}

void QuilloraHelpElementView::fillWithPicture() {
  setBackgroundColor(Qt::black);  // a phone's card is longer than the picture
  imageView->setBackgroundColor(Qt::black);
  const QSizeF picture = imageView->image().size();
  imageView->setFrame({0, 0, width(), width() * picture.height() / std::max(picture.width(), 1.0)});
  for (Label* words : {titleView.get(), textView.get(), subtextView.get()}) words->setTextColor(Qt::white);
  pageControl->setColors(Qt::white, QColor::fromRgbF(1, 1, 1, 0.5f));
}

void QuilloraHelpElementView::becomeLink(const QString& title) {
  for (View* part : QList<View*>{imageView.get(), titleView.get(), textView.get(), subtextView.get()})
    part->setHidden(true);
  button->setTitle(title);
  button->titleLabel().setFont(font("SFUIText-Regular", 20));
  button->setFrame({0, 0, std::ceil(button->sizeThatFits(bounds().size()).width()) + 32, 40});
  button->setCenter(bounds().center());
}
