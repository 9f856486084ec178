#include "sharing/dialogs/instagram_activity.h"

#include "sharing/dialogs/sending.h"

QuilloraActivity QuilloraInstagramActivity(const Share& share, const QString& annotation, ShareOnInstagram handOver) {
  const auto perform = [=](const Share& shared, QuilloraActivity::Finish finish) {
    if (!handOver) return finish(false);
    withPictureOf(shared, [=](const QByteArray& png) {
      if (!png.isEmpty()) handOver(png, annotation);
      finish(!png.isEmpty());
    });
  };
  return {"instagram", "Instagram", "Instagram", perform,
          handOver && !annotation.isNull() && share.drawings.size() == 1};
}
