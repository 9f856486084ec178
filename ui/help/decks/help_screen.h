#pragma once
// The tour of the application: a picture and a few words on each page, turned sideways. Whoever opens it lays its view
// over the screen and takes it away when told. In a language for which there is no tour it shows one page of text.

#include "kit/controller.h"
#include "kit/controls/scroll.h"
#include "kit/controls/widgets.h"

class QuilloraHelpViewController;

struct QuilloraHelpViewControllerDelegate {
  virtual ~QuilloraHelpViewControllerDelegate() = default;
  virtual void helpViewControllerDidDismiss(QuilloraHelpViewController&) {}
};

class QuilloraHelpViewController : public Controller, public ScrollDelegate {
 public:
  explicit QuilloraHelpViewController(int offset = 0) : offset_(offset) {}  // its first page

  Delegate<QuilloraHelpViewControllerDelegate> delegate;
  Ref<ScrollView> scrollView, webView;  // one of the two
  Ref<PageControl> pageControl;
  Ref<Button> backButton, helpButton;  // the second only where there is an online help

  void loadView() override;

 protected:
  void onViewDidAppear() override;

 private:
  void addTextPage();
  void addTour();
  Ref<View> makePage(int index);
  void placePages();
  void turnBy(int pages);
  void changePage();
  void animateScrollView();
  int pageAt(double offset) const;
  void scrollViewDidScroll(ScrollView&) override;
  void scrollViewWillBeginDragging(ScrollView&) override;
  void scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) override;
  void scrollViewDidEndScrollingAnimation(ScrollView&) override;

  const int offset_;
  QList<Ref<View>> pages_;
  int pageWhenDragged_ = 0;
  bool ready_ = true;  // no page is being turned by the dots
};

// Fades the tour in over `host`, and out again when the user leaves it.
void launchHelpWithOffset(View& host, int offset = 0);
