#pragma once
// Which stylus the application works with. The stylus screens change it, the canvas reads it for every touch.

enum class StylusType { Jot = 0, Wacom = 1, Pen = 6, None = 7 };

struct QuilloraStylusState {
  StylusType stylusType = StylusType::None;
  bool pressureEnabled = false;  // the drawing screen switches it on when its view has loaded
  bool palmRejection = true;
  int handPosition = 1;

  static QuilloraStylusState& shared();  // the current app's
  // Remembered for the next start, unless it is None.
  void setCurrentStylus(StylusType type);
};
