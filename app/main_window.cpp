#include "app/main_window.h"

#include <QKeyEvent>

#include "app/delegate.h"
#include "services/app.h"

namespace {

bool runShortcut(const QKeyEvent& key) {
  const auto delegate = DrawingPimmAppDelegate::sharedDelegate();
  if (delegate && key.matches(QKeySequence::Undo))
    delegate->viewController().undo();
  else if (delegate && key.matches(QKeySequence::Redo))
    delegate->viewController().redo();
  else
    return false;
  return true;
}

}  // namespace

MainWindow::MainWindow(::Window& window) : Host(window) {
  onKey = runShortcut;
  onClose = [this] { return mayClose(); };
  connect(this, &QWindow::windowStateChanged, this, [this] { followState(); });
  connect(this, &QWindow::activeChanged, this, [this] {
    const auto delegate = DrawingPimmAppDelegate::sharedDelegate();
    if (delegate && !isActive()) delegate->applicationDidLoseFocus();
  });
  DrawingPimmAppDelegate::sharedDelegate()->needsTheUser.connect(listener_.get(), "", [this] { comeForward(); });
}

void MainWindow::followState() {
  const auto delegate = DrawingPimmAppDelegate::sharedDelegate();
  if (delegate && !delegate->isQuitting()) app().setInBackground(windowStates() & Qt::WindowMinimized);
}

bool MainWindow::mayClose() {
  const auto delegate = DrawingPimmAppDelegate::sharedDelegate();
  if (saved_ || !delegate) return true;
  delegate->quit([this] {
    saved_ = true;
    close();
  });
  return false;
}

void MainWindow::comeForward() {
  setWindowStates(windowStates() & ~Qt::WindowMinimized);
  requestActivate();
}
