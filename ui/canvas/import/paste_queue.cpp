#include "ui/canvas/import/paste_queue.h"

#include "services/loop.h"
#include "ui/canvas/import/paste.h"

const Bytes& PasteQueue::Picture::pixels() {
  std::call_once(drawn_, [this] { pixels_ = bottomRowFirst(draw_()); });
  return pixels_;
}

void PasteQueue::add(Draw draw, Paste paste) {
  const auto picture = std::make_shared<Picture>(std::move(draw));
  waiting_.push_back(std::make_shared<Entry>(Entry{picture, std::move(paste)}));
  loop().work(
      Priority::High, [picture] { picture->pixels(); },
      [self = Weak<PasteQueue>(this), added = std::weak_ptr(waiting_.back())] {
        if (const auto entry = added.lock()) entry->isReady = true;
        if (self) self->pasteWhatIsReady();
      });
}

void PasteQueue::finishNow() {
  for (const auto& entry : waiting_) entry->isReady = true;
  pasteWhatIsReady();
}

void PasteQueue::pasteWhatIsReady() {
  while (!waiting_.empty() && waiting_.front()->isReady) {
    const auto entry = std::move(waiting_.front());
    waiting_.pop_front();
    entry->paste(entry->picture->pixels());
  }
}
