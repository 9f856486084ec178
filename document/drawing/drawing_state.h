#pragma once
// All that a drawing's package tells besides the pixels, as one value. The canvas and the panels write into it, a save
// stores it, and two of them tell whether there is anything to save.

#include <QVariantMap>
#include <optional>

#include "document/drawing/color_palettes.h"
#include "document/drawing/current_paper.h"
#include "document/orientation.h"
#include "document/package/composite.h"

struct DrawingState {
  // How it looks.
  LayerList layers = LayerList(2);  // a fresh canvas has the paper and one layer
  PaperChoice paper;
  Orientation documentOrientation = Orientation::Upright;
  bool hasPictureOf(const DrawingState& other) const { return layers == other.layers && paper == other.paper; }

  // What the user goes on with.
  int currentLayerIndex = 0;
  std::optional<Colors> colors;                                       // the drawing's own palette
  bool hasOwnColors() const { return colors && !colors->isEmpty(); }  // an imported one may bring an empty list
  std::optional<QColor> color0, color1;
  bool isParentPreviewVisible = false;  // the community picture that it was started from
  void takeToolsOf(const DrawingState& other);

  // How it came about.
  long long strockCount = 0;  // up to the last save
  int stackedEvents = 0;      // undo records since then
  bool isUsingImportedPhoto = false;
  QString communityParentImageID, communityParentUserID;  // the community picture that it was started from

  bool operator==(const DrawingState&) const = default;

  // As "Properties.plist" tells it.
  void read(const QVariantMap& properties);     // colours that it lacks stay
  void writeTo(QVariantMap& properties) const;  // keys that we don't know stay
  QVariantMap tools() const;                    // those properties that tell what the user goes on with
};

// That of the open document; before there is one, of the canvas as it is.
DrawingState& drawingOnCanvas();
