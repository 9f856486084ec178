#include "ui/help/promotion/ad_card.h"

#include "services/app.h"
#include "ui/common/look.h"
#include "ui/help/decks/help_card.h"
#include "ui/help/promotion/app_ads.h"

namespace {
constexpr double kMargin = 16, kWordsHeight = 196, kButtonsFromFoot = 62, kFlag = 64;

QSizeF cardSize() { return app().device.isPhone() ? QSizeF(300, 440) : QSizeF(496, 560); }
}  // namespace

AdCard::AdCard()
    : View({{}, cardSize()}),
      imageView(make<ImageView>(QRectF(0, 0, width(), height() - kWordsHeight))),
      flagView(make<ImageView>(QRectF(0, 0, kFlag, kFlag))),
      pictureButton(make<Button>(imageView->frame())),
      closeButton(makeCloseButton(*this)),
      titleTextView(make<Label>(QRectF(kMargin, imageView->height() + kMargin, width() - 2 * kMargin, 28))),
      descriptionTextView(make<Label>(titleTextView->frame().adjusted(0, 32, 0, 66))),
      pageControl(make<PageControl>(QRectF(0, height() - 40, width(), 40))) {
  setBackgroundColor(colorNamed("panel"));
  setCornerRadius(20);
  setClipsToBounds(true);
  imageView->setBackgroundColor(colorNamed("well"));
  imageView->setContentMode(Fill::AspectFill);
  imageView->setClipsToBounds(true);
  flagView->setContentMode(Fill::AspectFit);
  titleTextView->setLook({.font = systemFont(20, 600), .alignment = Qt::AlignCenter, .minimumScale = 0.6});
  descriptionTextView->setLook(
      {.color = colorNamed("quiet"), .alignment = Qt::AlignHCenter | Qt::AlignTop, .lines = 3});
  for (const Ref<View>& part : QList<Ref<View>>{imageView, flagView, pictureButton, closeButton, titleTextView,
                                                descriptionTextView, pageControl})
    addSubview(part);
}

void AdCard::show(const AdMorvaneAppAds& app) {
  imageView->setImage(app.inAppImage());
  flagView->setImage(flagOf(app));
  titleTextView->setText(app.appTitle);
  descriptionTextView->setText(app.appDescription);
}

void AdCard::setButtons(const QList<Ref<Button>>& buttons) {
  constexpr double kGap = 8;
  double wide = -kGap;
  for (const Ref<Button>& button : buttons) wide += button->hidden() ? 0 : button->width() + kGap;
  double x = (width() - wide) / 2;
  for (const Ref<Button>& button : buttons) {
    addSubview(button);
    if (button->hidden()) continue;
    button->setCenter({x + button->width() / 2, height() - kButtonsFromFoot});
    x += button->width() + kGap;
  }
}

Image flagOf(const AdMorvaneAppAds& app) {
  if (!app.isFree) return app.isNew ? imageNamed("flag NEW.png") : Image();
  return drawImage({kFlag, kFlag}, ::app().device.scale, [](QPainter& painter) {
    const QRectF ribbon(-kFlag, kFlag * 0.38, 2 * kFlag, kFlag * 0.3);
    painter.rotate(-45);
    painter.fillRect(ribbon, colorNamed("accent"));
    drawText(painter, tr("FREE"), {.font = systemFont(11, 600), .color = Qt::white, .alignment = Qt::AlignCenter},
             ribbon);
  });
}

void lightStarsTogether(const QList<Ref<Button>>& stars) {
  for (const Ref<Button>& lower : stars)
    for (const Ref<Button>& higher : stars)
      if (lower->tag() < higher->tag())
        higher->highlightedChanged.connect(lower.get(), "follow", [lower = lower.get(), higher = higher.get()] {
          if (lower->highlighted() != higher->highlighted()) lower->setHighlighted(higher->highlighted());
        });
}
