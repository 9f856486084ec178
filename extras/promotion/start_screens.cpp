#include "extras/promotion/start_screens.h"

#include "kit/layout.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "services/settings.h"
#include "ui/common/look.h"
#include "ui/help/decks/help_card.h"
#include "ui/help/maker_pages.h"
#include "ui/help/promotion/ad_manager.h"

using Start = AdStartViewController;
using Interstitial = AdInterstitialViewController;

namespace {
const QString kStartsToHelp = "AdStartViewControllerDisplayHelp", kNextHelp = "AdStartViewControllerDisplayedHelp",
              kNextAd = "AdStartViewControllerDisplayedAd", kContestCount = "DrawingPimmContestAdView";
constexpr double kStays = 5;  // seconds

struct StartScreensOfThisRun {
  bool startWasDismissed = false;
};

// The index whose turn it is; the stored one moves on.
int takeTurn(const QString& key, qsizetype count) {
  qint64 index = app().defaults.integerForKey(key);
  if (index < 0 || index >= count) index = 0;
  app().defaults.set(key, index + 1);
  return int(index);
}

const AdMorvaneAppAds* showNextPromotion(ImageView& into) {
  const AdManager::Apps& apps = AdManager::sharedManager().appsToDisplayOnStart();
  if (apps.isEmpty()) return nullptr;
  const AdMorvaneAppAds* shown = apps[takeTurn(kNextAd, apps.size())];
  into.setImage(shown->startImage());
  into.setContentMode(app().device.isPhone() && shown->isIPhone5Ready ? Fill::AspectFill : Fill::AspectFit);
  return shown;
}

Ref<ImageView> loadBackdrop(Controller& screen) {
  screen.setView(make<View>(QRectF({}, app().device.screen)));
  screen.view().setBackgroundColor(colorNamed("r_background"));
  screen.view().setClipsToBounds(true);
  const auto image = make<ImageView>(screen.view().bounds());
  screen.view().addSubview(image);
  logicalScreen().changed.connect(image.get(), "size", [image = image.get()] {  // it may be turned
    image->setBounds(image->superview()->bounds());
    image->setCenter(image->bounds().center());
  });
  return image;
}

// `side`: −1 left of the middle, 1 right of it.
Ref<Button> addButton(View& screen, const QString& title, int side) {
  const auto button = makeOutlinedButton(title, 20);
  button->setBackgroundColor(colorNamed("panel"));
  button->setCenter(
      {screen.width() / 2 + side * (button->width() / 2 + 8), screen.height() - 48 - app().device.safeArea.bottom()});
  const auto foot = make<QuilloraPassthroughView>(screen.bounds());
  foot->setAutoresizingMask(FlexibleLeft | FlexibleRight | FlexibleTop);
  foot->addSubview(button);
  screen.addSubview(foot);
  return button;
}
}  // namespace

void AdStartViewControllerDelegate::startViewControllerRequestsLoading(Start& screen) { screen.appDidFinishLoading(); }

void Start::loadView() {
  image = loadBackdrop(*this);
  goToAppButton = addButton(view(), tr("Skip"), -1);
  appstoreButton = addButton(view(), tr("More info"), 1);
  goToAppButton->on(Control::UpInside, this, "goToApp", &Start::goToApp);
  appstoreButton->on(Control::UpInside, this, "appstore", &Start::appstore);
}

void Start::onViewWillAppear() {
  for (const Ref<Button>& button : {goToAppButton, appstoreButton}) {
    button->setHidden(true);
    button->setEnabled(false);
  }
  if (!showContest() && !showHelp()) showPromotion();
  loop().after(0, this, "loadApp", [this] { delegate->startViewControllerRequestsLoading(*this); });
}

bool Start::showContest() {
  static const QStringList countries{"AU", "BR", "CA", "DE", "ES", "FR", "GB", "IE", "IT", "JP", "US"};
  const qint64 count = app().defaults.integerForKey(kContestCount);
  if (app().device.isPhone() || count > 2 || !countries.contains(app().device.country.toUpper())) return false;
  if (!settings().isSet("contest/server")) return false;
  image->setImage(imageNamedNoCache("Ad.Contest.iPad.png"));
  image->setContentMode(Fill::Center);
  const auto title = makeTitle(tr("Enter the drawing contest"), {0, view().height() - 120, view().width(), 30});
  title->setAlignment(Qt::AlignCenter);
  title->setAutoresizingMask(FlexibleWidth | FlexibleTop);
  view().addSubview(title);
  app().defaults.set(kContestCount, count + 1);
  return true;
}

bool Start::showHelp() {
  if (helpScreens.isEmpty() || app().defaults.integerForKey(kStartsToHelp) >= 1) return false;
  image->setImage(imageNamedNoCache(helpScreens[takeTurn(kNextHelp, helpScreens.size())]));
  image->setContentMode(Fill::Center);
  if (!app().device.isPhone()) image->setTransform(QTransform().rotate(-10));
  app().defaults.set(kStartsToHelp, 2);
  return true;
}

void Start::showPromotion() {
  if (const AdMorvaneAppAds* shown = showNextPromotion(*image)) appstoreButton->setTag(shown->appId.toLongLong());
  app().defaults.set(kStartsToHelp, std::max<qint64>(app().defaults.integerForKey(kStartsToHelp), 0) - 1);
}

void Start::appDidFinishLoading() {
  for (const Ref<Button>& button : {goToAppButton, appstoreButton}) button->setEnabled(true);
  loop().after(kStays, this, "next", [this] { next(); });
}

void Start::dismissExtern() {
  loop().cancel(this, "next");
  next();
}

void Start::goToApp() {
  delegate->startViewControllerDismissedByUser(*this);
  dismissExtern();
}

void Start::appstore() {
  const QString identifier = QString::number(appstoreButton->tag());
  delegate->startViewControllerWillGoToAppstore(*this, identifier);
  openPage(storePageOfApp(identifier));
  dismissExtern();
}

void Start::next() {
  if (!std::exchange(app().shared<StartScreensOfThisRun>().startWasDismissed, true))
    delegate->startViewControllerWillDismiss(*this);
}

void Interstitial::loadView() {
  image_ = loadBackdrop(*this);
  addButton(view(), tr("Close"), -1)->on(Control::UpInside, this, "quit", &Interstitial::quit);
  addButton(view(), tr("More info"), 1)->on(Control::UpInside, this, "appstore", &Interstitial::appstore);
}

bool Interstitial::setup() {
  view();
  const AdMorvaneAppAds* shown = showNextPromotion(*image_);
  if (shown) identifier_ = shown->appId;
  return shown;
}

void Interstitial::appstore() {
  openPage(storePageOfApp(identifier_));
  delegate->interstitialViewControllerWillGoToAppstore(*this, identifier_);
}
