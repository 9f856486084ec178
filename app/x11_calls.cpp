#include "app/x11_calls.h"

#include <unistd.h>

#include <QGuiApplication>

#define Window XWindow  // ours has this name
#include <X11/Xlibint.h>
#undef Window

namespace {

constexpr unsigned kPatience = 60;  // seconds; a driver without its display may wait for ever

int goOn(Display* display) {
  ::alarm(kPatience);
  display->bufptr = display->buffer;  // nothing is sent any more, and what finds no room would crash
  return 0;
}

}  // namespace

void letX11CallsEnd() {
  const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  if (!x11) return;
  XSetIOErrorHandler(goOn);
  XSetIOErrorExitHandler(
      x11->display(), [](Display*, void*) {}, nullptr);
}
