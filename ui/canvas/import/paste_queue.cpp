#include "ui/canvas/import/paste_queue.h"

#include "services/loop.h"
#include "ui/canvas/import/paste.h"

void PasteQueue::add(Draw draw, Paste paste) {
  waiting_.push_back(std::make_shared<Entry>(Entry{draw, std::move(paste), {}}));
  const auto pixels = std::make_shared<Bytes>();
  loop().work(
      Priority::High, [pixels, draw = std::move(draw)] { *pixels = bottomRowFirst(draw()); },
      [self = Weak<PasteQueue>(this), added = std::weak_ptr(waiting_.back()), pixels] {
        if (const auto entry = added.lock()) entry->pixels = *pixels;
        if (self) self->pasteWhatIsReady();
      });
}

void PasteQueue::finishNow() {
  for (const auto& entry : waiting_)
    if (!entry->pixels) entry->pixels = bottomRowFirst(entry->draw());
  pasteWhatIsReady();
}

void PasteQueue::pasteWhatIsReady() {
  while (!waiting_.empty() && waiting_.front()->pixels) {
    const auto entry = std::move(waiting_.front());
    waiting_.pop_front();
    entry->paste(*entry->pixels);
  }
}
