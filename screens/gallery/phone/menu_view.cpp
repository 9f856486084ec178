#include "screens/gallery/phone/menu_view.h"

#include "screens/gallery/desk_toolbar.h"

namespace {
constexpr double kFirst = 25, kSecond = 79;  // centres, from either side
}

QuilloraFileManagerMenuView::QuilloraFileManagerMenuView(QRectF frame) : QuilloraPassthroughView(frame) {
  using Told = QuilloraFileManagerMenuDelegate;
  addButton("fm.bt.import", "gallery.import", kFirst, FlexibleRight, &Told::quilloraFileManagerMenuDidImportTapped);
  sortButton =
      addButton("fm.bt.sort", "gallery.sort", kSecond, FlexibleRight, &Told::quilloraFileManagerMenuDidSortTapped);
  iCloudButton = addButton("Cloud sync OFF", "folder.cloud", width() / 2, FlexibleLeft | FlexibleRight,
                           &Told::quilloraFileManagerMenuDidICloudTapped);
  addButton("fm.bt.help.OFF", "gallery.help", width() - kSecond, FlexibleLeft,
            &Told::quilloraFileManagerMenuDidHelpTapped);
  addButton("fm.bt.info", "gallery.info", width() - kFirst, FlexibleLeft, &Told::quilloraFileManagerMenuDidInfoTapped);
}

Ref<Button> QuilloraFileManagerMenuView::addButton(const char* icon, const char* name, double x, int autoresizing,
                                                   Tapped tapped) {
  const auto button = makeDiscButton(icon);
  button->setName(name);
  button->setCenter({x, height() / 2});
  button->setAutoresizingMask(autoresizing | FlexibleTop | FlexibleBottom);
  button->on(Control::UpInside, this, name, [this, tapped] { std::invoke(tapped, delegate.operator->(), *this); });
  addSubview(button);
  return button;
}
