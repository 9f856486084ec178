#pragma once
// A sample: one moment of a finger or pen as the canvas uses it. Guides bend samples before the engine sees them.

#include <QPainterPath>
#include <QPolygonF>

#include "kit/input/touch.h"

class QuilloraView;
struct QuilloraTouch;

// A guide that bends strokes. Held without ownership; one that is gone is forgotten.
struct QuilloraTouchModifier {
  virtual ~QuilloraTouchModifier() = default;
  virtual void modifyTouch(QuilloraTouch&) {}                                     // every sample, in place
  virtual bool shouldHandleBrushForTouch(const QuilloraTouch&) { return false; }  // true claims the stroke
  virtual QPolygonF onRenderAtPoint(QPointF point) { return {point}; }            // where to stamp; view points
  virtual bool leadsStroke() const { return false; }                // along a line that must not be made straight
  virtual bool shouldEnableFillModifiers() { return false; }        // stays on during a lasso's reply
  virtual QPointF handledPosition(QPointF point) { return point; }  // view points
  virtual QPainterPath modifyFillPath(const QPainterPath& path) { return path; }
  virtual QList<QPolygonF> modifyFillPathPoints(const QPolygonF& points) { return {points}; }  // closed paths
  virtual void viewFrameDidChangeFrom(QuilloraView&, QRectF /*from*/, QRectF /*to*/) {}
};

struct QuilloraTouch {
  enum State { Began, Moved, Ended };           // a cancelled touch has ended
  enum Source { Finger, PressureFinger, Pen };  // the second is also a kit's stylus that knows no tilt

  State state = Began;
  QPointF point;         // drawable pixels, from the canvas view's top left
  qint64 timestamp = 0;  // milliseconds
  bool pressureEnabled = false;
  float pressure = 0;  // after the pressure curve, 0 to 1
  Source stylus = Finger;
  float altitudeAngle = 0;
  QPointF azimuthVector{1, 0};
  bool eraser = false;  // the other end of the pen
  Ref<Touch> touch;     // none for the strokes of a kit, and for samples that the canvas makes up

  // With a raw pressure, which goes through the curve that the user set.
  static float curvedPressure(double raw);

  // The guides. Kept with the current app.
  static void addModifier(Weak<QuilloraTouchModifier> modifier);
  static void removeModifier(const QuilloraTouchModifier* modifier);  // all its entries
  static void setModifiersEnabled(bool enabled);                      // off also takes the ruler from the engine
  static bool areModifiersEnabled();
  static QuilloraTouchModifier* brushHandler();  // the one that claimed the stroke in progress
  static void modify(QuilloraTouch& sample);     // a began sample chooses the brush handler anew
  static bool isStrokeLed();                     // by any guide, see leadsStroke()
  static void notifyViewFrameDidChangeFrom(QuilloraView& view, QRectF from, QRectF to);
};
