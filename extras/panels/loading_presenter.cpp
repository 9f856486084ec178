#include "extras/panels/loading_presenter.h"

#include "kit/animate.h"
#include "kit/controls/widgets.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "kit/window/window.h"

namespace {
constexpr double kDimming = 0.7, kDimmingWithText = 0.92, kSpinnerSize = 37;
constexpr Motion kFadeIn{.seconds = 0.16, .touches = true}, kFadeOut{.seconds = 0.12, .touches = true};
}  // namespace

// The calls keep the presenter: a caller that hides and lets go must not leave the window dimmed.
void LoadingPresenter::show(const QString& text) {
  loop_.post([this, alive = shared_from_this(), text] { showNow(text); });
}

void LoadingPresenter::hide() {
  loop_.post([this, alive = shared_from_this()] { hideNow(); });
}

void LoadingPresenter::showNow(const QString& text) {
  if (!keyWindow()) return;
  loop_.cancel(this, "remove");  // one that was fading out stays for the new operation
  if (!backView_) build(keyWindow()->root());
  backView_->setBackgroundColor(QColor::fromRgbF(0, 0, 0, float(text.isEmpty() ? kDimming : kDimmingWithText)));
  if (!text.isEmpty()) label_->setText(text);
  if (backView_->alpha() < 1) animate(kFadeIn, [this] { backView_->setAlpha(1); });
}

void LoadingPresenter::hideNow() {
  if (!backView_) return;
  animate(kFadeOut, [this] { backView_->setAlpha(0); });
  loop_.after(kFadeOut.seconds, this, "remove",
              [this, alive = shared_from_this()] { std::exchange(backView_, nullptr)->removeFromSuperview(); });
}

void LoadingPresenter::build(View& root) {
  backView_ = make<View>(root.bounds());
  backView_->setAlpha(0);
  auto spinner = make<Spinner>(kSpinnerSize);
  spinner->setColor(Qt::white);
  spinner->setCenter(root.bounds().center());
  spinner->start();
  spinner->setAutoresizingMask(kStaysCentered);
  label_ = make<Label>(QRectF(0, root.height() / 2 + 40, root.width(), 40));
  label_->setLook({.font = systemFont(12, 600), .color = Qt::white, .alignment = Qt::AlignCenter});
  label_->setAutoresizingMask(kStaysCentered);
  backView_->setAutoresizingMask(kFills);
  backView_->addSubview(spinner);
  backView_->addSubview(label_);
  root.addSubview(backView_);
  presentOverlay(*backView_, {});
}
