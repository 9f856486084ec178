#include "kit/controls/above_keyboard.h"

#include <algorithm>

#include "kit/animate.h"
#include "kit/window/window.h"

void stayAboveKeyboard(View& card) {
  const auto rise = [&card] {
    if (!card.window()) return;
    const double room = std::max(0., (card.superview()->height() - card.height()) / 2);
    const double rises = std::clamp(card.window()->keyboardHeight() - room, 0., room);
    const QTransform place = QTransform::fromTranslate(0, -rises);
    if (card.transform() != place) animate({.seconds = 0.2, .touches = true}, [&] { card.setTransform(place); });
  };
  if (Window* window = keyWindow()) window->keyboardHeightChanged.connect(&card, "keyboard", rise);
  rise();
}
