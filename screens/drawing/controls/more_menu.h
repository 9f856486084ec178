#pragma once
// The menu under the "more" button: what is needed too seldom for a button of its own.

#include <functional>
#include <vector>

#include "kit/view.h"

struct MenuRow {
  QString icon, title;
  std::function<void()> action;
  bool enabled = true;
  bool startsGroup = false;  // a hairline stands above it
};
using MenuRows = std::vector<MenuRow>;

class MoreMenu : public View {
 public:
  // `willChoose` runs before the action of the row that was tapped.
  MoreMenu(const MenuRows& rows, const std::function<void()>& willChoose);
};
