#include "sharing/dialogs/sharing_dialog.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/common/look.h"

namespace {

using Choice = QuilloraSharingDialogButton;

struct Destination {
  Choice choice;
  QString icon, caption;
};

QList<Destination> destinations() {
  const QString badge = "quillora.iphone.export.badge.";
  return {
      {Choice::Mail, badge + "mail", tr("Mail")},      {Choice::Photos, badge + "photo", tr("Photos")},
      {Choice::Copy, badge + "copy", tr("Copy")},      {Choice::Facebook, badge + "facebook", "Facebook"},
      {Choice::Twitter, badge + "twitter", "Twitter"}, {Choice::Tumblr, badge + "tumblr", "Tumblr"},
      {Choice::Flickr, badge + "flickr", "Flickr"},    {Choice::Cloudkit, badge + "picasa", "Picasa"},
      {Choice::Dropbox, badge + "dropbox", "Dropbox"}, {Choice::Quillorad, "Community", tr("Community")},
      {Choice::Export, "Layers", tr("Export")},        {Choice::More, "bt.more", tr("More")},
      {Choice::Trash, "fm.trash.off", tr("Delete")},
  };
}

constexpr int kColumns = 3;
constexpr double kInset = 16, kGap = 8, kHead = 56, kWellHeight = 72, kTrashHeight = 48, kIcon = 24;

// An icon above its caption, or beside it.
class DestinationButton : public DrawingPimmButton {
 public:
  DestinationButton(const Destination& destination, QRectF frame) : DrawingPimmButton(frame) {
    setTag(qint64(destination.choice));
    setTitle(destination.caption);
    for (const int state : {Normal, Highlighted, Disabled}) setTitleColor(colorNamed("ink"), state);
    titleLabel().setLook(
        {.font = systemFont(16), .color = colorNamed("ink"), .alignment = Qt::AlignCenter, .minimumScale = 0.7});
    setCornerRadius(8);
    const Image icon = imageNamed(destination.icon, {kIcon, kIcon});
    if (frame.height() < kWellHeight) {
      for (const int state : {Normal, Highlighted, Disabled}) setImage(icon, state);
      return;
    }
    setBackgroundColor(colorNamed("well"));
    contentInsets = {4, 40, 4, 10};
    const auto picture = make<ImageView>(QRectF((frame.width() - kIcon) / 2, 12, kIcon, kIcon));
    picture->setImage(icon);
    addSubview(picture);
  }

 private:
  void stateChanged() override {
    DrawingPimmButton::stateChanged();
    setAlpha(!enabled() ? 0.35 : highlighted() ? 0.8 : 1);
  }
};

struct Current {
  Weak<QuilloraSharingDialog> dialog;
};

}  // namespace

Ref<QuilloraSharingDialog> QuilloraSharingDialog::dialogWithDelegate(QuilloraSharingDialogDelegate delegate) {
  cancelCurrentDialog();
  const auto dialog = make<QuilloraSharingDialog>(std::move(delegate));
  app().shared<Current>().dialog = dialog;
  return dialog;
}

QuilloraSharingDialog* QuilloraSharingDialog::currentDialog() { return app().shared<Current>().dialog.get(); }

void QuilloraSharingDialog::cancelCurrentDialog() {
  if (isDisplayed()) currentDialog()->dismissAnimated(false);
}

QuilloraSharingDialog::QuilloraSharingDialog(QuilloraSharingDialogDelegate delegate)
    : Control(QRectF({}, app().device.screen)), delegate_(std::move(delegate)) {
  on(UpInside, this, "cancel", [this] { choose(Choice::Cancel); });
  setAutoresizingMask(kFills);
  panel_->setAutoresizingMask(kStaysCentered);
  addSubview(panel_);
  addDestinations();
  dressPanel(*panel_);
  panel_->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  panel_->setAlpha(0);
  panel_->setTransform(QTransform::fromScale(1.2, 1.2));
}

void QuilloraSharingDialog::addDestinations() {
  const double panelWidth = app().device.isPhone() ? 304 : 360, inner = panelWidth - 2 * kInset;
  panel_->addSubview(makeTitle(tr("Share"), {kInset, 0, inner - 50, kHead}));
  const auto closeButton = makeIconButton("bt.cancel", {panelWidth - 54, 3, 50, 50});
  closeButton->setName("Close");
  closeButton->on(UpInside, this, "cancel", [this] { choose(Choice::Cancel); });
  panel_->addSubview(closeButton);

  const QSizeF pitch((inner + kGap) / kColumns, kWellHeight + kGap);
  QRectF frame;
  for (int place = 0; const Destination& destination : destinations()) {
    const QPointF corner(kInset + place % kColumns * pitch.width(), kHead + place / kColumns * pitch.height());
    frame = {corner, destination.choice == Choice::Trash ? QSizeF(inner, kTrashHeight) : pitch - QSizeF(kGap, kGap)};
    const auto button = make<DestinationButton>(destination, frame);
    button->on(UpInside, this, "choose", [this, choice = destination.choice] { choose(choice); });
    panel_->addSubview(button);
    ++place;
  }
  panel_->setBounds({0, 0, panelWidth, frame.bottom() + kGap});
}

void QuilloraSharingDialog::disableButton(Choice choice) {
  panel_->viewWithTag<Control>(qint64(choice))->setEnabled(false);
}

void QuilloraSharingDialog::showOnView(View& host, bool animated) {
  setFrame(host.bounds());
  panel_->setCenter(bounds().center());
  host.addSubview(Weak<View>(this).lock());
  presentOverlay(*this, {.cancel = [this] { choose(Choice::Cancel); }});
  const auto arrive = [this] {
    setBackgroundColor(colorNamed("tracing"));
    panel_->setAlpha(1);
    panel_->setTransform({});
  };
  if (animated)
    animate({.touches = true}, arrive);
  else
    arrive();
}

void QuilloraSharingDialog::choose(Choice choice) {
  if (!delegate_) return;  // it is leaving already
  warnDelegateWithButton(choice);
  dismissAnimated(true);
}

void QuilloraSharingDialog::warnDelegateWithButton(Choice choice) {
  withdrawOverlay(*this);
  if (delegate_) std::exchange(delegate_, {})(choice);
}

// It takes touches until it has left: the second half of a double click would paint on the canvas.
void QuilloraSharingDialog::dismissAnimated(bool animated) {
  warnDelegateWithButton(Choice::Cancel);
  if (!animated) return removeFromSuperview();
  animate(
      {.touches = true},
      [this] {
        setBackgroundColor({});
        panel_->setAlpha(0);
        panel_->setTransform(QTransform::fromScale(0.9, 0.9));
      },
      [self = Weak<View>(this).lock()] { self->removeFromSuperview(); });
}
