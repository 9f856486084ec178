#include "ui/help/promotion/ad_view.h"

#include "kit/controls/alert.h"
#include "kit/layout.h"
#include "services/app.h"
#include "services/settings.h"
#include "ui/common/look.h"
#include "ui/help/decks/help_card.h"
#include "ui/help/maker_pages.h"
#include "ui/help/promotion/ad_card.h"

namespace {
constexpr double kButtonCorner = 4, kStar = 40;
constexpr int kStars = 5, kLowStars = 3;

QString disabledKey(const QString& deck) { return deck + "/disabled"; }

Image starPicture(const QColor& color) {
  return drawImage({kStar, kStar}, app().device.scale, [&](QPainter& painter) {
    QPolygonF star;
    for (int corner = 0; corner < 10; ++corner)
      star << QLineF::fromPolar(corner % 2 ? 7 : 16, 90 + 36 * corner).p2() + QPointF(kStar, kStar) / 2;
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawPolygon(star);
  });
}
}  // namespace

VeskAdView::VeskAdView(const QString& key, bool contextual, Configuration configuration)
    : VeskOnboardingView(key),
      contextual_(contextual),
      configuration_(std::move(configuration)),
      apps_(AdManager::sharedManager().appsToDisplayOnCards()) {}

Ref<VeskAdView> VeskAdView::prepareOnBoardingForView(View& host, QString type, int firstPage, bool contextual,
                                                     Configuration configuration) {
  const AdManager& catalogue = AdManager::sharedManager();
  if (type == "Basic" && (contextual ? !catalogue.isCampaignAvailable() : catalogue.appsToDisplayOnCards().isEmpty()))
    return {};
  if (type == "Contextual" || type == "Facebook" || type == "Community") type = "Basic";
  const QString key = "VeskAdView-" + type + (app().device.isPhone() ? "-iphone" : "-ipad");
  if (isDisplayed() || app().defaults.boolForKey(disabledKey(key))) return {};
  const auto deck = make<VeskAdView>(key, contextual, std::move(configuration));
  return deck->prepare(host, deck->makeCards(), firstPage) ? deck : nullptr;
}

bool VeskAdView::showOnBoardingOnView(View& host, const QString& type, int firstPage, Completion completion,
                                      bool contextual) {
  return showOnBoarding(prepareOnBoardingForView(host, type, firstPage, contextual), std::move(completion));
}

bool VeskAdView::showOnBoardingOnView(View& host, const QString& type, int firstPage, Completion completion,
                                      const AdConfiguration& configuration,
                                      const std::function<void(VeskAdView&)>& initialization) {
  const auto deck = prepareOnBoardingForView(host, type, firstPage, false, configuration);
  if (!showOnBoarding(deck, std::move(completion))) return false;
  if (initialization) initialization(*deck);
  return true;
}

// --- The cards -------------------------------------------------------------------------------------------------------

QList<Ref<View>> VeskAdView::makeCards() {
  const int count = contextual_ || asksForStars() ? 1 : std::max(1, int(apps_.size()));
  QList<Ref<View>> cards;
  for (int index = 0; index < count; ++index) cards << makeCard(index, count);
  return cards;
}

Ref<AdCard> VeskAdView::makeCard(int index, int count) {
  const auto card = make<AdCard>();
  const AdMorvaneAppAds* shown = asksForStars() ? nullptr : apps_.value(index);
  if (shown) card->show(*shown);
  if (index == 0 && configuration_) configure(*card);
  if (asksForStars())
    card->setButtons(makeStars());
  else if (shown && !(index == 0 && configuration_) && !shown->page().isEmpty())
    card->setButtons({makeGetButton(shown == &AdManager::androidApp() ? tr("More info") : shown->price())});

  // A small screen has no room for the buttons below the card.
  const QSizeF screen = app().device.screen;
  const bool compact = app().device.isPhone() && std::max(screen.width(), screen.height()) < 568;
  card->pictureButton->setHidden(!compact);
  card->closeButton->setHidden(!compact);
  card->pictureButton->on(Control::UpInside, this, "buy", &VeskAdView::buy);
  card->closeButton->on(Control::UpInside, this, "hide", [this] { hide(); });
  card->pageControl->setNumberOfPages(count);
  card->pageControl->setCurrentPage(index);
  card->pageControl->setHidden(count < 2);
  connectDots(*card->pageControl);
  return card;
}

