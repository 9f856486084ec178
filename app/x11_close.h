#pragma once
// While a file dialog is open, the toolkit on X11 keeps to itself that its window shall be closed, and the window's
// button would seem broken. On Wayland it tells.

#include <QByteArray>

// Of what QWindow::nativeEvent() hears.
bool asksToClose(const QByteArray& eventType, const void* message);
