#pragma once
// The base of every guide. A guide draws itself over the canvas, is moved by the fingers that hit it, bends the strokes
// of those that don't, and as a stencil hands the engine a mask. All its geometry is in points of the canvas view.

#include "kit/paint/path.h"
#include "ui/canvas/guides/ruler_geometry.h"
#include "ui/canvas/input/quillora_touch.h"

// Where paint may go. Along an open line, inside is "under" and outside is "over".
enum class DrawOption { OnLine = 0, Inside = 1, Outside = 2 };

// The hint that a guide shows the first times: a ring at every mark, and the title at the last one.
struct RulerHelp {
  QString key, title;
  QList<QPointF> marks;
};

class QuilloraRuler : public Object, public QuilloraTouchModifier {
 public:
  explicit QuilloraRuler(QuilloraView& canvas);

  Signal<> changed;  // it looks different now
  QRectF bounds() const { return bounds_; }
  void setBounds(QRectF bounds);
  const Path& linePath() const { return linePath_; }

  virtual QList<DrawOption> allowedOptions() const { return {}; }  // in the order in which they are offered
  DrawOption option() const { return option_; }
  void setOption(DrawOption option);
  bool isUpdateAllowed() const { return option_ == DrawOption::OnLine; }  // a stencil lies still
  void generateMaskIfNeeded();
  bool letsPaintTo(QPointF point) const { return isUpdateAllowed() || maskPath().contains(point); }

  virtual bool hitTest(QPointF point) const { return isInBody(point); }
  virtual bool isHandle(QPointF /*point*/) const { return false; }  // of use only to a drag; a tap on the body paints
  virtual bool isActive() const { return false; }                   // a finger holds it
  virtual void touchesBegan(const Touches&) {}
  virtual void touchesMoved(const Touches&) {}
  virtual void touchesEnded(const Touches&) {}  // or were cancelled; they have been told where they are
  // For a mouse or a pen, which have no second finger. False: this kind has handles for that.
  virtual bool scaleAndTurn(double /*scale*/, double /*turn*/) { return false; }

  virtual void drawRect(QPainter& painter) const;    // all but a stencil's marching outline
  virtual QRectF extent() const;                     // of all that drawRect() draws
  void drawLinePathInRect(QPainter& painter) const;  // dashed, when it is a stencil's
  void increaseDashesPhaseInView(View& view);        // one step of the march
  virtual RulerHelp help() const { return {}; }

  void modifyTouch(QuilloraTouch& sample) final;
  void viewFrameDidChangeFrom(QuilloraView&, QRectF from, QRectF to) final;

 protected:
  static constexpr double kGrabRadius = 32, kHandleRadius = 25, kTick = 8, kFadeLength = 100;

  virtual void buildPathsFromRect(QRectF rect) = 0;  // what it has to cross: the overlay, and the sheet beside it
  void rebuild();
  virtual void follow(const QTransform& /*frameChange*/) {}  // the document was zoomed or moved
  virtual QPointF bend(QPointF point, bool /*begins*/) { return point; }
  virtual bool masksOutside() const { return option_ == DrawOption::Outside; }  // paint goes everywhere but the area
  QPainterPath maskPath() const;                                                // where paint may go; on the line: none

  bool isInBody(QPointF point) const { return isUpdateAllowed() && areaPath_.contains(point); }
  QPointF locate(const Ref<Touch>& touch) const;  // kept on the canvas: a mouse can leave the window
  QRectF shownDocument() const;
  void keepInReach(const QList<QPointF>& grips);  // scaling and turning can take a guide from under the fingers

  virtual void drawAreaPathInRect(QPainter& painter) const;
  void drawHalo(QPainter& painter, const QPainterPath& outline) const;  // on the side where no paint goes
  virtual QColor lineStrokeColor() const { return QColor::fromRgbF(0.2f, 0.2f, 0.2f, 0.9f); }
  void drawLine(QPainter& painter, const QPainterPath& path) const;
  static void drawFadingLine(QPainter& painter, const QPainterPath& path, QColor color, QPointF from, QPointF way);
  static QColor regionTint();
  static QRectF grown(QRectF rect, double by) { return rect.adjusted(-by, -by, by, by); }

  QuilloraView& canvas_;
  const double horizontalAngle_;  // the direction that is level for the user: the canvas may be turned
  Path linePath_;
  QPainterPath areaPath_;

 private:
  QPainterPath outside(QRectF within) const;
  void renewMaskAtRest();

  QRectF bounds_, frame_;  // frame_: where the document is shown, in pixels
  int dashesPhase_ = 0;    // points, below 16
  DrawOption option_ = DrawOption::OnLine;
  bool maskIsStale_ = false;
};
