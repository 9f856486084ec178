#pragma once
// A few words to choose from, in a popover. Exactly one of the calls is made.

#include <QRectF>
#include <QString>
#include <functional>
#include <optional>
#include <vector>

struct MenuChoice {
  QString title;
  std::function<void()> action;
};

// `source`: the button that it stands under, in the window; none: it stands in the middle.
void showChoiceMenu(const std::vector<MenuChoice>& choices, std::optional<QRectF> source,
                    std::function<void()> cancelled, const QString& heading = {});
