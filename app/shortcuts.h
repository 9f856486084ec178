#pragma once
// The actions of the desktop's menu entry. Each is a start of the program with --shortcut NAME.

#include <QStringList>
#include <optional>

class DrawingPimmViewController;

enum class Shortcut { Last, New, Import };  // the drawing of the last time; a new one; a new one with a photo

QStringList shortcutNames();
std::optional<Shortcut> shortcutNamed(const QString& name);

void performShortcut(Shortcut shortcut, DrawingPimmViewController& screen);  // as soon as the screen is free
