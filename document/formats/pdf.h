#pragma once
// Pictures as the pages of a PDF: a pixel is a point, and no pixel changes.

#include <QImage>
#include <optional>

#include "services/base.h"

// A page for each PNG file, of its size. One picture is held at a time.
[[nodiscard]] std::optional<Error> writePdf(const QStringList& pictures, const QString& path);

struct QuilloraPDFGenerator {
  static QByteArray pdfFromImages(const QList<QImage>& images);  // all pages of the first one's size; empty without any
};
