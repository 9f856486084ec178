#include "sharing/dialogs/posted_badge.h"

#include "kit/animate.h"
#include "kit/input/gesture.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "services/cloud/record_database.h"
#include "sharing/community/screens/badges.h"
#include "sharing/dialogs/push_offer.h"
#include "ui/common/look.h"

namespace {

constexpr double kSide = 185, kInset = 16;
constexpr int kBirdFrames = 14, kFramesASecond = 12;

QString textFor(QuilloraSharingPostedType type) {
  using enum QuilloraSharingPostedType;
  const std::map<QuilloraSharingPostedType, QString> places{
      {Facebook, "Facebook"}, {Twitter, "Twitter"}, {Instagram, "Instagram"}, {Dropbox, "Dropbox"},
      {Tumblr, "Tumblr"},     {Flickr, "Flickr"},   {Picasa, "Picasa"},       {Photos, tr("Photos")}};
  if (places.contains(type)) return tr("Saved to\n%1").arg(places.at(type));
  if (type == Community) return tr("Well done!");
  return type == Mail ? tr("Emailed") : type == Copied ? tr("Copied") : tr("Saved");
}

}  // namespace

QuilloraSharingPosted::QuilloraSharingPosted(QuilloraSharingPostedType postType, std::function<void()> completion)
    : postType_(postType),
      postedViewCompletion_(std::move(completion)),
      panel_(make<View>(QRectF(0, 0, kSide, kSide))) {
  if (isCommunity() && RecordDatabase::shared().isServer())
    addPromise();
  else
    addBird();
  dressPanel(*panel_);
  panel_->setTransform(QTransform::fromScale(1.2, 1.2));
  addSubview(panel_);
  setBackgroundColor(colorNamed("tracing"));
  setAlpha(0);
  setUserInteractionEnabled(isCommunity());
  for (const Ref<Gesture>& gesture : QList<Ref<Gesture>>{make<Tap>(), make<Swipe>()}) {
    gesture->on(this, "close", [this](Gesture&) { dismissAnimated(true); });
    addGestureRecognizer(gesture);
  }
}

void QuilloraSharingPosted::addBird() {
  QList<Image> frames;
  for (int i = 0; i < kBirdFrames; ++i) frames << imageNamed(QString("Bird Cycle 12i 2_%1").arg(i, 2, 10, QChar('0')));
  const auto bird = make<ImageView>(frames[0]);
  bird->setCenter({kSide / 2, 68});
  bird->play(frames, double(kBirdFrames) / kFramesASecond);
  panel_->addSubview(bird);
  const QString text = textFor(postType_);
  addText(text, systemFont(17, 600), text.contains('\n') ? 124 : 135);
}

void QuilloraSharingPosted::addPromise() {
  const auto clock = make<ImageView>(imageNamed("Message-wait", {48, 48}));
  clock->setCenter({kSide / 2, 48});
  panel_->addSubview(clock);
  double y = addText(tr("Well done!"), systemFont(17, 600), 84);
  y = addText(tr("In 24 hours, you'll be able to see the drawing in the community."), systemFont(13), y + 4);
  panel_->setBounds({0, 0, kSide, std::max(kSide, y + kInset)});
}

double QuilloraSharingPosted::addText(const QString& text, const QFont& font, double y) {
  const auto label = make<Label>();
  label->setLook({.font = font, .color = colorNamed("ink"), .alignment = Qt::AlignCenter, .lines = 0});
  label->setText(text);
  const double width = kSide - 2 * kInset;
  label->setFrame({kInset, y, width, std::ceil(label->sizeThatFits({width, kSide}).height())});
  panel_->addSubview(label);
  return label->frame().bottom();
}

void QuilloraSharingPosted::showOnView(View& host, bool animated) {
  if (!isCommunity()) return arrive(host, animated);
  const auto then = [self = Weak<QuilloraSharingPosted>(this).lock(), host = Weak<View>(&host), animated](bool) {
    if (host) self->arrive(*host, animated);
  };
  QuilloraCommunityBadgePopup::callPopupOnView(host, BadgeKind::Posts, BadgeMode::EarnedNow, {}, then);
}

void QuilloraSharingPosted::arrive(View& host, bool animated) {
  setFrame(host.bounds());
  setAutoresizingMask(kFills);
  panel_->setCenter(bounds().center());
  panel_->setAutoresizingMask(kStaysCentered);
  host.addSubview(Weak<View>(this).lock());
  const auto close = [this] { dismissAnimated(true); };
  if (isCommunity()) presentOverlay(*this, {.cancel = close, .confirm = close});
  const Motion motion{.seconds = animated ? 0.25 : 0, .touches = true};
  animate(motion, [this] {
    setAlpha(1);
    panel_->setTransform({});
  });
  loop().after(motion.seconds + (isCommunity() ? 3 : 1), this, "close", close);
}

void QuilloraSharingPosted::dismissAnimated(bool animated) {
  if (std::exchange(leaving_, true)) return;
  withdrawOverlay(*this);
  animate(
      {.seconds = animated ? 0.25 : 0},
      [this] {
        setAlpha(0);
        panel_->setTransform(QTransform::fromScale(0.9, 0.9));
      },
      [self = Weak<QuilloraSharingPosted>(this).lock()] {
        if (self->postedViewCompletion_) self->postedViewCompletion_();
        self->removeFromSuperview();
      });
}

void warnUserAboutSharingWithType(QuilloraSharingPostedType type) {
  afterStroke([type] {
    if (Window* window = keyWindow()) make<QuilloraSharingPosted>(type)->showOnView(window->root(), true);
  });
}
