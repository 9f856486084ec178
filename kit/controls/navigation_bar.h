#pragma once
// The head of a card or a page: a title between buttons. It shows the last of a stack of items; from the second on,
// a back button stands at the left.

#include "kit/controls/control.h"

struct BarButton {
  QString title;
  std::function<void()> action;
  bool goesOn = false;   // the one that does what the page is for
  Ref<View> customView;  // shown in place of a title
};

struct NavigationItem {
  QString title;
  QString prompt;     // a small line above the title
  QString backTitle;  // of the button that leads back to this item; empty: its title
  Ref<View> titleView;
  QList<BarButton> leftButtons, rightButtons;  // from the edge inwards
};

class NavigationBar : public View {
 public:
  static constexpr double kHeight = 52;
  explicit NavigationBar(QRectF frame = {}, const NavigationItem& item = {});

  const QList<NavigationItem>& items() const { return items_; }
  void setItems(const QList<NavigationItem>& items);
  void pushItem(const NavigationItem& item);
  void popItem();                // never the first
  std::function<void()> didPop;  // by the back button

  void setHasTransparentBackground(bool transparent);
  void layoutSubviews() override;
  QSizeF sizeThatFits(QSizeF limit) const override { return {limit.width(), kHeight}; }

 private:
  Ref<View> addButton(const BarButton& button);

  QList<NavigationItem> items_;
  Ref<View> line_, titleView_;
  Ref<Label> title_, prompt_;
  QList<Ref<View>> left_, right_;
};
