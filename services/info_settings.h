#pragma once
// Preferences: the switches of the preferences' pages, which the canvas and every button read in each event. A mirror
// of the user defaults. (Addresses of outside services are Settings, the brushes' own values QuilloraSettings.)

#include <QString>

#include "services/base.h"

class App;

struct QuilloraInfoSettings {
  bool playAudio = true, buttonBackground = true, undoRedoButtons = true, undoTap = true;
  bool enableSwipeToUndo = true, lineTrigger = true, ruler45 = false, touch3D = false;
  bool smartBorders = true, enableColoringBooks = false, backupToPhotos = false;
  bool enableColorEyedropper = true, autoSave = true, displayColorMix = false, canvasHelp = true;
  bool enableAutoHide = false, enableColorByTool = false, stylusButtonHidden = true;
  bool swipeToDisplayLayers = false, alwaysDisplayColorsTool = false, enable3DTools = false;
  int legacyShare = 0, connectedStylus = 0;
  int fingerAction = 0, eraserAction = 2, button1Action = 0, button2Action = 1;
  float minimumPressure = 15, maximumPressure = 50, pressureGamma = 1;
  float toolSoundVolume = 0.5f;

  void read(App& app);  // all of them; a missing one is stored
  static bool isRead(const QString& key);
  bool operator==(const QuilloraInfoSettings&) const = default;

  static QuilloraInfoSettings& shared();  // the current app's
  // The shared ones have changed: says what they were before.
  static Signal<const QuilloraInfoSettings&>& changed();
};

// A key that is missing takes its value from the bundle's defaults list and is stored.
bool getBoolPreferenceForKey(App& app, const QString& key);
float getFloatPreferenceForKey(App& app, const QString& key);
