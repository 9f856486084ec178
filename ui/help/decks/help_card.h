#pragma once
// One card of a help deck: a picture on a well, its words, and the deck's dots.

#include "kit/controls/widgets.h"

class QuilloraHelpElementView : public View {
 public:
  explicit QuilloraHelpElementView(const QString& card);

  const Ref<ImageView> imageView;
  const Ref<Label> titleView, textView, subtextView;
  const Ref<Button> button, closeButton;  // the first only on the card that leads to the online help
  const Ref<PageControl> pageControl;

 private:
  void placeWords();
  void becomeLink(const QString& title);
  void fillWithPicture();
};

Ref<Button> makeCloseButton(const View& card);  // in its corner, on a disc that sets it off from any picture
Ref<Button> makeOutlinedButton(const QString& title, double cornerRadius);  // as wide as its title needs
