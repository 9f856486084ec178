#include "ui/tools/box_system.h"

#include "kit/animate.h"
#include "services/app.h"

using Box = DrawingPimmBoxSystemViewController;

Delegate<ToolHost>& drawingScreen() {
  struct Place {
    Delegate<ToolHost> screen;
  };
  return app().shared<Place>().screen;
}

namespace {
struct Boxes {
  Ref<Box> current;
  QList<Ref<Box>> fixed;
  std::function<void()> finish;  // what the running slide does at its end
  int slides = 0;

  // A tap during a slide must not be lost: the slide is brought to its end instead.
  void endAnimation() {
    if (auto end = std::exchange(finish, nullptr)) {
      NoAnimation none;
      end();
    }
  }

  void slide(const Ref<Box>& box, QPointF from, QPointF to, double seconds, std::function<void()> then) {
    const QRectF place = box->view().frame();
    const QRectF target = place.translated(to);
    {
      NoAnimation none;
      box->view().setFrame(place.translated(from));
    }
    finish = [box, target, then = std::move(then)] {
      box->view().setFrame(target);
      if (then) then();
    };
    animate(
        {.seconds = seconds, .touches = true}, [&] { box->view().setFrame(target); },
        [slide = ++slides] {
          auto& boxes = app().shared<Boxes>();
          if (boxes.slides == slide) boxes.endAnimation();
        });
  }

  void slideOut(const Ref<Box>& box, bool animated, std::function<void()> then) {
    if (animated && box->view().window())
      slide(box, {}, box->animationData.closingMovement, box->animationData.closingSeconds, std::move(then));
    else
      then();
  }

  void remove(const Ref<Box>& box) {
    box->view().removeFromSuperview();
    box->boxDidDisappear();
  }
};

Boxes& boxes() { return app().shared<Boxes>(); }

void show(const Ref<Box>& box, View& host, int index, Delegate<DrawingPimmSettingsUpdater> updater) {
  Ref<View> view = box->viewRef();
  box->updater = updater;
  box->boxWillAppear();
  host.insertSubviewAtIndex(view, std::min<int>(index, host.subviews().size()));
  box->setFrameSize();
  box->boxDidAppear();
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
  auto& all = boxes();
  all.endAnimation();
  if (box == all.current || isFixedBox(box.get())) return;
  popCurrentBoxAnimated(popAnimated);
  all.endAnimation();
  all.current = box;
  show(box, host, index, updater);
  all.slide(box, box->animationData.openingMovement, {}, box->animationData.openingSeconds, {});
  box->selectAtOpening();
  box->delegate->boxWillPush(*box);
}

void Box::popCurrentBoxAnimated(bool animated) {
  auto& all = boxes();
  all.endAnimation();
  auto box = std::exchange(all.current, nullptr);
  if (!box) return;
  box->delegate->boxWillPop(*box);
  box->boxWillDisappear();
  all.slideOut(box, animated, [box] { boxes().remove(box); });
}

void Box::hideCurrentBoxAnimated(bool animated) {
  auto& all = boxes();
  all.endAnimation();
  if (auto box = all.current) all.slideOut(box, animated, [box] { box->view().setHidden(true); });
}

void Box::showCurrentBoxAnimated(bool animated) {
  auto& all = boxes();
  all.endAnimation();
  auto box = all.current;
  if (!box || !box->view().hidden()) return;
  box->view().setHidden(false);
  box->setFrameSize();
  if (animated) all.slide(box, box->animationData.openingMovement, {}, box->animationData.openingSeconds, {});
}

void Box::removeCurrentBoxFromSuperview() {
  auto& all = boxes();
  all.endAnimation();
  if (auto box = std::exchange(all.current, nullptr)) {
    box->view().setHidden(false);
    all.remove(box);
  }
}

Box* Box::currentBox() { return boxes().current.get(); }
bool Box::isCurrentlyAnimated() { return bool(boxes().finish); }

bool Box::isFixedBox(const Box* box) {
  return std::any_of(boxes().fixed.begin(), boxes().fixed.end(), [&](auto& fixed) { return fixed.get() == box; });
}

void Box::addFixedBoxInArray(Ref<Box> box, View& host, int index, Delegate<DrawingPimmSettingsUpdater> updater) {
  auto& all = boxes();
  if (isFixedBox(box.get())) return;
  all.endAnimation();
  if (all.current == box) all.current = nullptr;
  all.fixed.append(box);
  if (!box->isViewLoaded() || !box->view().superview()) show(box, host, index, updater);
}

void Box::removeFixedBoxOfArray(Box* box, bool callDelegate) {
  auto& all = boxes();
  auto place = std::find_if(all.fixed.begin(), all.fixed.end(), [&](auto& fixed) { return fixed.get() == box; });
  if (place == all.fixed.end()) return;
  auto unpinned = *place;
  all.fixed.erase(place);
  popCurrentBoxAnimated(true);
  all.endAnimation();
  all.current = unpinned;  // so that the next tap elsewhere closes it
  if (callDelegate) unpinned->delegate->boxWillPush(*unpinned);
}
