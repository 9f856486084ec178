#include "screens/drawing/saving/newer_drawing.h"

#include "document/cloud/cloud_drive.h"

namespace {
constexpr double kSecondsBetweenLooks = 10;
}

NewerDrawing::NewerDrawing(Ref<QuilloraFileManager> store, std::function<bool()> isFree)
    : store_(std::move(store)), isFree_(std::move(isFree)) {
  loop().every(kSecondsBetweenLooks, this, "look", [this] { look(); });
  cloudDrive().looked.connect(this, "newer", [this](const CloudListing&) {
    loop().after(0, this, "show", [this] { store_->showNewerVersion(isFree_); });
  });
}

void NewerDrawing::look() {
  if (isFree_()) cloudDrive().lookIfIdle();
}
