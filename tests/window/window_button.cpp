#include "tests/window/window_button.h"

#include <QGuiApplication>
#include <QProcess>

#define Window XWindow  // ours has this name
#include <X11/Xlib.h>
#undef Window

void clickOnClose(const QString& title) {
  QProcess search;
  search.start("xdotool", {"search", "--onlyvisible", "--name", '^' + title + '$'});
  search.waitForFinished();
  Display* const display = qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->display();
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = search.readAllStandardOutput().trimmed().toULong();
  event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
  event.xclient.format = 32;
  event.xclient.data.l[0] = long(XInternAtom(display, "WM_DELETE_WINDOW", False));
  XSendEvent(display, event.xclient.window, False, NoEventMask, &event);
  XFlush(display);
}
