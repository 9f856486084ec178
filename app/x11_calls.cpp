#include "app/x11_calls.h"

#include <dlfcn.h>
#include <unistd.h>

#include <QGuiApplication>
#include <map>
#include <mutex>
#include <tuple>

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

struct Geometry {
  XWindow root = 0;
  int x = 0, y = 0;
  unsigned width = 1, height = 1, border = 0, depth = 0;
};

}  // namespace

// In the place of Xlib's, also for the driver. That asks how large the window is before it draws, doesn't look whether
// there was an answer, and would draw into a picture of any size. So the last answer holds when there is none.
extern "C" [[gnu::visibility("default")]] Status XGetGeometry(Display* display, Drawable drawable, XWindow* root,
                                                              int* x, int* y, unsigned* width, unsigned* height,
                                                              unsigned* border, unsigned* depth) {
  static const auto ask = reinterpret_cast<decltype(&XGetGeometry)>(::dlsym(RTLD_NEXT, "XGetGeometry"));
  static std::mutex mutex;
  static std::map<Drawable, Geometry> known;
  Geometry now;
  const Status answered =
      ask(display, drawable, &now.root, &now.x, &now.y, &now.width, &now.height, &now.border, &now.depth);
  const std::scoped_lock lock(mutex);
  answered ? known[drawable] = now : now = known[drawable];
  std::tie(*root, *x, *y, *width, *height, *border, *depth) =
      std::tie(now.root, now.x, now.y, now.width, now.height, now.border, now.depth);
  return answered;
}

void letX11CallsEnd() {
  const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  if (!x11) return;
  XSetIOErrorHandler(goOn);
  XSetIOErrorExitHandler(
      x11->display(), [](Display*, void*) {}, nullptr);
}
