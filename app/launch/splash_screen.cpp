#include "app/launch/splash_screen.h"

#include "app/prompts/prompt_views.h"
#include "kit/animate.h"
#include "kit/layout.h"
#include "services/analytics/data_analytics.h"
#include "services/app.h"
#include "ui/common/helpers/view_styles.h"
#include "ui/common/look.h"

namespace {

struct SplashLayout {
  QSizeF size;
  QRectF icon, title, subtitle, artwork, content, pageTitle, pageSubtitle, button;
  double titleSize;
};

constexpr SplashLayout kTablet{.size = {1024, 768},
                               .icon = {464, 72, 96, 96},
                               .title = {0, 184, 1024, 56},
                               .subtitle = {0, 240, 1024, 22},
                               .artwork = {0, 276, 1024, 340},
                               .content = {192, 104, 640, 400},
                               .pageTitle = {0, 544, 1024, 28},
                               .pageSubtitle = {112, 580, 800, 44},
                               .button = {372, 660, 280, 52},
                               .titleSize = 44};
constexpr SplashLayout kPhone{.size = {320, 568},
                              .icon = {124, 56, 72, 72},
                              .title = {0, 140, 320, 44},
                              .subtitle = {0, 184, 320, 22},
                              .artwork = {-122, 244, 563, 187},
                              .content = {0, 92, 320, 200},
                              .pageTitle = {0, 352, 320, 28},
                              .pageSubtitle = {24, 388, 272, 66},
                              .button = {32, 484, 256, 52},
                              .titleSize = 34};

const SplashLayout& layout() { return app().device.isPhone() ? kPhone : kTablet; }

Ref<ImageView> makePicture(const Image& image, QRectF frame) {
  auto picture = make<ImageView>(frame);
  picture->setImage(image);
  return picture;
}

}  // namespace

SplashArtwork::SplashArtwork()
    : pixels_(std::async(std::launch::async, [path = app().bundle.path("splash.png")] { return QImage(path); })) {}

Image SplashArtwork::take() { return pixels_.valid() ? Image(pixels_.get(), 2) : imageNamedNoCache("splash"); }

SplashViewController::SplashViewController(std::function<void()> completion) : completion_(std::move(completion)) {
  addInterface("SplashViewController",
               [](Object* owner) { return QList{static_cast<SplashViewController*>(owner)->setupViews()}; });
}

Ref<View> SplashViewController::setupViews() {
  const SplashLayout& place = layout();
  const QColor ink = colorNamed("ink"), quiet = colorNamed("quiet.table");
  splashImageView_ = makePicture(app().shared<SplashArtwork>().take(), place.artwork);
  splashIconImageView_ = makePicture(imageNamedNoCache("splash.icon"), place.icon);
  roundCorners(*splashIconImageView_, place.icon.width() * 0.22);
  splashIconImageView_->setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
  titleLabel_ = makeCenteredLabel(place.title, systemFont(place.titleSize, 600), ink);
  titleLabel_->setText(tr("splash_title"));
  subtitleLabel_ = makeCenteredLabel(place.subtitle, systemFont(17), quiet);
  subtitleLabel_->setText(tr("splash_subtitle"));

  onboardingContentImageView_ = make<ImageView>(place.content);
  onboardingTitleLabel_ = makeCenteredLabel(place.pageTitle, systemFont(22, 600), ink);
  onboardingSubtitleLabel_ = makeCenteredLabel(place.pageSubtitle, systemFont(17), quiet);
  onboardingContentImageView_->setAlpha(0);
  onboardingTitleLabel_->setAlpha(0);
  onboardingSubtitleLabel_->setAlpha(0);

  continueButton_ = makeAccentButton(tr("continue"), place.button, 17, 16);
  continueButton_->setName("continue");
  setShadow(*continueButton_, Qt::black, {}, 0.3, 12);
  setContinueHidden(true);
  continueButton_->on(Control::UpInside, this, "continue", [this] { model_->continueTapped(); });
  loadingIndicator_ = make<Spinner>();
  loadingIndicator_->setCenter(place.button.center());
  loadingIndicator_->start();

  testLabel_ = makeCenteredLabel(place.title, systemFont(13), ink);
  resetButton_ = makeTextButton(tr("Reset"), place.subtitle.adjusted(0, 4, 0, 22), Qt::AlignHCenter, true);
  resetButton_->setTitleColor(colorNamed("accent.table"));
  resetButton_->on(Control::UpInside, this, "reset", [this] { model_->reset(); });
  setTestViewsHidden(true);

  auto root = make<View>(QRectF({}, app().device.screen));
  root->setBackgroundColor(colorNamed("r_background"));
  root->setClipsToBounds(true);
  auto middle = make<View>(QRectF({}, place.size));  // of a screen that may be larger
  middle->setCenter(root->bounds().center());
  middle->setAutoresizingMask(kStaysCentered);
  root->addSubview(middle);
  for (const Ref<View>& view :
       QList<Ref<View>>{splashImageView_, splashIconImageView_, titleLabel_, subtitleLabel_,
                        onboardingContentImageView_, onboardingTitleLabel_, onboardingSubtitleLabel_, testLabel_,
                        resetButton_, loadingIndicator_, continueButton_})
    middle->addSubview(view);
  return root;
}

