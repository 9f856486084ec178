#include "sharing/sheet/share_sheet.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "kit/window/window.h"
#include "services/app.h"
#include "sharing/community/screens/community_activity.h"
#include "sharing/dialogs/push_offer.h"
#include "sharing/sheet/activities.h"
#include "ui/common/look.h"

namespace {

Activities offered(Activities activities) {
  std::erase_if(activities, [](const QuilloraActivity& activity) { return !activity.isOffered; });
  return activities;
}

Activities wellsFor(const Share& share) { return offered({CopyActivity(share), MailActivity(), SaveToFileActivity()}); }

Activities rowsFor(const Share& share) {
  if (share.kind == Share::Kind::Drawing)
    return offered({
        QuilloraCommunityActivity(share),
        QuilloraFolderPhotosActivity(share),
        QuilloraPSDActivity(),
        QuilloraFolderPDFActivity(),
        QuilloraTransparencyActivity(),
        QuilloraQLKActivity(),
        QuilloraOpenInActivity(),
        QuilloraTrashActivity(share),
    });
  return offered({
      QuilloraFolderPhotosActivity(share),
      QuilloraFolderPSDActivity(),
      QuilloraFolderPDFActivity(),
      QuilloraFolderTransparencyActivity(),
      QuilloraFolderQLKActivity(),
  });
}

constexpr double kTabletWidth = 360, kInset = 16, kGap = 8, kIcon = 24, kRowText = 52;
constexpr double kWellsTop = 80, kWellHeight = 64, kRowsTop = 152;
constexpr double kFadeSeconds = 0.2;

class ActivityButton : public DrawingPimmButton {
 public:
  ActivityButton(const QuilloraActivity& activity, QRectF frame, QPointF iconCorner, QColor ground, QColor pressed)
      : DrawingPimmButton(frame), ground_(ground), pressed_(pressed) {
    setTitle(activity.activityTitle);
    for (const int state : {Normal, Highlighted}) setTitleColor(colorNamed("ink"), state);
    const auto icon = make<ImageView>(QRectF(iconCorner, QSizeF(kIcon, kIcon)));
    icon->setImage(imageNamed(activity.image, {kIcon, kIcon}));
    addSubview(icon);
    setBackgroundColor(ground_);
  }

 protected:
  void stateChanged() override {
    DrawingPimmButton::stateChanged();
    setBackgroundColor(highlighted() ? pressed_ : ground_);
  }

 private:
  QColor ground_, pressed_;
};

// The tracing paper, with the card on it. A touch beside the card cancels.
class ShareSheet : public Control {
 public:
  ShareSheet(Share share, ShareCompletion done)
      : Control(QRectF({}, app().device.screen)),
        share_(std::move(share)),
        done_(std::move(done)),
        cardWidth_(app().device.isPhone() ? width() : kTabletWidth) {
    setBackgroundColor(colorNamed("tracing"));
    setAutoresizingMask(kFills);
    card_->setAutoresizingMask(kStaysCentered);
    on(UpInside, this, "cancel", [this] { cancel(); });
    addSubview(card_);
    addHead();
    addWells(wellsFor(share_));
    const double cardHeight = addRows(rowsFor(share_)) + kGap + app().device.safeArea.bottom();
    const bool standsOnEdge = app().device.isPhone();
    card_->setFrame(
        {(width() - cardWidth_) / 2, (height() - cardHeight) / (standsOnEdge ? 1 : 2), cardWidth_, cardHeight});
    dressPanel(*card_, standsOnEdge ? TopLeftCorner | TopRightCorner : AllCorners);
    card_->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  }

  void fadeIn() {
    presentOverlay(*this, {.cancel = [this] { cancel(); }});
    setAlpha(0);
    animate({.seconds = kFadeSeconds, .touches = true}, [this] { setAlpha(1); });
  }

  void cancel() {
    if (close()) done_({}, false);
  }

 private:
  bool close() {  // false: it is leaving already
    if (std::exchange(closed_, true)) return false;
    withdrawOverlay(*this);
    animate(
        {.seconds = kFadeSeconds, .touches = true}, [this] { setAlpha(0); },
        [self = Weak<ShareSheet>(this).lock()] { self->removeFromSuperview(); });
    return true;
  }

  void addHead() {
    const auto picture = make<ImageView>(QRectF(kInset, kInset, 64, 48));
    share_.withThumbnail([picture](const QImage& thumbnail) { picture->setImage(thumbnail); });
    picture->setContentMode(Fill::AspectFill);
    dressPicture(*picture, 5);
    card_->addSubview(picture);
    card_->addSubview(makeTitle(share_.title, {96, kInset, cardWidth_ - 150, 48}));
    const auto closeButton = makeIconButton("bt.cancel", {cardWidth_ - 54, 15, 50, 50});
    closeButton->setName("Close");
    closeButton->on(UpInside, this, "close", [this] { cancel(); });
    card_->addSubview(closeButton);
  }

  void addWells(const Activities& activities) {
    const double pitch = (cardWidth_ - 2 * kInset + kGap) / double(activities.size());
    QRectF frame(kInset, kWellsTop, pitch - kGap, kWellHeight);
    for (const QuilloraActivity& activity : activities) {
      const auto well = make<ActivityButton>(activity, frame, QPointF((frame.width() - kIcon) / 2, 10),
                                             colorNamed("well"), colorNamed("blush"));
      well->setCornerRadius(8);
      well->titleLabel().setFont(systemFont(13));
      well->contentInsets = {2, 38, 2, 9};
      add(well, activity);
      frame.translate(pitch, 0);
    }
  }

  double addRows(const Activities& activities) {  // answers where they end
    const double pitch = app().device.isPhone() ? 44 : 48;
    double y = kRowsTop;
    for (const QuilloraActivity& activity : activities) {
      const auto row = make<ActivityButton>(activity, QRectF(0, y, cardWidth_, pitch),
                                            QPointF(kInset, (pitch - kIcon) / 2), QColor(), colorNamed("well"));
      row->titleLabel().setFont(systemFont(15));
      row->contentAlignment = Qt::AlignLeft;
      row->contentInsets = {kRowText, 0, kGap, 0};
      add(row, activity);
      if (y > kRowsTop) card_->addSubview(makeHairline({kRowText, y, cardWidth_ - kRowText - kInset, 1}));
      y += pitch;
    }
    return y;
  }

  void add(const Ref<ActivityButton>& button, const QuilloraActivity& activity) {
    button->on(UpInside, this, "perform", [this, activity, row = button.get()] {
      Share share = share_;
      share.sourceFrame = row->convertRectToView(row->bounds(), nullptr);  // menus stand there
      if (!close()) return;
      activity.performActivity(share, [done = done_, type = activity.activityType()](bool completed) {
        PushOffer::shared().shareDidEnd(type, completed);
        done(type, completed);
      });
    });
    card_->addSubview(button);
  }

  const Share share_;
  const ShareCompletion done_;
  const double cardWidth_;
  const Ref<Control> card_ = make<Control>();  // a control, so that touches on it end there
  bool closed_ = false;
};

struct Shown {
  Weak<ShareSheet> sheet;
};

}  // namespace

void showShareSheet(const Share& share, ShareCompletion done) {
  cancelShareSheet();
  const auto sheet = make<ShareSheet>(
      share, done ? done : [](const QString&, bool) {});
  app().shared<Shown>().sheet = sheet;
  keyWindow()->root().addSubview(sheet);
  sheet->fadeIn();
}

void cancelShareSheet() {
  if (const auto sheet = app().shared<Shown>().sheet) sheet->cancel();
}
