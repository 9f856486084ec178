#include "document/drawing/arrival.h"

#include "document/drawing_host.h"
#include "document/package/desktop_thumbnail.h"
#include "services/loop.h"

void Arrival::looksLike(const QString& package) {
  loop().post([this, self = shared_from_this(), look = uprightPreview(package)] {
    look_ = look;
    report(0);
  });
}

void Arrival::report(double part) {
  loop().onMain([this, self = shared_from_this(), part] {
    if (!over_) drawingHost().screen->drawingIsComing(look_, part);
  });
}

void Arrival::end() {
  over_ = true;
  drawingHost().screen->drawingHasCome();
}
