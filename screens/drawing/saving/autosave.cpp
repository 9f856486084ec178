#include "screens/drawing/saving/autosave.h"

#include "services/loop.h"

namespace {
constexpr double kDelay = 180, kRetry = 10;
constexpr int kPatience = 3;
}  // namespace

void Autosave::schedule() {
  if (waits_ || !answers_.enabled()) return;
  waits_ = true;
  loop().after(kDelay, this, "save", [this] { tryToSave(); });
}

void Autosave::cancel() {
  waits_ = false;
  refusals_ = 0;
  loop().cancel(this);
}

void Autosave::tryToSave() {
  if (!answers_.busy() && !answers_.halfDone()) return saveNow();
  ++refusals_;
  loop().after(kRetry, this, "save", [this] { tryToSave(); });
}

void Autosave::strokeFinished() {
  if (refusals_ >= kPatience && !answers_.halfDone()) saveNow();
}

void Autosave::saveNow() {
  cancel();
  answers_.save();
}
