#include "sharing/community/screens/community_look.h"

#include "kit/animate.h"
#include "kit/controls/above_keyboard.h"
#include "kit/controls/alert.h"
#include "kit/layout.h"
#include "services/app.h"
#include "sharing/community/records/cloudkit_sharing.h"
#include "sharing/dialogs/push_offer.h"

namespace community {

Ref<Label> addLabel(View& to, const StyledText& text, QRectF frame, const TextLook& look) {
  auto label = make<Label>(frame);
  label->setLook(look);
  label->setText(text);
  to.addSubview(label);
  return label;
}

Ref<DrawingPimmButton> makeImportButton() {
  auto button = makeIconButton("import-OFF", {0, 0, kButton, kButton});
  button->setName("Import as template");
  return button;
}

Ref<DrawingPimmButton> makeReportButton() {
  auto button = makeIconButton("report OFF", {0, 0, kButton, kButton});
  button->setName("Report this drawing");
  return button;
}

void tell(const QString& title, const QString& message) {
  make<QuilloraAlertView>(title, message)->button(tr("OK")).show();
}

void tellFailure(const Failure& failure) {
  if (mayNeedPassword(failure)) return afterStroke([failure] { askForPassword([] {}, failure); });
  if (failure) afterStroke([text = CloudkitSharing::getCKErrorMessage(failure)] { tell(tr("Error"), text); });
}

void askAreYouSure(const QString& title, std::function<void()> yes) {
  make<QuilloraAlertView>(title, tr("Are You Sure ?"))
      ->button(tr("Cancel"), QuilloraAlertView::CancelButton)
      .button(tr("Yes"), QuilloraAlertView::Normal, std::move(yes))
      .show();
}

static void ask(const QString& reason, std::function<void()> then) {
  auto alert = make<QuilloraAlertView>(tr("Community"), reason);
  alert->field(tr("Password"), true).button(tr("Cancel"), QuilloraAlertView::CancelButton).button(tr("OK"));
  alert->completion = [then = std::move(then)](QuilloraAlertView& alert, int button) {
    if (button != 1) return;
    RecordDatabase::shared().setPassword(alert.fieldText());
    RecordDatabase::shared().fetchUserRecordID(nullptr, [then](QString, const Failure& failure) {
      if (is(failure, RecordError::NotAuthenticated))
        return afterStroke(
            [then] { ask(tr("This password is wrong, or your name in settings.ini. Please try again."), then); });
      if (mayNeedPassword(failure)) return afterStroke([=] { askForPassword(then, failure); });
      tellFailure(failure);
      if (!failure) then();
    });
  };
  alert->show();
}

void askForPassword(std::function<void()> then, const Failure& why) {
  const bool isRefused = is(why, RecordError::Refused);
  ask(isRefused ? CloudkitSharing::getCKErrorMessage(why) : tr("The community's server asks for your password."),
      std::move(then));
}

}  // namespace community

void CommunityCard::loadCard(QSizeF size, const QString& title, const QString& goOn) {
  constexpr double kHead = 56, kSide = 88;
  setView(make<View>(QRectF({}, app().device.screen)));
  view().setBackgroundColor(colorNamed("tracing"));
  card_ = addCard(size);
  community::addLabel(*card_, title, {kSide - 12, 0, size.width() - 2 * (kSide - 12), kHead},
                      {.font = systemFont(17, 600), .alignment = Qt::AlignCenter, .minimumScale = 0.7});
  auto cancelButton = makeTextButton(tr("Cancel"), {16, 0, kSide, kHead}, Qt::AlignLeft);
  cancelButton->on(Control::UpInside, this, "cancel", [this] { cancel(); });
  card_->addSubview(cancelButton);
  auto okButton = makeTextButton(goOn, {size.width() - 16 - kSide, 0, kSide, kHead}, Qt::AlignRight, true);
  okButton->on(Control::UpInside, this, "ok", [this] { ok(); });
  card_->addSubview(okButton);
}

Ref<View> CommunityCard::addCard(QSizeF size) {
  auto card = make<View>(QRectF({}, size));
  dressPanel(*card);
  card->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  card->setCenter(view().bounds().center());
  card->setAutoresizingMask(kStaysCentered);
  view().addSubview(card);
  stayAboveKeyboard(*card);
  return card;
}

void CommunityCard::displayAnimated() {
  presentOnTop(Weak<CommunityCard>(this).lock(), Presentation::OverFullScreen, false);
  view().setAlpha(0);
  animate({}, [this] { view().setAlpha(1); });
}

void CommunityCard::hideAnimatedWithCompletion(std::function<void()> done) {
  if (std::exchange(leaving_, true)) return;
  animate(
      {}, [this] { view().setAlpha(0); },
      [self = Weak<CommunityCard>(this).lock(), done = std::move(done)] { self->dismiss(false, done); });
}
