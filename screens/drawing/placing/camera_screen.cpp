#include "screens/drawing/placing/camera_screen.h"

#include "kit/layout.h"
#include "screens/drawing/placing/camera.h"
#include "services/app.h"
#include "services/replaceable.h"
#include "ui/common/look.h"

namespace {
constexpr double kBar = 60, kMargin = 16, kButton = 140;
}

void CameraScreen::loadView() {
  setView(make<View>(QRectF({}, app().device.screen)));
  view().setBackgroundColor(colorNamed("r_background"));
  const QRectF safe = view().bounds().marginsRemoved(app().device.safeArea);
  finder_ = make<ImageView>(safe.adjusted(kMargin, kMargin, -kMargin, -kBar));
  finder_->setContentMode(Fill::AspectFit);
  finder_->setAutoresizingMask(kFills);
  view().addSubview(finder_);

  const QRectF bar(safe.left() + kMargin, safe.bottom() - kBar, safe.width() - 2 * kMargin, kBar);
  auto cancel = makeTextButton(tr("Cancel"), {bar.topLeft(), QSizeF(kButton, kBar)}, Qt::AlignLeft);
  cancel->on(Control::UpInside, this, "cancel", [this] { dismiss(true); });
  auto takes = makeTextButton(tr("Take"), {bar.right() - kButton, bar.top(), kButton, kBar}, Qt::AlignRight, true);
  takes->setTitleColor(colorNamed("accent.table"));
  takes->on(Control::UpInside, this, "take", &CameraScreen::take);
  cancel->setAutoresizingMask(FlexibleTop);
  takes->setAutoresizingMask(FlexibleTop | FlexibleLeft);
  view().addSubview(cancel);
  view().addSubview(takes);
}

void CameraScreen::onViewDidAppear() {
  const auto self = Weak<CameraScreen>(this);
  currentService<Camera>().start(
      [self](const QImage& picture) {
        if (self) self->show(picture);
      },
      [self] {
        if (!self) return;
        self->dismiss(true);
        self->actions_.failed();
      });
}

void CameraScreen::onViewWillDisappear() { currentService<Camera>().stop(); }

void CameraScreen::show(const QImage& picture) {
  picture_ = picture;
  finder_->setImage({picture, 1});
}

void CameraScreen::take() {
  if (picture_.isNull()) return;  // it is still waking up
  dismiss(true);
  actions_.took(picture_);
}
