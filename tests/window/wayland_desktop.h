#pragma once
// A Wayland desktop without decorations that fills a window in the corner of the X display: xdotool's mouse reaches its
// programs, and a picture of the display shows them, at the places that they have there without it.
// F1 and F2 lead to its workspaces, F3 takes the keyboard from its window, and F4 gives it back.

#include <QProcess>
#include <QTemporaryDir>

class WaylandDesktop {
 public:
  WaylandDesktop();
  ~WaylandDesktop();
  void addTo(QProcessEnvironment& environment) const;  // of a program that is to start on it
  void standStill(int milliseconds);                   // as when the machine has something else to do
  void crash();
  void end();

 private:
  QString socket() const;

  QTemporaryDir folder_;
  QProcess compositor_;
};
