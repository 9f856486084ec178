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
  Picasa = 10,     // no button has this number: Picasa's has the next one
  Cloudkit = 11,   // Picasa, by the sharer of that name
  Quillorad = 12,  // the community
  Behance = 13,    // no button yet
  Export = 14,
  More = 15,
  Copy = 16
};

// Once, before the dialog begins to leave.
using QuilloraSharingDialogDelegate = std::function<void(QuilloraSharingDialogButton)>;

class QuilloraSharingDialog : public Control {
 public:
  using Choice = QuilloraSharingDialogButton;

  static Ref<QuilloraSharingDialog> dialogWithDelegate(QuilloraSharingDialogDelegate delegate);  // the current one
  static QuilloraSharingDialog* currentDialog();
  static bool isDisplayed() { return currentDialog(); }
  static void cancelCurrentDialog();  // at once, if there is one

  explicit QuilloraSharingDialog(QuilloraSharingDialogDelegate delegate);
  void disableButton(Choice choice);
  void showOnView(View& host, bool animated);
  void dismissAnimated(bool animated);  // without a choice it is cancelled

 private:
  void addDestinations();
  void choose(Choice choice);
  void warnDelegateWithButton(Choice choice);

  QuilloraSharingDialogDelegate delegate_;
  const Ref<Control> panel_ = make<Control>();  // a control, so that touches on it end there
};
