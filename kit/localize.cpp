#include "kit/localize.h"

#include "kit/controls/control.h"

void fitTexts(View& root) {
  constexpr double kLeastScale = 0.6;
  if (auto* label = dynamic_cast<Label*>(&root)) {
    TextLook look = label->look();
    look.minimumScale = std::min(look.minimumScale, kLeastScale);
    label->setLook(look);
  }
  for (const Ref<View>& view : root.subviews()) fitTexts(*view);
}

void redrawInNewLanguage(View& root) {
  root.setNeedsDisplay();
  root.setNeedsLayout();  // a title gets as much room as it needs
  for (const Ref<View>& view : root.subviews()) redrawInNewLanguage(*view);
}
