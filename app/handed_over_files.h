#pragma once
// Files that the desktop hands over: as arguments, dropped on the window, from a second start. They wait until the
// screen can take them. Each is copied first, because it may lie on a slow disk, or be gone a moment later; a
// drawing that a sync program is still fetching is waited for.

#include <QStringList>
#include <functional>

#include "services/base.h"

class QuilloraAlertView;

class HandedOverFiles : public Object {
 public:
  struct Screen {
    std::function<void()> layDown;  // what floats over the drawing, or they would wait for it
    std::function<bool()> isFree;   // it has started, and the user is in the middle of nothing
    std::function<void(const QStringList& paths, std::function<void()> done)> loadImages;
  };
  explicit HandedOverFiles(Screen screen) : screen_(std::move(screen)) {}

  void open(const QStringList& paths);
  bool isBusy() const { return opening_ || !waiting_.isEmpty(); }

 private:
  void openWaiting();
  void copyWhenArrived(const QStringList& paths);
  void endBatch();
  void showAlertForOpening();
  void load(const QStringList& copies, const QString& scratch);

  const Screen screen_;
  QStringList waiting_;
  Ref<QuilloraAlertView> downloading_;
  bool opening_ = false;
  int batch_ = 0;  // counts them
};
