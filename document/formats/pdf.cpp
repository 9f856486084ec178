#include "document/formats/pdf.h"

#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>

#include "document/engine_images.h"
#include "document/formats/file_errors.h"
#include "document/formats/whole_file.h"
#include "document/package/package.h"

namespace {

class Pages {
 public:
  explicit Pages(QIODevice& device) : writer_(&device) {
    writer_.setResolution(72);
    writer_.setCreator("Quillora");
  }

  bool add(const QImage& image, QSize page) {
    writer_.setPageLayout({QPageSize(page, {}, QPageSize::ExactMatch), QPageLayout::Portrait, {}});
    if (!(painter_.isActive() ? writer_.newPage() : painter_.begin(&writer_))) return false;
    painter_.setRenderHint(QPainter::LosslessImageRendering);
    painter_.drawImage(0, 0, image.convertToFormat(QImage::Format_ARGB32));
    return true;
  }
  bool end() { return painter_.end(); }

 private:
  QPdfWriter writer_;
  QPainter painter_;
};

}  // namespace

std::optional<Error> writePdf(const QStringList& pictures, const QString& path) {
  if (pictures.isEmpty()) return nothingToExportError();
  WholeFile file(path);
  if (!file.open(QIODevice::WriteOnly)) return notWrittenError();
  Pages pages(file);
  for (const QString& name : pictures) {
    const auto picture = decodePng(readPackageEntry(name));
    if (!picture) return unreadableError();
    if (!pages.add(imageWithPixels(picture->pixels, picture->size), picture->size)) return notWrittenError();
  }
  if (!pages.end() || !file.commit()) return notWrittenError();
  return {};
}

QByteArray QuilloraPDFGenerator::pdfFromImages(const QList<QImage>& images) {
  if (images.isEmpty()) return {};
  QBuffer file;
  file.open(QIODevice::WriteOnly);
  Pages pages(file);
  for (const QImage& image : images)
    if (!pages.add(image, images[0].size())) return {};
  return pages.end() ? file.data() : QByteArray();
}
