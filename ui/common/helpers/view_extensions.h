#pragma once
// Placing and moving views, in one call each. pinEdges() is in kit/layout.h.

#include "kit/controls/scroll.h"
#include "kit/layout.h"

void centerInSuperview(View& view);  // nothing without one
void setSize(View& view, double width, double height);
void setScale(View& view, double factor);
// The rule that takes this one's place, with another factor.
Ref<Rule> withMultiplier(Rule& rule, double multiplier);

void addTapGesture(View& view, Object* target, std::function<void()> action);
void animatePress(View& view);  // gives way, and springs back

// Shows that there is more to see. Times are in seconds.
enum class ScrollType { Horizontal, Vertical };
void scrollToEndAndBack(ScrollView& view, ScrollType type, double returnAfter);
void showScrollHint(ScrollView& view, ScrollType type, double after, double returnAfter);

// Holds `content` and tells its size whenever a layout has changed it. Stays empty when it is not to read.
Ref<View> readSize(Ref<View> content, bool reads, std::function<void(QSizeF)> onChange);
