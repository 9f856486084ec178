#include "app/x11_close.h"

#include <xcb/xcb.h>

#include <QGuiApplication>

#define Window XWindow  // ours has this name
#include <X11/Xlib.h>
#undef Window

bool asksToClose(const QByteArray& eventType, const void* message) {
  constexpr uint8_t kSentByOthers = 0x80;
  const auto& event = *static_cast<const xcb_client_message_event_t*>(message);
  if (eventType != "xcb_generic_event_t" || (event.response_type & ~kSentByOthers) != XCB_CLIENT_MESSAGE) return false;
  Display* const display = qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->display();
  const auto atom = [display](const char* name) { return XInternAtom(display, name, False); };  // it remembers them
  return event.type == atom("WM_PROTOCOLS") && event.data.data32[0] == atom("WM_DELETE_WINDOW");
}
