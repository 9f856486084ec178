#pragma once
#include <QString>
#include <memory>

#include "services/base.h"

class DirectoryWatcher;
struct DirectoryWatcherDelegate {
  virtual ~DirectoryWatcherDelegate() = default;
  virtual void directoryDidChange(DirectoryWatcher* watcher) {}
};

// Tells when entries were added to a directory, removed from it or moved within: once for a burst of changes.
class DirectoryWatcher : public Object {
 public:
  // None when there is nothing to watch.
  static Ref<DirectoryWatcher> watchFolderWithPath(const QString& path, Delegate<DirectoryWatcherDelegate> delegate);
  ~DirectoryWatcher() override;
  Delegate<DirectoryWatcherDelegate> delegate;
  void invalidate();
  bool isWatching() const;  // no longer when the directory has gone, though another may have its name by now

 private:
  class Shared;
  void changed();
  std::shared_ptr<Shared> shared_;
  QString path_;
};
