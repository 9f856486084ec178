#pragma once
// Dims the whole window behind a spinner and a line of text while something long is going on. Each caller keeps its
// own. Both operations may be called from any thread, and take effect on the main one, in their order.

#include "kit/controls/control.h"
#include "services/loop.h"

class LoadingPresenter : public Object {
 public:
  LoadingPresenter() : loop_(loop()) {}
  void show(const QString& text = {});  // while it is shown, an empty text keeps the old one
  void hide();
  View* backView() const { return backView_.get(); }

 private:
  void showNow(const QString& text);
  void hideNow();
  void build(View& root);

  Loop& loop_;
  Ref<View> backView_;
  Ref<Label> label_;
};
