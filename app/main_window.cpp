#include "app/main_window.h"

#include <QIcon>
#include <QKeyEvent>

#include "app/delegate.h"
#include "kit/overlay.h"
#include "services/app.h"

namespace {

bool runShortcut(const QKeyEvent& key) {
  // A key that is held must not answer one question after the other.
  if (key.key() == Qt::Key_Escape) return key.isAutoRepeat() || cancelTopOverlay();
  if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) return key.isAutoRepeat() || confirmTopOverlay();
  const auto delegate = DrawingPimmAppDelegate::sharedDelegate();
  if (delegate && key.matches(QKeySequence::Undo))
    delegate->viewController().undo();
  else if (delegate && key.matches(QKeySequence::Redo))
    delegate->viewController().redo();
  else
    return false;
  return true;
}

// The watercolour brush as it looks while it is in use.
QIcon applicationIcon() {
  const QRectF whole(0, 0, 64, 64), glyph = whole.adjusted(10, 10, -10, -10);
  const Image icon = drawImage(whole.size(), 2, [&](QPainter& painter) {
    painter.setPen(Qt::NoPen);
    painter.setBrush(app().bundle.color("accent"));
    painter.drawRoundedRect(whole, 14, 14);
    imageNamedNoCache("bt.tool.watercolor", glyph.size()).tinted(Qt::white).draw(painter, glyph);
  });
  return QPixmap::fromImage(icon.pixels);
}

}  // namespace

MainWindow::MainWindow(::Window& window) : DesktopWindow(window) {
  setIcon(applicationIcon());
  setMinimumSize(size() / 2);  // smaller controls can't be hit
  onKey = runShortcut;
  onFilesDropped = [](const QStringList& paths) {
    if (const auto delegate = DrawingPimmAppDelegate::sharedDelegate()) delegate->applicationOpenFiles(paths);
  };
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
