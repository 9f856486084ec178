#pragma once
// What drawings ask of the libraries that show them. The canvas, its engine bridge, the drawing screen and the daily
// activities implement these; without them the default bodies answer, so a drawing can be read and listed anywhere.

#include <QColor>
#include <QImage>
#include <QSizeF>
#include <QString>
#include <functional>
#include <optional>

#include "document/orientation.h"
#include "document/picture_bounds.h"
#include "services/base.h"

// The engine bridge. The layers themselves lie in the drawing's state.
struct DrawingLayers {
  virtual ~DrawingLayers() = default;
  virtual void configureNumberOfLayers(int count) {}  // new ones, in the drawing's state alone
  virtual void setCurrentLayerIndex(int index) {}
  virtual void dryIfNeeded() {}
  virtual void setMaskFileName(const QString& name) {}  // empty: no mask
};

// The canvas. Sizes in pixels.
struct DrawingCanvas {
  virtual ~DrawingCanvas() = default;

  virtual QSizeF drawableSize() const { return {}; }
  virtual QSizeF documentSize() const { return {}; }
  virtual Orientation orientation() const { return Orientation::Upright; }
  virtual int longestSide() const { return kLongestPictureSide; }  // a longer drawing could neither be shown nor saved

  virtual void resetWithDocumentSize(QSizeF size) {}   // a fresh engine for a drawing of this size
  virtual void updateWithDocumentSize(QSizeF size) {}  // fits the frame only

  // One engine frame now, in which every queued request runs and answers. It works in the background and
  // without a window too: a save made when the application is left needs it.
  virtual void display() {}
  virtual void setNeedsDisplay() {}
};

// Something the user must read. Texts are keys of the localised table.
struct Message {
  QString title, text;
  QString button = "OK";
  std::function<void()> then = {};  // when the button was pressed
};

// The drawing screen, with the colour bar and the mixing panel that it holds.
struct DrawingPresenter {
  virtual ~DrawingPresenter() = default;

  virtual void tell(const Message& message) {}  // an alert; kept while nobody is there to read it

  // A drawing is on its way to the canvas: what it looks like, and how much of it is there, 0 to 1. Until it has come,
  // or can't come, the canvas takes no stroke.
  virtual void drawingIsComing(const QImage& preview, double part) {}
  virtual void drawingHasCome() {}

  virtual void viewDidChangeIndex(int layer) {}  // the current layer after loading
  virtual void originalDidChange() {}            // the community's picture that the drawing was started from
  virtual int currentColorIndex() const { return -1; }
  virtual std::optional<QColor> pickedColor() const { return {}; }           // in use, though the colour bar lacks it
  virtual std::optional<QColor> mixingColor(int which) const { return {}; }  // 0 or 1; none without a mixing panel
};

// The daily activities decide which drawings of their folder are shown.
struct DailyActivities {
  virtual ~DailyActivities() = default;
  virtual void prepare() {}
  virtual bool isRecordAvailable(const QString& name) const { return false; }
};

// Who implements them now. The libraries set themselves here when they are built.
struct DrawingHost {
  Delegate<DrawingLayers> layers;
  Delegate<DrawingCanvas> canvas;
  Delegate<DrawingPresenter> screen;
  Delegate<DailyActivities> activities;
  bool drawingOpened = false;  // a drawing was opened or made in this run; before that the canvas draws nothing
};
DrawingHost& drawingHost();  // of the current app

void tell(const Message& message);
