#include "services/notices.h"

#include "services/loop.h"

void Notices::post(const Notice& notice) {
  loop_.onMain([this, notice] { deliver(notice); });
}

void Notices::deliver(const Notice& notice) {
  for (auto& entry : std::vector(entries_)) {  // handlers may observe and forget meanwhile
    bool meant = entry->notice == notice.name && (!entry->object.isValid() || entry->object == notice.object);
    if (meant && !entry->forgotten && entry->alive) entry->handler(notice);
  }
}

void Notices::observe(const QString& notice, Object* owner, const char* name, Handler handler, const QVariant& object) {
  std::erase_if(entries_, [&](auto& entry) {
    bool replaced = entry->notice == notice && entry->owner == owner && entry->name == name && entry->object == object;
    entry->forgotten |= replaced;
    return replaced || !entry->alive;
  });
  entries_.push_back(
      std::make_shared<Entry>(Entry{notice, Weak<Object>(owner), owner, name, std::move(handler), object}));
}

void Notices::forget(Object* owner, const QString& notice) {
  std::erase_if(entries_, [&](auto& entry) {
    bool match = entry->owner == owner && (notice.isEmpty() || entry->notice == notice);
    entry->forgotten |= match;
    return match || !entry->alive;
  });
}
