#pragma once
// Says for a moment where a drawing has arrived. Only the community's takes touches: the user may be drawing again.

#include "kit/controls/control.h"

enum class QuilloraSharingPostedType {
  Mail = 0,
  Photos = 1,
  Facebook = 2,
  Twitter = 3,
  Instagram = 4,
  Dropbox = 5,
  Tumblr = 6,
  Flickr = 7,
  Picasa = 8,
  Community = 10,
  Copied = 11,
  Other = 12
};

class QuilloraSharingPosted : public View {
 public:
  // `completion` runs once, when it has left.
  explicit QuilloraSharingPosted(QuilloraSharingPostedType postType, std::function<void()> completion = {});

  void showOnView(View& host, bool animated);  // the community's comes after the medal, if one was earned
  void dismissAnimated(bool animated);

 private:
  bool isCommunity() const { return postType_ == QuilloraSharingPostedType::Community; }
  void addBird();
  void addPromise();
  double addText(const QString& text, const QFont& font, double y);  // answers where it ends
  void arrive(View& host, bool animated);

  const QuilloraSharingPostedType postType_;
  std::function<void()> postedViewCompletion_;
  const Ref<View> panel_;
  bool leaving_ = false;
};

void warnUserAboutSharingWithType(QuilloraSharingPostedType type);  // the badge, over everything but a stroke
