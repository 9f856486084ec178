#pragma once
// The splash of every start, and the three pages of the first. The last drawing loads behind it. One button, which
// never moves, leads through all of it.

#include <future>

#include "app/launch/splash_model.h"
#include "kit/controls/widgets.h"
#include "ui/common/helpers/controllers.h"

// The large picture is read while the window's drawing context is made: the first frame needn't wait for it.
class SplashArtwork {
 public:
  SplashArtwork();
  Image take();  // nobody needs it for long

 private:
  std::future<QImage> pixels_;
};

class SplashViewController : public LoadableViewController_C {
 public:
  explicit SplashViewController(std::function<void()> completion);

  void setContinueHidden(bool hidden);
  void showTestViews(const QString& summary);  // in place of the title
  void setTestViewsHidden(bool hidden);
  void fadeOutSplashTexts(std::function<void()> completion);
  void showPage(int page);  // 1 to 3
  void setOnboardingTextsVisible(bool visible);
  void fadeInOnboardingContent();
  void finish();  // once

  void escapePressed() override {}
  void returnPressed() override;

 private:
  Ref<View> setupViews();
  void onViewDidAppear() override;

  const Ref<SplashViewModel> model_ = make<SplashViewModel>(*this);
  std::function<void()> completion_;
  Ref<ImageView> splashImageView_, splashIconImageView_, onboardingContentImageView_;
  Ref<Label> titleLabel_, subtitleLabel_, onboardingTitleLabel_, onboardingSubtitleLabel_, testLabel_;
  Ref<Button> continueButton_, resetButton_;
  Ref<Spinner> loadingIndicator_;
};
