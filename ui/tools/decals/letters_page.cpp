#include "ui/tools/decals/letters_page.h"

#include "services/app.h"
#include "ui/canvas/import/import_host.h"

namespace {
constexpr int kRowsOnPage = 6;
constexpr double kRow = 68;
constexpr QRectF kTabletPages{32, 56, 447, 408};
}  // namespace

LettersPage::LettersPage() : BoxPage(kWide) {
  const int fonts = int(kFontList.size());
  const QRectF place = app().device.isPhone() ? QRectF(0, 48, width(), kTabletPages.height()) : kTabletPages;
  auto pages = addPages(place, (fonts + kRowsOnPage - 1) / kRowsOnPage);
  for (int index = 0; index < fonts; ++index) {
    const QRectF frame(pages->width() * (index / kRowsOnPage), kRow * (index % kRowsOnPage), pages->width(), kRow);
    auto row = make<QuilloraFontButton>(frame, kFontList[size_t(index)], QuilloraFontButton::InBox);
    row->on(Control::UpInside, this, "write",
            [name = row->fontName()] { importHost()->addTextStickerOnScreenAndPopBox(name, ImportHost::kMiddle); });
    pages->addSubview(row);
    rows_ << row;
  }
}

void LettersPage::setColor(const QColor& color) {
  for (auto& row : rows_) row->setColor(color);
}
