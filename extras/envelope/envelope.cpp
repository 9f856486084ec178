#include "extras/envelope/envelope.h"

#include "extras/envelope/envelope_notices.h"
#include "kit/animate.h"
#include "kit/input/gesture.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/common/play_audio.h"

namespace {

// The envelope opens downwards; both halves begin at this line.
constexpr double kEnvelopeTop = 50, kEnvelopeWidth = 560, kZoneAbove = 80;
constexpr double kParked = -454, kSentAway = -768;  // from there

// The drawing's centre
constexpr double kLifted = 84, kInEnvelope = 284, kLiftedToSend = 184, kDrawingAway = -584, kBelow = 1152,
                 kAtRest = 384;
constexpr QSizeF kLargestDrawing(480, 360);

constexpr int kStampsInRow = 5;
constexpr QPointF kFirstStamp(-280, 538);  // from the middle
constexpr QSizeF kStampPitch(140, 136);

constexpr double kSlide = 0.43, kFade = 0.23, kNudge = 0.2;  // seconds

Ref<ImageView> makeHalf(const QString& name) {
  Image picture = imageNamed(name);
  picture.orientation = 2;
  return make<ImageView>(picture);
}

}  // namespace

SharingEnvelope::SharingEnvelope()
    : View(QRectF({}, app().device.screen)),
      table_(make<View>(bounds())),
      captions_(make<QuilloraPassthroughView>(bounds())),
      stampLayer_(make<QuilloraPassthroughView>(bounds())),
      envelopeBG_(makeHalf("share.envelope.back")),
      envelopeFG_(makeHalf("share.envelope.front")),
      mainImageView_(make<ImageView>()) {
  table_->setBackgroundColor(colorNamed("r_background"));
  setAutoresizingMask(kFills);
  table_->setAutoresizingMask(kFills);
  for (const Ref<View>& view : QList<Ref<View>>{captions_, stampLayer_, envelopeBG_, envelopeFG_, mainImageView_})
    view->setAutoresizingMask(FlexibleLeft | FlexibleRight);
  mainImageView_->setBackgroundColor(Qt::white);
  mainImageView_->setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
  for (const Ref<View>& view :
       QList<Ref<View>>{table_, captions_, envelopeBG_, mainImageView_, envelopeFG_, stampLayer_})
    addSubview(view);
  addStamps();
  addGestures();
}

void SharingEnvelope::addStamps() {
  const StampView::Envelope envelope{[this] {
                                       const QRectF zone = envelopeFG_->frame().adjusted(0, -kZoneAbove, 0, 0);
                                       return convertRectToView(zone, stampLayer_.get());
                                     },
                                     [this](StampView& stamp) { prepare(stamp); }};
  for (int place = 0; const StampRule& rule : stampRules()) {
    const QPointF home =
        QPointF(width() / 2, 0) + kFirstStamp +
        QPointF(place % kStampsInRow * kStampPitch.width(), place / kStampsInRow * kStampPitch.height());
    stamps_ << make<StampView>(rule, home, envelope);
    stampLayer_->addSubview(stamps_.last());
    const auto caption =
        makeCaption(rule.caption, {home + QPointF(-kStampPitch.width() / 2, 52), QSizeF(kStampPitch.width(), 17)});
    caption->setAlignment(Qt::AlignCenter);
    caption->setTextColor(colorNamed("quiet.table"));
    captions_->addSubview(caption);
    ++place;
  }
}

void SharingEnvelope::addGestures() {
  const auto add = [this](View& view, const Ref<Gesture>& gesture, void (SharingEnvelope::*action)()) {
    gesture->on(this, "act", [this, action](Gesture&) { (this->*action)(); });
    view.setUserInteractionEnabled(true);
    view.addGestureRecognizer(gesture);
  };
  const auto up = make<Swipe>(), down = make<Swipe>();
  up->direction = Swipe::Up;
  down->direction = Swipe::Down;
  add(*mainImageView_, up, &SharingEnvelope::finalizeSharing);
  add(*mainImageView_, down, &SharingEnvelope::stopSharing);
  add(*envelopeFG_, make<Tap>(), &SharingEnvelope::stopSharing);
}

void SharingEnvelope::move(double seconds, double delay, const std::function<void()>& changes,
                           std::function<void()> done) {
  animate({.seconds = seconds, .delay = delay}, changes, [self = Weak<View>(this), done] {
    if (self && done) done();
  });
}

void SharingEnvelope::placeEnvelope(double shift) {
  const double before = envelopeFG_->frame().top() - kEnvelopeTop;
  for (const auto& half : {envelopeBG_, envelopeFG_})
    half->setFrame({(width() - kEnvelopeWidth) / 2, kEnvelopeTop + shift, kEnvelopeWidth, half->height()});
  for (const auto& stamp : stamps_)
    if (stamp->isChosen()) stamp->setCenter(stamp->center() + QPointF(0, shift - before));
}

