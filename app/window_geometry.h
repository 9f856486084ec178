#pragma once
// The window opens as it was left, and always fits on a screen.

#include <QScreen>
#include <QWindow>
#include <optional>

QSize firstWindowSize(QSize shape, QSize screen);

// Where a window of the wanted place and size can lie. It keeps its proportions when it has to shrink.
QRect fittedIntoScreen(QRect wanted, QRect available);
QRect roomOn(const QScreen& screen);

// The points that the phone's form has when it fills a small upright screen. None: the screen is another kind. A
// desktop that doesn't scale tells more points than a tablet has; then the millimetres count.
std::optional<QSizeF> phoneScreenFor(QSizeF available, QSizeF millimetres = {});
std::optional<QSizeF> phoneScreenFor(const QScreen& screen);

void restoreGeometry(QWindow& window);                       // before it is shown
void rememberGeometry(const QWindow& window, QSize fitted);  // but for that size, which nobody has wanted
