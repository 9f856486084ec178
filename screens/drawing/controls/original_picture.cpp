#include "screens/drawing/controls/original_picture.h"

#include <QBuffer>
#include <QImageReader>

#include "document/drawing/quillora_document.h"
#include "screens/drawing/controls/screen_controls.h"
#include "services/app.h"
#include "ui/common/look.h"

namespace {
constexpr double kLargest = 200, kCorner = 8;           // points
constexpr double kFinger = 40, kDisc = 24, kIcon = 20;  // of the button that hides it

QImage readSmall(QByteArray file, int side) {
  QBuffer buffer(&file);
  QImageReader reader(&buffer);
  const QSize size = reader.size();
  if (std::max(size.width(), size.height()) > side)
    reader.setScaledSize(size.scaled(side, side, Qt::KeepAspectRatio).expandedTo({1, 1}));
  return reader.read();
}

Ref<View> makeHideButton(double right, std::function<void()> hide) {
  auto button = make<DrawingPimmButton>(QRectF(right - kFinger, 0, kFinger, kFinger));
  auto disc = make<View>(QRectF(kFinger - kDisc - 4, 4, kDisc, kDisc));
  disc->setBackgroundColor(QColor(255, 255, 255, 178));
  disc->setCornerRadius(kDisc / 2);
  disc->setUserInteractionEnabled(false);
  auto icon = make<ImageView>(imageNamed("bt.cancel", {kIcon, kIcon}));
  icon->setCenter(disc->bounds().center());
  disc->addSubview(icon);
  button->addSubview(disc);
  button->setAutoresizingMask(FlexibleLeft | FlexibleBottom);
  button->setName("Hide the original");
  button->on(Control::UpInside, button.get(), "hide", std::move(hide));
  return button;
}

Ref<View> makeCard(const QImage& picture, std::function<void()> hide) {
  const QSizeF size = picture.size(), least = size.transposed() / 3;  // the button has room on a panorama, too
  auto card = make<View>(QRectF({}, size.expandedTo(least)));
  card->setName("original");
  card->setCornerRadius(kCorner);
  card->setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
  auto image = make<ImageView>(card->bounds());
  image->setImage(Image(picture, app().device.scale));
  image->setContentMode(Fill::AspectFit);
  image->setAutoresizingMask(FlexibleWidth | FlexibleHeight);
  dressPicture(*image, kCorner);
  card->addSubview(image);
  card->addSubview(makeHideButton(card->width(), std::move(hide)));
  return card;
}
}  // namespace

bool OriginalPicture::exists() const {
  const auto drawing = QuilloraDocument::currentDocument();
  return drawing && !drawing->communityParentFile().isEmpty();
}

bool OriginalPicture::isShown() const { return exists() && drawingOnCanvas().isParentPreviewVisible; }

void OriginalPicture::setShown(bool shown) {
  drawingOnCanvas().isParentPreviewVisible = shown;
  drawingDidChange();
}

void OriginalPicture::drawingDidChange() {
  const int asked = ++asked_;
  controls_.setOriginal(nullptr);
  if (!isShown()) return;
  const auto picture = std::make_shared<QImage>();
  loop().work(
      Priority::High,
      [picture, file = QuilloraDocument::currentDocument()->communityParentFile(),
       side = int(kLargest * app().device.scale)] { *picture = readSmall(file, side); },
      [self = Weak<OriginalPicture>(this), asked, picture] {
        if (!self || self->asked_ != asked || picture->isNull()) return;
        self->controls_.setOriginal(makeCard(*picture, [self] { self->setShown(false); }));
      });
}
