#pragma once
// The community among the gallery's folders: the newest featured drawing, a little askew.

#include "kit/controls/control.h"

class QuilloraCommunityFolder;

// Two lines under a cover of 800 x 600, made for the size at which the cover stands in the middle of the stack.
Ref<View> makeCoverCaptions(const QString& title, const QString& text, const QColor& color);
Ref<View> makeNewBadge();  // in the lower right corner of such a cover

class CommunityCover : public View {
 public:
  explicit CommunityCover(QuilloraCommunityFolder& folder);

 private:
  Ref<ImageView> imageView_;
  Ref<View> captions_;
};
