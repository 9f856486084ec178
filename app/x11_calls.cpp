#include "app/x11_calls.h"

#include <unistd.h>

#include <QGuiApplication>

#define Window XWindow  // ours has this name
#include <X11/Xlibint.h>
#undef Window

namespace {

constexpr int kRoom = 2048;  // bytes; Xlib's buffer is never smaller

// Nothing is sent any more, and a call that finds no room for its request would crash.
int makeRoom(Display* display) {
  display->bufptr = display->buffer;
  display->bufmax = display->buffer + kRoom;
  return 0;
}

int goOn(Display* display) {
  ::alarm(kSecondsWithoutDisplay);
  XSetAfterFunction(display, makeRoom);
  return makeRoom(display);
}

}  // namespace

void letX11CallsEnd() {
  const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  if (!x11) return;
  XSetIOErrorHandler(goOn);
  XSetIOErrorExitHandler(
      x11->display(), [](Display*, void*) {}, nullptr);
}
