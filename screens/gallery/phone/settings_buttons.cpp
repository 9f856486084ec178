#include "screens/gallery/phone/settings_buttons.h"

#include "ui/grid/grid_view.h"

namespace {
void fadeTo(double alpha, QuilloraGridView& grid, bool immediately) {
  animate({.seconds = immediately ? 0 : Motion().seconds, .touches = true}, [&] {
    for (int i = 0; i < grid.numberOfElements(); ++i)
      if (const auto& corner = grid.elementAtIndex(i)->corner) corner->setAlpha(alpha);
  });
}
}  // namespace

void hideAllSettingsButtons(QuilloraGridView& grid, bool immediately) { fadeTo(0, grid, immediately); }
void unhideAllSettingsButtons(QuilloraGridView& grid, bool immediately) { fadeTo(1, grid, immediately); }
