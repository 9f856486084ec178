#include "app/window_geometry.h"

#include <QGuiApplication>

#include "services/app.h"

namespace {

const char* const kGeometryKey = "windowGeometry";  // x, y, width, height while it isn't maximised
const char* const kMaximizedKey = "windowMaximized";
constexpr QMargins kFrame{4, 40, 4, 4};  // what a window manager may add; it tells only when the window is there
constexpr int kBar = 30;                 // of the desktop, which doesn't tell of it on Wayland
constexpr double kNarrowestTablet = 600;
constexpr double kNarrowestPhone = 40, kWidestPhone = 85;  // millimetres; some screens tell a nonsense
constexpr double kPointsAMillimetre = 6.4;
constexpr QSizeF kSmallestPhone(320, 568);  // what the phone's screens are laid out for

}  // namespace

QSize firstWindowSize(QSize shape, QSize screen) {
  constexpr double kPart = 0.85;  // of the screen's height
  return shape * (kPart * screen.height() / shape.height());
}

QRect fittedIntoScreen(QRect wanted, QRect available) {
  const QRect room = available.marginsRemoved(kFrame);
  QSize size = wanted.size();
  if (size.width() > room.width() || size.height() > room.height()) size.scale(room.size(), Qt::KeepAspectRatio);
  const QSize slack = room.size() - size;
  return {QPoint(std::clamp(wanted.x(), room.x(), room.x() + slack.width()),
                 std::clamp(wanted.y(), room.y(), room.y() + slack.height())),
          size};
}

QRect roomOn(const QScreen& screen) {
  const bool isWayland = QGuiApplication::platformName().startsWith("wayland");
  return screen.availableGeometry().adjusted(0, isWayland ? kBar : 0, 0, 0);
}

std::optional<QSizeF> phoneScreenFor(QSizeF available, QSizeF millimetres) {
  if (available.isEmpty() || available.width() >= available.height()) return {};
  if (available.width() >= kNarrowestTablet) {
    const double width = std::min(millimetres.width(), millimetres.height());  // told of the screen as it was built
    if (width < kNarrowestPhone || width > kWidestPhone) return {};
    available *= width * kPointsAMillimetre / available.width();
  }
  const double shrunk =
      std::max({1., kSmallestPhone.width() / available.width(), kSmallestPhone.height() / available.height()});
  return QSizeF((available * shrunk).toSize());
}

std::optional<QSizeF> phoneScreenFor(const QScreen& screen) {
  return phoneScreenFor(screen.availableSize(), screen.physicalSize());
}

void restoreGeometry(QWindow& window) {
  if (app().device.isPhone() && phoneScreenFor(*window.screen())) {
    window.setGeometry(window.screen()->availableGeometry());
    return window.setWindowStates(Qt::WindowMaximized);
  }
  const QVariantList kept = app().defaults.value(kGeometryKey).toList();
  QRect wanted(kept.value(0).toInt(), kept.value(1).toInt(), kept.value(2).toInt(), kept.value(3).toInt());
  const QScreen* screen = wanted.isEmpty() ? nullptr : QGuiApplication::screenAt(wanted.center());
  const QRect available = roomOn(screen ? *screen : *window.screen());
  if (wanted.isEmpty())
    wanted.setSize(app().device.isPhone() ? window.size() : firstWindowSize(window.size(), window.screen()->size()));
  if (!screen) wanted.moveCenter(available.center());
  window.setGeometry(fittedIntoScreen(wanted, available));
  if (app().defaults.boolForKey(kMaximizedKey)) window.setWindowStates(Qt::WindowMaximized);
}

void rememberGeometry(const QWindow& window, QSize fitted) {
  if (window.windowStates() & (Qt::WindowMinimized | Qt::WindowFullScreen)) return;
  const bool maximized = window.windowStates() & Qt::WindowMaximized;
  app().defaults.set(kMaximizedKey, maximized);
  const QRect place = window.geometry();
  if (!maximized && place.size() != fitted)
    app().defaults.set(kGeometryKey, QVariantList{place.x(), place.y(), place.width(), place.height()});
}