void SharingEnvelope::showSpareStamps(bool shown) {
  captions_->setAlpha(shown);
  for (const auto& stamp : stamps_) stamp->setAlpha(shown || stamp->isChosen());
}

void SharingEnvelope::shareDrawing(const Gallery& gallery, const Share& share, const QImage& picture) {
  if (phase_ != Phase::Away || !gallery.view) return;
  phase_ = Phase::Moving;
  gallery_ = gallery;
  share_ = share;
  for (const auto& stamp : stamps_)
    if (!stamp->isReady || (stamp->rule.sharer && stamp->rule.sharer->authentIsNeeded())) stamp->goHome();
  mainImageView_->setImage(picture);
  mainImageView_->setBounds({{}, QSizeF(picture.size()).scaled(kLargestDrawing, Qt::KeepAspectRatio)});
  placeEnvelope(kParked);
  showSpareStamps(false);
  table_->setAlpha(0);
  gallery_.view->addSubview(Weak<View>(this).lock());
  layDrawingInGallery();
  presentOverlay(*this, {.cancel = [this] { stopSharing(); }, .confirm = [this] { finalizeSharing(); }});

  animate({.seconds = kFade, .touches = true}, [this] { table_->setAlpha(1); });
  move(kFade, 0, [this] {
    gallery_.makeRoom(true);
    mainImageView_->setTransform({});
    placeDrawing(kLifted);
  });
  move(kNudge, kFade, [this] { placeDrawing(kInEnvelope); });
  const auto slideIn = [this] {
    placeEnvelope(0);
    showSpareStamps(true);
  };
  move(kSlide, 0, slideIn, [this] {
    phase_ = Phase::Lifted;
    if (gallery_.view)
      showSharingHelpIfNeeded(*this);
    else
      stopSharing();
  });
}

void SharingEnvelope::prepare(StampView& stamp) {
  const auto prepared = [stamp = Weak<StampView>(&stamp)](bool ready) {
    if (!stamp) return;
    stamp->isReady = ready && stamp->isChosen();
    if (!ready) animate({}, [&] { stamp->goHome(); });
  };
  if (stamp.rule.prepare)
    stamp.rule.prepare(share_, prepared);
  else
    prepared(true);
}

void SharingEnvelope::finalizeSharing() {
  if (phase_ != Phase::Lifted) return;
  QList<StampRule> chosen;
  bool isSettled = true;
  for (const auto& stamp : stamps_) {
    if (stamp->isReady) chosen << stamp->rule;
    isSettled &= stamp->isReady == stamp->isChosen();
  }
  if (chosen.isEmpty() || !isSettled) return playAudio("no01", "aif");
  phase_ = Phase::Moving;
  playAudio("Send01", "aiff");
  move(kNudge, 0, [this] { placeDrawing(kLiftedToSend); });
  const auto leave = [this] {
    placeEnvelope(kSentAway);
    placeDrawing(kDrawingAway);
    showSpareStamps(false);
  };
  move(kSlide, kNudge, leave, [this, chosen] {
    placeDrawing(kBelow);
    const auto handedOn = [self = Weak<SharingEnvelope>(this)] {
      if (self) self->cleanAfterSharing();
    };
    postWithStamps(chosen, share_, handedOn, showPostedMark);
  });
}

// It doesn't wait for the uploads.
void SharingEnvelope::cleanAfterSharing() {
  loop().after(1, this, "clean", [this] {
    playAudio("DrawingBack", "aif");
    move(
        kSlide, 0, [this] { placeDrawing(kAtRest); }, [this] { bringGalleryBack(); });
  });
}

void SharingEnvelope::stopSharing() {
  if (phase_ != Phase::Lifted) return;
  phase_ = Phase::Moving;
  move(kNudge, 0, [this] { placeDrawing(kAtRest); });
  const auto park = [this] {
    placeEnvelope(kParked);
    showSpareStamps(false);
  };
  move(kFade, kNudge, park, [this] { bringGalleryBack(); });
}

// It ends in the usual way, but unseen.
void SharingEnvelope::abandon() {
  gallery_ = {};
  removeFromSuperview();
  stopSharing();
}

void SharingEnvelope::layDrawingInGallery() {
  const View* const drawing = gallery_.drawing.get();
  if (!drawing || !drawing->window()) return placeDrawing(kAtRest);
  const QRectF place = drawing->convertRectToView(drawing->bounds(), this);
  const double scale =
      std::min(place.width() / mainImageView_->bounds().width(), place.height() / mainImageView_->bounds().height());
  mainImageView_->setCenter(place.center());
  mainImageView_->setTransform(QTransform::fromScale(scale, scale));
}

void SharingEnvelope::bringGalleryBack() {
  const auto uncover = [this] {
    table_->setAlpha(0);
    layDrawingInGallery();
    if (gallery_.view) gallery_.makeRoom(false);
  };
  move(kFade, 0, uncover, [this] {
    phase_ = Phase::Away;
    mainImageView_->setImage({});
    removeFromSuperview();
  });
}
