#pragma once
// A small round sign: a red count, an outlined action, or a bell that rings.

#include "kit/controls/control.h"

class QuilloraBadgeView : public View {
 public:
  static Ref<QuilloraBadgeView> badgeViewWithText(const QString& text);
  static Ref<QuilloraBadgeView> actionBadgeViewWithText(const QString& text, std::function<void()> handler);
  static Ref<QuilloraBadgeView> bellBadgeViewWithHandler(std::function<void()> handler);

  // The right edge stays where it is.
  void setText(const QString& text, bool animated, std::function<void()> completion = {});
  void animateWithCompletion(std::function<void()> completion = {});  // rings the bell

  Ref<Label> textLabel;  // one of the two is set
  Ref<Button> textButton;
  std::function<void()> handler;

 private:
  void addButton(std::function<void()> action);
  void showText(const QString& text);
  QList<Image> images_;
};