void SplashViewController::onViewDidAppear() {
  KWDataAnalytics::shared().sendEvent("ce_splashscreen_did_appear");
  model_->start();
}

void SplashViewController::returnPressed() {
  if (!loadingIndicator_->isSpinning()) model_->continueTapped();
}

void SplashViewController::setContinueHidden(bool hidden) {
  if (hidden) return continueButton_->setAlpha(0);
  loadingIndicator_->stop();
  animate({.seconds = 0.28, .touches = true}, [&] { continueButton_->setAlpha(1); });
}

void SplashViewController::showTestViews(const QString& summary) {
  testLabel_->setText(summary);
  setTestViewsHidden(false);
}

void SplashViewController::setTestViewsHidden(bool hidden) {
  testLabel_->setHidden(hidden);
  resetButton_->setHidden(hidden);
  titleLabel_->setHidden(!hidden);
  subtitleLabel_->setHidden(!hidden);
}

void SplashViewController::fadeOutSplashTexts(std::function<void()> completion) {
  auto fade = [&] {
    splashIconImageView_->setAlpha(0);
    titleLabel_->setAlpha(0);
    subtitleLabel_->setAlpha(0);
  };
  animate({.seconds = 0.3}, fade, std::move(completion));
}

void SplashViewController::showPage(int page) {
  const QRectF artwork = layout().artwork;
  const double way = std::max(artwork.width(), view().width());
  animate(
      {.seconds = 0.7}, [&] { splashImageView_->setFrame(artwork.translated(-page * way, 0)); },
      [picture = splashImageView_] { picture->setHidden(true); });  // a window that grows would show it again
  const QString number = QString::number(page);
  crossDissolve(*onboardingContentImageView_, 0.4,
                [&] { onboardingContentImageView_->setImage(imageNamedNoCache("onboarding_content_" + number)); });
  crossDissolve(*onboardingSubtitleLabel_, 0.4,
                [&] { onboardingSubtitleLabel_->setText(tr("onboarding_" + number + "_subtitle")); });
  crossDissolve(*onboardingTitleLabel_, 0.4,
                [&] { onboardingTitleLabel_->setText(tr("onboarding_" + number + "_title")); });
}

void SplashViewController::setOnboardingTextsVisible(bool visible) {
  animate({.seconds = 0.3}, [&] {
    onboardingTitleLabel_->setAlpha(visible);
    onboardingSubtitleLabel_->setAlpha(visible);
  });
}

void SplashViewController::fadeInOnboardingContent() {
  animate({.seconds = 0.4}, [&] { onboardingContentImageView_->setAlpha(1); });
}

void SplashViewController::finish() {
  if (!presenting()) return;  // it is on its way out
  if (completion_) completion_();
  dismiss(true);
}
