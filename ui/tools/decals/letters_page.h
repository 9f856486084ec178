#pragma once
// The fonts, six to a page. A tap starts a text in that font.

#include "ui/tools/decals/box_page.h"
#include "ui/tools/decals/font_button.h"

class LettersPage : public BoxPage {
 public:
  LettersPage();
  void setColor(const QColor& color) override;

 private:
  QList<Ref<QuilloraFontButton>> rows_;
};
