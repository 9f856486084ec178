#include "ui/tools/brushes/brush_popup.h"

#include "kit/animate.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/tools/box_system.h"
#include "ui/tools/brushes/brush_card.h"
#include "ui/tools/palette_view.h"

namespace {
constexpr QRectF kCardFrame(QPointF(116, 134), QuilloraPopupSettingsViewController::kSize);
constexpr double kSampleFirst = 0.02;  // seconds: one frame draws the sample stroke, the next ones paint the card

struct Popup {
  Ref<FullScreenPastelPopupViewController> shown;
  Signal<bool> changed;
};
}  // namespace

FullScreenPastelPopupViewController* FullScreenPastelPopupViewController::currentViewController() {
  return app().shared<Popup>().shown.get();
}

Signal<bool>& FullScreenPastelPopupViewController::shownChanged() { return app().shared<Popup>().changed; }

void FullScreenPastelPopupViewController::loadView() {
  auto root = make<QuilloraBoxContainerView>(QRectF({}, app().device.screen));
  settings_ = make<QuilloraPopupSettingsViewController>();
  settings_->onClose = [this] { removeFromScreen(); };
  addChild(settings_);
  settings_->view().setFrame(kCardFrame);
  root->addSubview(settings_->viewRef());
  setView(root);
}

void FullScreenPastelPopupViewController::colorDidChange() { settings_->colorDidChange(); }

void FullScreenPastelPopupViewController::setCardVisible(bool visible) {
  View& card = settings_->view();
  card.setAlpha(visible ? 1 : 0);
  card.setTransform(visible ? QTransform() : QTransform::fromTranslate(-24, 0));
}

void FullScreenPastelPopupViewController::showIn(View& host) {
  auto& popup = app().shared<Popup>();
  if (popup.shown) return;
  popup.shown = make<FullScreenPastelPopupViewController>();
  host.insertSubviewAtIndex(popup.shown->viewRef(), 0);  // it comes from behind the preset box
  {
    NoAnimation none;
    popup.shown->setCardVisible(false);
  }
  animate({.delay = kSampleFirst, .touches = true}, [&] { popup.shown->setCardVisible(true); });
  presentOverlay(popup.shown->view(), {.cancel = [] { currentViewController()->removeFromScreen(); }, .modal = false});
  popup.changed(true);
}

bool FullScreenPastelPopupViewController::removeFromScreen() {
  auto& popup = app().shared<Popup>();
  if (popup.shown.get() != this) return false;
  auto self = std::exchange(popup.shown, nullptr);
  withdrawOverlay(view());
  popup.changed(false);
  view().setUserInteractionEnabled(false);
  animate(
      {}, [this] { setCardVisible(false); }, [self] { self->view().removeFromSuperview(); });
  if (!app().device.isPhone()) DrawingPimmBoxSystemViewController::popCurrentBoxAnimated(true);
  return true;
}
