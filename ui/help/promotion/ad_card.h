#pragma once
// The card of a promotion: a picture with a flag in its corner, a title, a few words and a row of buttons.

#include "kit/controls/widgets.h"

class AdMorvaneAppAds;

class AdCard : public View {
 public:
  AdCard();
  void show(const AdMorvaneAppAds& app);
  void setButtons(const QList<Ref<Button>>& buttons);  // side by side; hidden ones take no room

  const Ref<ImageView> imageView, flagView;
  const Ref<Button> pictureButton, closeButton;
  const Ref<Label> titleTextView, descriptionTextView;
  const Ref<PageControl> pageControl;
};

Image flagOf(const AdMorvaneAppAds& app);  // free, new or none

// A pressed star lights those with lower tags.
void lightStarsTogether(const QList<Ref<Button>>& stars);
