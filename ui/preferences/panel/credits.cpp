#include "ui/preferences/panel/credits.h"

#include <QFile>

#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/bundle_info.h"
#include "services/network/addresses.h"
#include "ui/common/look.h"
#include "ui/preferences/panel/maker_links.h"
#include "ui/preferences/stylus_button.h"

namespace {

constexpr double kWidth = 480, kMargin = 24, kText = kWidth - 2 * kMargin, kHead = 112, kArtistRow = 40;

const QString kLibraries =
    "Qt, QtKeychain, GLib, GLU, libpng, libjpeg, libtiff, Little CMS, zlib, Expat, libplist, libsndfile, "
    "OpenAL Soft, SQLite";
const QString kFonts =
    "Cabin, Amatic SC, Arvo, Averia Sans Libre, Chelsea Market, Comfortaa, Covered By Your Grace, Homemade Apple, "
    "Kaushan Script, Marck Script, Merriweather, Oswald, Pacifico, Parisienne, Permanent Marker, Playfair Display, "
    "Raleway, Reenie Beanie, Waiting for the Sunrise, Walter Turncoat, Yesteryear";

QList<Artist> bundledArtists() {
  QFile file(app().bundle.path("artists", "tsv"));
  return file.open(QIODevice::ReadOnly) ? artistsFrom(QString::fromUtf8(file.readAll())) : QList<Artist>();
}

}  // namespace

QList<Artist> artistsFrom(const QString& table) {
  QList<Artist> artists;
  for (const QString& line : table.split('\n')) {
    const Artist artist{line.section('\t', 0, 0).trimmed(), QUrl(line.section('\t', 1, 1).trimmed())};
    if (!artist.name.isEmpty() && isSafeAddress(artist.page)) artists.append(artist);
  }
  return artists;
}

void TeamViewController::loadView() {
  auto page = make<DrawingPimmScrollView>();
  double y = addParagraph(*page, 0, tr("Libraries"), kLibraries);
  y = addParagraph(*page, y, tr("Fonts"), kFonts);
  y = addArtists(*page, y);
  page->setFrame({0, kHead, kWidth, std::min(y, app().device.screen.height() - 2 * kHead)});
  page->setContentSize({kWidth, y});

  auto card = make<View>(QRectF(0, 0, kWidth, page->frame().bottom()));
  card->setBackgroundColor(colorNamed("panel"));
  auto icon = make<ImageView>(QRectF(kMargin, kMargin, 64, 64));
  icon->setImage(imageNamedNoCache("splash.icon"));
  dressPicture(*icon, 14);
  auto title = makeTitle(tr("Credits"), {104, 30, 300, 28});
  title->setFont(systemFont(22, 600));
  auto close = makeIconButton("bt.close.black", {kWidth - 57, 7, 50, 50});
  close->setName("Close");
  close->on(Control::UpInside, this, "close", [this] { dismiss(true); });
  const auto version = makeCaption(appName(app().bundle) + ' ' + versionNumber(app().bundle), {104, 60, 300, 17});
  for (const Ref<View>& view : QList<Ref<View>>{icon, title, version, close, page}) card->addSubview(view);
  setView(card);
}

double TeamViewController::addParagraph(View& page, double y, const QString& heading, const QString& text) {
  auto label = make<Label>();
  label->setNumberOfLines(0);
  label->setText(text);
  label->setFrame({kMargin, y + 40, kText, std::ceil(label->sizeThatFits({kText, 1e4}).height())});
  page.addSubview(makeHairline({kMargin, y, kText, 1}));
  page.addSubview(makeCaption(heading, {kMargin, y + 16, kText, 17}));
  page.addSubview(label);
  return label->frame().bottom() + kMargin;
}

double TeamViewController::addArtists(View& page, double y) {
  if (artists_.isEmpty()) return y;
  addParagraph(page, y, tr("Artists"), {});
  y += 36;
  for (const Artist& artist : artists_) {
    auto link = make<QuilloraInfoStylusButton>(QRectF(kMargin, y, kText, kArtistRow), Qt::AlignLeft);
    link->setTitle(artist.name);
    link->on(Control::UpInside, this, "link", [address = artist.page] { openPage(address); });
    page.addSubview(link);
    y += kArtistRow;
  }
  return y + 16;
}

void credits() {
  if (!app().device.isPhone())
    return presentOnTop(make<TeamViewController>(bundledArtists()), Presentation::FormSheet, true);
  make<QuilloraAlertView>(tr("Credits"), tr("Quillora is made with %1, and set in Cabin.").arg(kLibraries))
      ->button(tr("OK"))
      .show();
}
