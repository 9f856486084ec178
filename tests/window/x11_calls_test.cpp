#include "app/x11_calls.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <csignal>

#define Window XWindow  // ours has this name
#include <X11/Xlib.h>
#undef Window

namespace {

// The driver makes its picture as large as it is told, whether there was an answer or not.
TEST(X11Calls, AWindowKeepsItsSizeWhenTheDisplayIsGone) {
  Display* const display = XOpenDisplay(nullptr);
  ASSERT_TRUE(display);
  letX11CallsEnd();
  XSetIOErrorExitHandler(
      display, [](Display*, void*) {}, nullptr);
  std::signal(SIGPIPE, SIG_IGN);
  unsigned width = 0, height = 0;
  for (const bool isThere : {true, false}) {
    if (!isThere) ::shutdown(ConnectionNumber(display), SHUT_RDWR);
    XWindow root = 0;
    int x = 0, y = 0;
    unsigned border = 0, depth = 0;
    width = height = 123456;
    EXPECT_EQ(XGetGeometry(display, DefaultRootWindow(display), &root, &x, &y, &width, &height, &border, &depth) != 0,
              isThere);
    EXPECT_EQ(width, unsigned(DisplayWidth(display, 0)));
    EXPECT_EQ(height, unsigned(DisplayHeight(display, 0)));
  }
  ::alarm(0);  // the process would have to end
}

}  // namespace
