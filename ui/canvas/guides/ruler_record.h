#pragma once
// Where the user left a kind of guide, for as long as the application runs. A `Layout` has an `origin`, says by which
// points it can be grabbed (`grips()`), and can be `mapped()` by a transform.

#include <algorithm>
#include <optional>

#include "services/app.h"
#include "ui/canvas/canvas_frame.h"
#include "ui/canvas/guides/ruler_geometry.h"
#include "ui/canvas/quillora_view.h"

template <class Layout>
class RulerRecord {
 public:
  static void saveValues(const Layout& layout, const QuilloraView& canvas) {
    of(canvas) = Saved{layout, canvas.quilloraFrame(), turnOf(canvas.transform())};
  }
  // Also for a canvas that is turned by a quarter: for a guide that fits it either way.
  static void saveForEveryTurn(const Layout& layout, const QuilloraView& canvas) {
    saveValues(layout, canvas);
    auto& record = app().shared<RulerRecord>();
    record.normal_ = record.rotated_ = of(canvas);
  }

  // The same place on the document and the same turn on the screen. A guide that was never used, or that would come
  // back out of reach, gets `standard`: a layout about (0, 0), which goes to the middle of the canvas.
  static Layout restoreValues(const QuilloraView& canvas, const Layout& standard) {
    const double turn = turnOf(canvas.transform());
    if (const auto& saved = of(canvas)) {
      const QTransform zoom = frameChange(saved->frame, canvas.quilloraFrame(), canvas.contentScaleFactor());
      const QPointF origin = saved->layout.origin;
      const Layout layout = saved->layout.mapped(similarity(origin, zoom.map(origin), zoom.m11(), saved->turn - turn));
      if (std::ranges::any_of(layout.grips(), [&](QPointF grip) { return canvas.bounds().contains(grip); }))
        return layout;
    }
    return standard.mapped(similarity({}, canvas.bounds().center(), 1, -turn));
  }

 private:
  struct Saved {
    Layout layout;
    QRectF frame;
    double turn;
  };
  static std::optional<Saved>& of(const QuilloraView& canvas) {
    auto& record = app().shared<RulerRecord>();
    return std::abs(canvas.transform().m12()) < kNoLength ? record.normal_ : record.rotated_;
  }
  std::optional<Saved> normal_, rotated_;
};
