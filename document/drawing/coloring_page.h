#pragma once
// A page of a colouring book. On the canvas its outline lies on a layer above the user's colouring, which is all that
// is saved, and a mask keeps each stroke inside the region where it began.

#include <QImage>
#include <optional>

#include "engine/engine.h"

class Files;

struct ColoringPage {
  static constexpr int colouringLayer = 1, outlineLayer = 2;
  QString outline;               // ships with the application; without its scale and ending
  QString mask;                  // among the engine's assets
  QString colouring, thumbnail;  // the user's files

  // Colours that can't be read: the next save would replace them, and with them what could still be rescued.
  [[nodiscard]] bool setColouringAside(Files& files) const;

  // The rest is for workers.
  QImage picture() const;  // as lists show it: lines and colours on nothing

  struct Layers {
    Bytes outline, colouring;  // none: there is none, or it can't be read
    bool damaged = false;      // the colouring
  };
  Layers read(QSize canvas, double screenScale) const;
  bool write(const Files& files, QSize canvas, const Bytes& pixels) const;  // none: nothing is coloured
};