void VeskAdView::configure(AdCard& card) {
  const AdConfiguration& told = *configuration_;
  if (!told.image.isNull()) card.imageView->setImage(told.image);
  if (!told.title.isEmpty()) card.titleTextView->setText(told.title);
  if (!told.description.isEmpty()) card.descriptionTextView->setText(told.description);
  card.flagView->setImage(told.hideFlag ? Image() : flagOf({.isFree = true}));
  if (asksForStars()) return;
  const auto get = makeGetButton(told.getTitle), more = makeOutlinedButton(told.moreInfoTitle, kButtonCorner);
  get->setHidden(told.hideGet || told.getTitle.isEmpty());
  more->setHidden(told.hideMoreInfo || told.moreInfoTitle.isEmpty());
  more->on(Control::UpInside, this, "moreInfo", [this, button = more.get()] { moreInfo(*button); });
  card.setButtons({get, more});
}

Ref<Button> VeskAdView::makeGetButton(const QString& title) {
  const auto button = makeOutlinedButton(title, kButtonCorner);
  button->on(Control::UpInside, this, "buy", &VeskAdView::buy);
  return button;
}

// The tags of the low ratings are negative.
QList<Ref<Button>> VeskAdView::makeStars() {
  QList<Ref<Button>> stars;
  for (int index = 0; index < kStars; ++index) {
    const auto star = make<Button>(QRectF(0, 0, kStar, kStar));
    star->setTag(index - kLowStars);
    star->setName("Rate");
    star->setImage(starPicture(colorNamed("quiet")));
    star->setImage(starPicture(colorNamed("accent")), Control::Highlighted);
    star->on(Control::UpInside, this, "rate", [this, button = star.get()] { moreInfo(*button); });
    stars << star;
  }
  lightStarsTogether(stars);
  return stars;
}

void VeskAdView::loaded() {
  constexpr double kButton = 40, kGap = 8;
  const QRectF card = currentView()->bounds();
  const auto around = make<QuilloraPassthroughView>(card.adjusted(0, 0, 0, 2 * (kButton + kGap)));
  around->setCenter(bounds().center());
  around->setAutoresizingMask(kStaysCentered);
  controls()->addSubview(around);
  const QRectF foot(0, around->height() - kButton, card.width(), kButton);
  const auto add = [&](const QString& title, QRectF frame, Qt::Alignment side, void (VeskAdView::*action)()) {
    const auto button = makeTextButton(title, frame, side | Qt::AlignVCenter);
    button->setTitleColor(Qt::white);
    button->on(Control::UpInside, this, "act", action);
    around->addSubview(button);
  };
  add(tr("Don't ask again"), foot.adjusted(8, 0, -100, 0), Qt::AlignLeft, &VeskAdView::dontAskAgain);
  add(tr("Close"), foot.adjusted(foot.width() - 92, 0, -8, 0), Qt::AlignRight, &VeskAdView::hide);
}

// --- Their buttons ---------------------------------------------------------------------------------------------------

QUrl VeskAdView::currentLink() const {
  if (asksForStars()) return storePageOfApp(settings().text("store/app_id"));
  if (currentPage() == 0 && configuration_ && !configuration_->page.isEmpty()) return configuration_->page;
  const AdMorvaneAppAds* shown = apps_.value(currentPage());
  return shown ? shown->page() : QUrl();
}

void VeskAdView::buy() {
  const QUrl page = currentLink();
  if (delegate->veskOnboardingViewShouldOpenURL(*this, page)) openPage(page);
  hide();
}

void VeskAdView::moreInfo(Button& sender) {
  if (asksForStars()) loop().after(0.05, &sender, "stayLit", [&sender] { sender.setHighlighted(true); });
  if (asksForStars() && sender.tag() < 0) return askWhatCouldBeBetter();
  controls()->setUserInteractionEnabled(false);
  currentView()->setUserInteractionEnabled(false);
  loop().after(1, this, "buy", [this] { buy(); });
}

void VeskAdView::askWhatCouldBeBetter() {
  if (!configuration_ || !configuration_->displayMail) return hide();
  const auto write = [mail = configuration_->displayMail, self = Weak<VeskAdView>(this)] {
    mail();
    if (self) self->hide();
  };
  make<QuilloraAlertView>(QString(), tr("Please tell us how we could improve it?"))
      ->button(tr("Cancel"), QuilloraAlertView::CancelButton)
      .button(tr("OK"), QuilloraAlertView::Normal, write)
      .show();
}

void VeskAdView::dontAskAgain() {
  app().defaults.set(disabledKey(key()), true);
  hide();
}
