#include "extras/promotion/other_apps.h"

#include "kit/layout.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "ui/help/maker_pages.h"
#include "ui/help/promotion/ad_manager.h"

using OtherApps = AdOtherAppsViewController;

namespace {
struct Measures {
  QSizeF picture;
  double gap;
  QPointF price;  // its corner, in the picture
};
constexpr Measures kTablet{{560, 590}, 16, {430, 490}}, kPhone{{256, 256}, 28, {150, 200}};
constexpr double kBar = 56, kFeatureWidth = 350, kStarsBelow = 24;
constexpr const char* kStars[] = {"", "4 stars regular.png", "4-5 stars regular.png", "5 stars regular.png"};

const Measures& measures() { return app().device.isPhone() ? kPhone : kTablet; }
}  // namespace

void OtherApps::loadView() {
  setView(make<View>(QRectF({}, app().device.screen)));
  view().setBackgroundColor(Qt::white);
  const double top = app().device.safeArea.top();
  scrollView_ = make<AdOtherAppsScrollView>(view().bounds().adjusted(0, top + kBar, 0, 0));
  scrollView_->setAutoresizingMask(kFills);
  const auto title = makeTitle(tr("More apps"), {0, top, view().width(), kBar});
  title->setAlignment(Qt::AlignCenter);
  title->setAutoresizingMask(FlexibleWidth);
  const auto close = makeIconButton("bt.cancel", {view().width() - 54, top + 3, 50, 50});
  close->setName("Close");
  close->setAutoresizingMask(FlexibleLeft);
  close->on(Control::UpInside, this, "back", &OtherApps::back);
  const auto line = makeHairline({0, top + kBar - 1, view().width(), 1});
  line->setAutoresizingMask(FlexibleWidth);
  for (const Ref<View>& part : QList<Ref<View>>{scrollView_, title, close, line}) view().addSubview(part);
}

void OtherApps::onViewWillAppear() {
  loadAds();
  const double gap = measures().gap;
  const QPointF offset = app().device.isPhone() ? QPointF(0, gap) : QPointF(gap + showFeature(), gap);
  fillScrollView(*scrollView_, offset);
  logicalScreen().changed.connect(this, "size", [this, offset] { fillScrollView(*scrollView_, offset); });
}

void OtherApps::Entry::remove() const {
  for (const Ref<View>& part : QList<Ref<View>>{picture, price, rating, separator}) part->removeFromSuperview();
}

void OtherApps::loadAds() {
  for (const Entry& entry : std::exchange(entries_, {})) entry.remove();
  for (const AdMorvaneAppAds* other : AdManager::sharedManager().appsToDisplayOnOtherApps())
    entries_ << makeEntry(*other, other->inAppImage());
}

OtherApps::Entry OtherApps::makeEntry(const AdMorvaneAppAds& other, const Image& image) {
  const Image plate = imageNamedNoCache("BT_buy_empty-OFF.png");
  const auto picture = make<DrawingPimmButton>(), price = make<DrawingPimmButton>(QRectF({}, plate.size()));
  picture->setFrame({{}, measures().picture});
  const auto shown = make<ImageView>(picture->bounds());
  shown->setImage(image);
  shown->setContentMode(Fill::AspectFill);
  shown->setAutoresizingMask(FlexibleWidth | FlexibleHeight);
  picture->addSubview(shown);
  dressPicture(*picture, 12);
  price->setBackgroundImage(plate);
  price->setBackgroundColor(colorNamed("ink"));
  price->setCornerRadius(price->height() / 2);
  price->setTitle(other.price());
  price->setTitleColor(Qt::white);
  price->setTitleColor(QColor(128, 128, 128), Control::Highlighted);
  price->titleLabel().setFont(systemFont(12, 600));
  for (const auto& button : {picture, price}) {
    button->setTag(other.appId.toLongLong());
    button->on(Control::UpInside, this, "appstore", &OtherApps::appstore);
  }
  const auto rating = make<ImageView>(QRectF(0, 0, 57, 10));
  rating->setImage(imageNamed(kStars[other.rating()]));
  const auto separator = make<View>();
  separator->setBackgroundColor(QColor(160, 160, 160));
  return {picture, price, rating, separator};
}

void OtherApps::fillScrollView(ScrollView& list, QPointF offset) {
  const auto [size, gap, priceCorner] = measures();
  const double room = list.width() - offset.x();
  double y = offset.y();
  for (const Entry& entry : entries_) {
    const QPointF corner(offset.x() + (room - size.width()) / 2, y);
    entry.picture->setFrame({corner, size});
    entry.price->setFrame({corner + priceCorner, entry.price->bounds().size()});
    entry.rating->setCenter(entry.price->center() + QPointF(0, kStarsBelow));
    entry.separator->setFrame({offset.x() + 20, y - gap / 2, room - 40, 1});
    entry.separator->setHidden(y == offset.y());
    for (const Ref<View>& part : QList<Ref<View>>{entry.picture, entry.price, entry.rating, entry.separator})
      list.addSubview(part);
    y += size.height() + gap;
  }
  list.setContentSize({list.width(), y});
}

double OtherApps::showFeature() {
  if (iPadAdView_) std::exchange(iPadAdView_, {})->removeFromSuperview();
  const AdMorvaneAppAds* feature = AdManager::sharedManager().appToDisplayForIPad();
  const Image image = feature ? feature->iPadImage() : Image();
  if (image.isNull()) return 0;
  const Entry entry = makeEntry(*feature, image);
  const QRectF picture(0, 0, kFeatureWidth, 326);
  iPadAdView_ = make<View>(picture.adjusted(0, 0, 0, 80).translated(kTablet.gap, kBar + kTablet.gap));
  entry.picture->setFrame(picture);
  entry.price->setCenter({kFeatureWidth / 2, picture.bottom() + 32});
  entry.rating->setCenter(entry.price->center() + QPointF(0, kStarsBelow));
  for (const Ref<View>& part : QList<Ref<View>>{entry.picture, entry.price, entry.rating})
    iPadAdView_->addSubview(part);
  view().addSubview(iPadAdView_);
  return kFeatureWidth;
}

void OtherApps::appstore(Control& sender) {
  const QString identifier = QString::number(sender.tag());
  if (delegate->otherAppsViewControllerWillGoToAppstore(*this, identifier)) openPage(storePageOfApp(identifier));
}
