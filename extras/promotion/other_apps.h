#pragma once
// The maker's other applications as one long list, each with its picture, a button and its stars; on a tablet one of
// them may stand beside it. The list can also be laid into another screen's scroll view.

#include "kit/controller.h"
#include "ui/common/look.h"

class AdMorvaneAppAds;
class AdOtherAppsViewController;
using AdOtherAppsScrollView = DrawingPimmScrollView;

struct AdOtherAppsViewControllerDelegate {
  virtual ~AdOtherAppsViewControllerDelegate() = default;
  virtual void otherAppsViewControllerWillDismiss(AdOtherAppsViewController&) {}
  virtual bool otherAppsViewControllerWillGoToAppstore(AdOtherAppsViewController&, const QString& /*identifier*/) {
    return true;
  }
};

class AdOtherAppsViewController : public Controller {
 public:
  Delegate<AdOtherAppsViewControllerDelegate> delegate;

  void loadAds();
  void fillScrollView(ScrollView& list, QPointF offset);
  void back() { delegate->otherAppsViewControllerWillDismiss(*this); }
  void loadView() override;
  void escapePressed() override { back(); }

 protected:
  void onViewWillAppear() override;

 private:
  struct Entry {
    Ref<Button> picture, price;
    Ref<View> rating, separator;
    void remove() const;
  };
  Entry makeEntry(const AdMorvaneAppAds& app, const Image& picture);
  void appstore(Control& sender);  // its tag is the identifier
  double showFeature();            // its width

  QList<Entry> entries_;
  Ref<ScrollView> scrollView_;
  Ref<View> iPadAdView_;
};
