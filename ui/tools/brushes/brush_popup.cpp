#include "ui/tools/brushes/brush_popup.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/common/dock_frames.h"
#include "ui/tools/box_system.h"
#include "ui/tools/brushes/brush_card.h"
#include "ui/tools/brushes/brush_editor.h"
#include "ui/tools/palette_view.h"

namespace {
constexpr QRectF kCardFrame(QPointF(116, 134), QuilloraPopupSettingsViewController::kSize);
constexpr QRectF kDialsFrame(116, 184, 232, 400);
constexpr double kSampleFirst = 0.02;  // seconds: one frame draws the sample stroke, the next ones paint the card

struct Popup {
  Ref<FullScreenPastelPopupViewController> shown;
  Signal<> changed;
};
}  // namespace

FullScreenPastelPopupViewController* FullScreenPastelPopupViewController::currentViewController() {
  return app().shared<Popup>().shown.get();
}

bool FullScreenPastelPopupViewController::isShown(Content content) {
  return currentViewController() && currentViewController()->content_ == content;
}

Signal<>& FullScreenPastelPopupViewController::shownChanged() { return app().shared<Popup>().changed; }

void FullScreenPastelPopupViewController::loadView() {
  auto root = make<QuilloraBoxContainerView>(QRectF({}, app().device.screen));
  root->setAutoresizingMask(kFills);
  const QRectF frame = app().device.isPhone() ? dockFrames().card : content_ == Card ? kCardFrame : kDialsFrame;
  const auto place = [&](const auto& card) {
    addChild(card);
    card->view().setFrame(frame);
    root->addSubview(card->viewRef());
  };
  if (content_ == Card) {
    settings_ = make<QuilloraPopupSettingsViewController>(frame.size());
    settings_->onClose = [this] { removeFromScreen(); };
    place(settings_);
  } else {
    dials_ = make<QuilloraSettingsViewController>(frame.size());
    dials_->delegate = toolHost();
    place(dials_);
  }
  setView(root);
}

void FullScreenPastelPopupViewController::colorDidChange() { dials_ ? dials_->update() : settings_->colorDidChange(); }

void FullScreenPastelPopupViewController::setCardVisible(bool visible) {
  View& card = children().first()->view();
  card.setAlpha(visible ? 1 : 0);
  card.setTransform(visible ? QTransform() : QTransform::fromTranslate(-24, 0));
}

void FullScreenPastelPopupViewController::showIn(View& host, Content content) {
  auto& popup = app().shared<Popup>();
  if (isShown(content)) return;
  if (popup.shown) popup.shown->slideOut();
  if (app().device.isPhone()) DrawingPimmBoxSystemViewController::popCurrentBoxAnimated(true);  // it takes its place
  popup.shown = make<FullScreenPastelPopupViewController>(content);
  host.insertSubviewAtIndex(popup.shown->viewRef(), 0);  // it comes from behind the preset box
  presentOverlay(popup.shown->view(), {.cancel = [] { currentViewController()->removeFromScreen(); }, .modal = false});
  {
    NoAnimation none;
    popup.shown->setCardVisible(false);
  }
  animate({.delay = kSampleFirst, .touches = true}, [&] { popup.shown->setCardVisible(true); });
  if (popup.shown->dials_) popup.shown->dials_->showHelp();
  popup.changed();
}

void FullScreenPastelPopupViewController::slideOut() {
  auto self = std::exchange(app().shared<Popup>().shown, nullptr);
  if (dials_) dials_->hideHelp();
  withdrawOverlay(view());
  view().setUserInteractionEnabled(false);
  animate(
      {}, [this] { setCardVisible(false); }, [self] { self->view().removeFromSuperview(); });
}

bool FullScreenPastelPopupViewController::removeFromScreen() {
  if (currentViewController() != this) return false;
  slideOut();
  shownChanged()();
  if (!app().device.isPhone()) DrawingPimmBoxSystemViewController::popCurrentBoxAnimated(true);
  return true;
}
