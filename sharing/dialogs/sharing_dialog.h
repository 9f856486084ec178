#pragma once
// The classic panel of destinations, for users who prefer it to the share sheet. It only reports the choice.

#include "kit/controls/control.h"

enum class QuilloraSharingDialogButton {
  Cancel = 0,
  Trash = 1,
  Mail = 2,
  Photos = 3,
  Facebook = 4,
  Twitter = 6,
  Dropbox = 7,
  Tumblr = 8,
  Flickr = 9,
  Cloudkit = 11,   // Picasa
  Quillorad = 12,  // the community
  Export = 14,
  More = 15,
  Copy = 16
};

class QuilloraSharingDialog : public Control {
 public:
  using Choice = QuilloraSharingDialogButton;
  using DidDismiss = std::function<void(Choice)>;  // once, before it begins to leave

  static Ref<QuilloraSharingDialog> dialogWithDelegate(DidDismiss delegate);  // it becomes the current one
  static QuilloraSharingDialog* currentDialog();
  static bool isDisplayed() { return currentDialog(); }
  static void cancelCurrentDialog();  // at once, if there is one

  explicit QuilloraSharingDialog(DidDismiss delegate);
  void disableButton(Choice choice);
  void showOnView(View& host, bool animated);

 private:
  void addDestinations();
  void choose(Choice choice, bool animated = true);
  void dismissAnimated(bool animated);

  DidDismiss delegate_;
  const Ref<Control> panel_ = make<Control>();  // a control, so that touches on it end there
};
