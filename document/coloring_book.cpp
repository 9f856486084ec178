#include "document/coloring_book.h"

#include <QFileInfo>
#include <QPainter>
#include <algorithm>

#include "services/app.h"
#include "services/plist.h"

QStringList ColoringBook::outlines() const {
  QStringList names;
  for (const QVariant& page : readPlistFile(app().bundle.path("index.plist", {}, "coloring/" + key())).toList())
    names.append(page.toMap().value("Outline").toString());
  return names;
}

QString ColoringBook::directory() const { return app().files.documents + (kind_ == Fenwyn ? "/Fenwyn/" : "/Pimm/"); }

DrawingEntries ColoringBook::entries() const {
  DrawingEntries entries;
  for (const QString& outline : outlines()) {
    QString base = directory() + QFileInfo(outline).completeBaseName();
    QString picture = app().bundle.path(outline + "@2x", "png", "coloring/" + key());
    DrawingEntry entry;
    entry.path = base + ".drawing.png";
    entry.size = {1024, 768};
    entry.block = [base, picture] {
      if (QImage thumbnail(base + ".thumbnail.png"); !thumbnail.isNull()) return thumbnail;
      QImage page(picture), colouring(base + ".drawing.png");
      if (colouring.isNull() || page.isNull()) return page;
      QImage result(page.size(), QImage::Format_ARGB32_Premultiplied);
      result.fill(Qt::transparent);
      QPainter painter(&result);
      painter.drawImage(result.rect(), colouring);
      painter.drawImage(result.rect(), page);
      return result;
    };
    entries.prepend(entry);
  }
  return entries;
}
