#pragma once
// A low row of the paper picker: a caption, and below it buttons in the columns of the paper cards. On a phone they
// stand below each other, and the row grows with them.

#include "ui/common/look.h"

class ChoiceRow : public QuilloraPassthroughView {
 public:
  static constexpr double kHeight = 80;
  ChoiceRow(double width, const QString& caption);

  Button& add(const QString& icon, const QString& title, std::function<void()> action);
  Button& button(int index) { return *buttons_.at(index); }
  void mark(int index);

 private:
  QList<Ref<Button>> buttons_;
};
