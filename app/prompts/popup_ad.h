#pragma once
// The screen that promotes the maker's main product. Trying it opens its page; only the close button ends it.

#include <QUrl>

#include "kit/controller.h"

class PopupAdView : public Controller {
 public:
  explicit PopupAdView(std::function<void()> closeView) : closeView_(std::move(closeView)) {}
  static QUrl quilloraPage();  // empty: nothing is promoted

  void loadView() override;
  void escapePressed() override { close(); }
  void returnPressed() override { openQuilloraPage(); }

 private:
  void onViewDidAppear() override;
  void onViewDidDisappear() override;
  void addInMiddle(const Ref<View>& part, int mask = 0);
  Ref<View> makeTextColumn();
  void openQuilloraPage();
  void close();

  const std::function<void()> closeView_;
};
