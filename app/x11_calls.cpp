#include "app/x11_calls.h"

#include <QGuiApplication>

#define Window XWindow  // ours has this name
#include <X11/Xlib.h>
#undef Window

void letX11CallsEnd() {
  if (const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>())
    XSetIOErrorExitHandler(
        x11->display(), [](Display*, void*) {}, nullptr);
}
