#include "screens/drawing/controls/info_sheet.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"

namespace {
constexpr double kSlide = 0.5;
}

QRectF InfoSheet::aside() const {
  return root_.bounds().translated(app().device.isPhone() ? root_.width() : -root_.width(), 0);
}

void InfoSheet::show(std::optional<InfoPanelTab> tab) {
  if (panel_) return tab ? panel_->showQuilloraInfoTab(*tab) : void();
  if (!tab && !app().device.isPhone()) tab = InfoPanelTab::Preferences;
  panel_ = make<QuilloraInfoViewController>();
  panel_->delegate = this;
  View& view = panel_->view();
  {
    NoAnimation none;
    view.setFrame(aside());
    view.setAutoresizingMask(kFills);
    root_.addSubview(panel_->viewRef());
  }
  presentOverlay(view, {.cancel = [this] { panel_->escapePressed(); },
                        .modal = app().device.isPhone() || screen_.isGalleryOnScreen()});
  animate({.seconds = kSlide}, [&] { view.setFrame(root_.bounds()); });
  if (tab) panel_->showQuilloraInfoTab(*tab, false);
  if (tab != InfoPanelTab::Community) loop().after(kSlide, this, "appear", [this] { didAppear(); });
}

void InfoSheet::dismiss() {
  const Ref<QuilloraInfoViewController> panel = std::exchange(panel_, nullptr);
  if (!panel) return;
  withdrawOverlay(panel->view());
  animate(
      {.seconds = kSlide}, [&] { panel->view().setFrame(aside()); }, [panel] { panel->view().removeFromSuperview(); });
  screen_.didDismiss();
}
