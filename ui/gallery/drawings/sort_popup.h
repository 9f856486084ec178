#pragma once
// The two orders of a folder, on a card under the button that asks for them. A touch beside it takes it away.

#include "kit/view.h"

class SortPopup : public View {
 public:
  // Covers the button's superview, and is added to it by the caller. Orders are the store's sorting values.
  SortPopup(const View& button, int order, std::function<void(int order)> choose);

  void touchesBegan(const Touches& touches, const TouchEvent& event) override;

 private:
  void dismiss();
};
