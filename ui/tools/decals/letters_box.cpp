#include "ui/tools/decals/letters_box.h"

#include "services/app.h"
#include "ui/tools/decals/letters_page.h"

void QuilloraTollenFontBoxViewController::loadView() {
  SideBox::loadView();
  view().addSubview(app().device.isPhone() ? makeTitle(tr("Letters"), {20, 0, 200, 48})
                                           : makeTitle(tr("Letters"), {52, 8, 200, 48}));
  showPage(make<LettersPage>());
}
