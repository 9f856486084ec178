#include "document/drawing/coloring_book.h"

#include <QFileInfo>

#include "services/app.h"
#include "services/plist.h"

QList<ColoringPage> ColoringBook::pages() const {
  const QString assets = "coloring/" + key() + '/';
  const QString own = app().files.documents + (kind_ == Fenwyn ? "/Fenwyn/" : "/Pimm/");
  QList<ColoringPage> pages;
  for (const QVariant& page : readPlistFile(app().bundle.path(assets + "index.plist")).toList()) {
    const QString outline = page.toMap().value("Outline").toString();
    const QString base = own + QFileInfo(outline).completeBaseName();
    pages.append({.outline = app().bundle.root() + '/' + assets + outline,
                  .mask = assets + page.toMap().value("Color").toString() + ".png",
                  .colouring = base + ".drawing.png",
                  .thumbnail = base + ".thumbnail.png"});
  }
  return pages;
}

DrawingEntries ColoringBook::entries() const {
  DrawingEntries entries;
  for (const ColoringPage& page : pages())
    entries.prepend({.path = page.colouring, .size = {1024, 768}, .block = [page] { return page.picture(); }});
  return entries;
}
