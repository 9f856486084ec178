#include "ui/tools/box_system.h"

#include "kit/animate.h"
#include "kit/overlay.h"
#include "services/app.h"

using Box = DrawingPimmBoxSystemViewController;

Delegate<ToolHost>& toolHost() {
  struct Place {
    Delegate<ToolHost> screen;
  };
  return app().shared<Place>().screen;
}

namespace {
// The boxes that are on their way. One may leave while the next comes in.
class Slides {
 public:
  bool any() const { return !ends_.empty(); }

  // `from` and `to` are measured from the box's place.
  void start(const Ref<Box>& box, QPointF from, QPointF to, double seconds, std::function<void()> then = {}) {
    const QRectF place = box->view().frame();
    const QRectF target = place.translated(to);
    {
      NoAnimation none;
      box->view().setFrame(place.translated(from));
    }
    ends_[++count_] = [box, target, then = std::move(then)] {
      box->view().setFrame(target);
      if (then) then();
    };
    animate(
        {.seconds = seconds, .touches = true}, [&] { box->view().setFrame(target); },
        [slide = count_] { app().shared<Slides>().end(slide); });
  }

  // A tap during a slide must not be lost: the slide is brought to its end instead.
  void endAll() {
    while (any()) end(ends_.begin()->first);
  }

 private:
  void end(int slide) {
    NoAnimation none;
    if (auto running = ends_.extract(slide)) running.mapped()();
  }

  std::map<int, std::function<void()>> ends_;
  int count_ = 0;
};

struct Boxes {
  Ref<Box> current;
  QList<Ref<Box>> fixed;
};

Slides& slides() { return app().shared<Slides>(); }
Boxes& boxes() { return app().shared<Boxes>(); }

void fade(Box& box, double to, double seconds) {
  if (!box.animationData.fades) return;
  if (to > 0) {  // one that leaves goes on from what is seen
    NoAnimation none;
    box.view().setAlpha(0);
  }
  animate({.seconds = seconds, .touches = true}, [&] { box.view().setAlpha(to); });
}

void slideIn(const Ref<Box>& box) {
  slides().start(box, box->animationData.openingMovement, {}, box->animationData.openingSeconds);
  fade(*box, 1, box->animationData.openingSeconds);
}

void slideOut(const Ref<Box>& box, bool animated, std::function<void()> then) {
  if (!animated || !box->view().window()) return then();
  slides().start(box, {}, box->animationData.closingMovement, box->animationData.closingSeconds, std::move(then));
  fade(*box, 0, box->animationData.closingSeconds);
}

// Escape closes the current box, and the card that it may have brought out. Answers the box that was current before.
Ref<Box> exchangeCurrent(Ref<Box> box) {
  if (boxes().current) withdrawOverlay(boxes().current->view());
  if (box) presentOverlay(box->view(), {.cancel = [] { toolHost()->popAllBoxAndMenu(true); }, .modal = false});
  return std::exchange(boxes().current, std::move(box));
}

void insert(Box& box, View& host, int index, Delegate<DrawingPimmSettingsUpdater> updater) {
  const Ref<View> view = box.viewRef();
  box.updater = updater;  // the hooks talk to it
  box.boxWillAppear();
  host.insertSubviewAtIndex(view, std::min<int>(index, host.subviews().size()));
  box.setFrameSize();
  box.boxDidAppear();
}

void remove(Box& box) {
  box.view().removeFromSuperview();
  box.view().setHidden(false);
  box.boxDidDisappear();
}
}  // namespace

void Box::setFrameSize() { view().setFrame(app().device.isPhone() ? iPhone_frame : iPad_frame); }

bool Box::setDefault() {
  unselect();
  return false;
}

void Box::needsViewUnload() {
  mainScrollView = nullptr;
  Controller::needsViewUnload();
}

void Box::pushBox(Ref<Box> box, View& host, int index, Delegate<DrawingPimmSettingsUpdater> updater, bool popAnimated) {
  slides().endAll();
  if (box == boxes().current || isFixedBox(box.get())) return;
  popCurrentBoxAnimated(popAnimated);
  box->view();  // first: what a view does while it is built may close the current box
  exchangeCurrent(box);
  insert(*box, host, index, updater);
  slideIn(box);
  box->selectAtOpening();
  box->delegate->boxWillPush(*box);
}

void Box::popCurrentBoxAnimated(bool animated) {
  if (!boxes().current && animated) return;  // one that is leaving may go on
  slides().endAll();
  const Ref<Box> box = exchangeCurrent(nullptr);
  if (!box) return;
  box->delegate->boxWillPop(*box);
  box->boxWillDisappear();
  slideOut(box, animated, [box] { remove(*box); });
}

void Box::hideCurrentBoxAnimated(bool animated) {
  slides().endAll();
  if (const Ref<Box> box = boxes().current) slideOut(box, animated, [box] { box->view().setHidden(true); });
}

void Box::showCurrentBoxAnimated(bool animated) {
  slides().endAll();
  const Ref<Box> box = boxes().current;
  if (!box || !box->view().hidden()) return;
  box->view().setHidden(false);
  box->setFrameSize();
  if (animated) slideIn(box);
}

void Box::removeCurrentBoxFromSuperview() {
  slides().endAll();
  if (const Ref<Box> box = exchangeCurrent(nullptr)) remove(*box);
}

Box* Box::currentBox() { return boxes().current.get(); }
bool Box::isCurrentlyAnimated() { return slides().any(); }

bool Box::isFixedBox(const Box* box) {
  return std::ranges::any_of(boxes().fixed, [&](const Ref<Box>& fixed) { return fixed.get() == box; });
}

void Box::addFixedBoxInArray(Ref<Box> box, View& host, int index, Delegate<DrawingPimmSettingsUpdater> updater) {
  if (isFixedBox(box.get())) return;
  slides().endAll();
  if (boxes().current == box) exchangeCurrent(nullptr);
  boxes().fixed.append(box);
  if (!box->isViewLoaded() || !box->view().superview()) insert(*box, host, index, updater);
}

void Box::removeFixedBoxOfArray(Box* box, bool callDelegate) {
  auto& fixed = boxes().fixed;
  const auto place = std::ranges::find(fixed, box, [](const Ref<Box>& pinned) { return pinned.get(); });
  if (place == fixed.end()) return;
  const Ref<Box> unpinned = fixed.takeAt(place - fixed.begin());
  popCurrentBoxAnimated(true);
  exchangeCurrent(unpinned);  // so that the next tap elsewhere closes it
  if (callDelegate) unpinned->delegate->boxWillPush(*unpinned);
}
