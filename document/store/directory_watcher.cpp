#include "document/store/directory_watcher.h"

#include <QFileSystemWatcher>
#include <vector>

#include "services/app.h"

// The system allows a program only a few watches of its own kind, so all watchers share one.
class DirectoryWatcher::Shared {
 public:
  Shared() {
    QObject::connect(&watcher_, &QFileSystemWatcher::directoryChanged, [this](const QString& path) {
      for (DirectoryWatcher* watcher : std::vector(watchers_))
        if (watcher->path_ == path) watcher->changed();
    });
  }
  bool add(DirectoryWatcher* watcher) {
    if (!watcher_.directories().contains(watcher->path_) && !watcher_.addPath(watcher->path_)) return false;
    watchers_.push_back(watcher);
    return true;
  }
  bool isWatching(const QString& path) const { return watcher_.directories().contains(path); }
  void remove(DirectoryWatcher* watcher) {
    if (!std::erase(watchers_, watcher)) return;
    for (DirectoryWatcher* other : watchers_)
      if (other->path_ == watcher->path_) return;
    watcher_.removePath(watcher->path_);
  }

 private:
  QFileSystemWatcher watcher_;
  std::vector<DirectoryWatcher*> watchers_;
};

Ref<DirectoryWatcher> DirectoryWatcher::watchFolderWithPath(const QString& path,
                                                            Delegate<DirectoryWatcherDelegate> delegate) {
  if (path.isEmpty() || !delegate) return {};
  auto watcher = make<DirectoryWatcher>();
  watcher->path_ = path;
  watcher->delegate = delegate;
  watcher->shared_ = app().shared<std::shared_ptr<Shared>>();
  if (!watcher->shared_) watcher->shared_ = app().shared<std::shared_ptr<Shared>>() = std::make_shared<Shared>();
  return watcher->shared_->add(watcher.get()) ? watcher : nullptr;
}

DirectoryWatcher::~DirectoryWatcher() { invalidate(); }

void DirectoryWatcher::invalidate() {
  if (auto shared = std::exchange(shared_, {})) shared->remove(this);
  delegate = {};
}

bool DirectoryWatcher::isWatching() const { return shared_ && shared_->isWatching(path_); }

void DirectoryWatcher::changed() {
  loop().after(0, this, "changed", [this] { delegate->directoryDidChange(this); });
}
