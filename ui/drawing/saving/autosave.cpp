#include "ui/drawing/saving/autosave.h"

#include "services/loop.h"

namespace {
constexpr double kDelay = 180, kRetry = 10;
constexpr int kPatience = 3;
}  // namespace

void Autosave::schedule() {
  refusals_ = 0;
  if (answers_.enabled()) loop().after(kDelay, this, "save", [this] { tryToSave(); });
}

void Autosave::cancel() {
  refusals_ = 0;
  loop().cancel(this);
}

void Autosave::tryToSave() {
  if (answers_.blocked()) return schedule();
  if (answers_.busy()) {
    ++refusals_;
    return loop().after(kRetry, this, "save", [this] { tryToSave(); });
  }
  cancel();
  answers_.save();
}

void Autosave::strokeFinished() {
  if (refusals_ >= kPatience && !answers_.blocked()) {
    cancel();
    answers_.save();
  }
}
