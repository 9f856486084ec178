#include "screens/gallery/folders/folder_backdrop.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "services/loop.h"

namespace {
constexpr double kSeconds = 0.4;
}

FolderBackdrop::FolderBackdrop(QRectF frame) : ImageView(frame) {
  setContentMode(Fill::AspectFill);
  setAutoresizingMask(kFills);
  setUserInteractionEnabled(false);
  setAlpha(0);  // an empty picture of the screen's size would be painted all the same
}

void FolderBackdrop::show(const QString& file, const QImage& otherwise) {
  if (file == file_ && otherwise.cacheKey() == given_) return;
  file_ = file;
  given_ = otherwise.cacheKey();
  if (file.isEmpty()) return dissolveTo(otherwise);
  const auto picture = std::make_shared<QImage>();
  loop().work(
      Priority::Normal, [picture, file] { picture->load(file); },
      [self = Weak<FolderBackdrop>(this), picture, file] {
        if (self && self->file_ == file) self->dissolveTo(*picture);
      });
}

void FolderBackdrop::dissolveTo(const QImage& picture) {
  if (!picture.isNull() && alpha() > 0) return crossDissolve(*this, kSeconds, [&] { setImage(Image(picture, 1)); });
  if (!picture.isNull()) setImage(Image(picture, 1));
  animate({.seconds = kSeconds}, [&] { setAlpha(picture.isNull() ? 0 : 1); });
}
