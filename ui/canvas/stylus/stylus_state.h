#pragma once
// Which stylus the application works with. The stylus screens change it, the canvas reads it for every touch.

#include <QString>

#include "services/base.h"

// Stored as these numbers. 2 to 5 were kinds that are no longer offered.
enum class StylusType { Jot = 0, Wacom = 1, Pen = 6, None = 7 };

struct QuilloraStylusState {
  StylusType stylusType = StylusType::None;  // also at every start: without its pen, a finger must be able to draw
  bool pressureEnabled = false;              // the drawing screen switches it on when its view has loaded
  bool palmRejection = true;
  int handPosition = 1;
  Signal<> stylusWasSet;

  static QuilloraStylusState& shared();  // the current app's
  bool isStylusConnected() const { return stylusType != StylusType::None; }
  // Announced on the canvas, and remembered unless it is None.
  void setCurrentStylus(StylusType type);
  void releaseStylus(StylusType type);  // if it is the current one
  static StylusType lastConnectedStylus();
};

// Whether a device of this model can take the platform's pen.
bool passesPencilCheck(const QString& model);
