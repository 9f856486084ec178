#pragma once
// Pictures that may fill the screen while the application starts. Their owner shows their views and takes them away.

#include "kit/controller.h"
#include "kit/controls/control.h"

class AdInterstitialViewController;
class AdStartViewController;

struct AdStartViewControllerDelegate {
  virtual ~AdStartViewControllerDelegate() = default;
  virtual void startViewControllerRequestsLoading(AdStartViewController& screen);  // ends by appDidFinishLoading()
  virtual void startViewControllerWillDismiss(AdStartViewController&) {}
  virtual void startViewControllerDismissedByUser(AdStartViewController&) {}
  virtual void startViewControllerWillGoToAppstore(AdStartViewController&, const QString& /*identifier*/) {}
};

// Start after start it shows in turn a help picture and promotions, and leaves five seconds after the loading.
class AdStartViewController : public Controller {
 public:
  Delegate<AdStartViewControllerDelegate> delegate;
  QStringList helpScreens;  // names of pictures
  Ref<ImageView> image;
  Ref<Button> goToAppButton, appstoreButton;

  void appDidFinishLoading();
  void goToApp();
  void appstore();
  void dismissExtern();  // for whoever shows it: the picture has stood long enough
  void loadView() override;

 protected:
  void onViewWillAppear() override;

 private:
  void next();  // tells the delegate, once in a run
  bool showContest();
  bool showHelp();
  void showPromotion();
};

struct AdInterstitialViewControllerDelegate {
  virtual ~AdInterstitialViewControllerDelegate() = default;
  virtual void interstitialViewControllerWillDismiss(AdInterstitialViewController&) {}
  virtual void interstitialViewControllerWillGoToAppstore(AdInterstitialViewController&, const QString& /*id*/) {}
};

// A promotion that stays until the user answers.
class AdInterstitialViewController : public Controller {
 public:
  Delegate<AdInterstitialViewControllerDelegate> delegate;

  [[nodiscard]] bool setup();  // false: there is nothing to show
  void quit() { delegate->interstitialViewControllerWillDismiss(*this); }
  void appstore();
  void loadView() override;
  void escapePressed() override { quit(); }

 private:
  Ref<ImageView> image_;
  QString identifier_;
};
