#include "kit/controller.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/localize.h"
#include "kit/overlay.h"
#include "kit/window/window.h"
#include "services/app.h"

namespace {
constexpr double kSlideSeconds = 0.5;

QHash<QString, InterfaceBuilder>& interfaces() {
  static QHash<QString, InterfaceBuilder> builders;
  return builders;
}
}  // namespace

void addInterface(const QString& name, InterfaceBuilder build) { interfaces()[name] = std::move(build); }

QList<Ref<View>> loadInterface(const QString& name, Object* owner) {
  const InterfaceBuilder build = interfaces().value(name);
  return build ? build(owner) : QList<Ref<View>>();
}

Controller::Controller(QString interfaceName) : interfaceName_(std::move(interfaceName)) {}

Controller::~Controller() {
  if (view_) view_->controller_ = nullptr;
  for (auto& child : children_) child->parent_ = nullptr;
  if (presented_) presented_->presenting_ = nullptr;
}

// The view

View& Controller::view() {
  if (!view_) {
    loadView();
    if (!view_) setView(make<View>(QRectF(QPointF(), app().device.screen)));
    fitTexts(*view_);
    viewDidLoad();
  }
  return *view_;
}

void Controller::loadView() {
  const auto views = loadInterface(interfaceName_, this);
  if (!view_ && !views.isEmpty()) setView(views.first());  // the builder may have set it
}

void Controller::setView(Ref<View> view) {
  if (view_ == view) return;
  if (view_) {
    if (!view) view_->removeFromSuperview();
    view_->controller_ = nullptr;
  }
  view_ = std::move(view);
  if (view_) view_->controller_ = this;
}

// Appearing

void Controller::tell(View& tree, void (Controller::*step)(bool)) {
  const Ref<View> self = tree.self();
  if (Controller* controller = tree.controller_) (controller->*step)(false);
  for (auto& view : QList(tree.subviews_)) tell(*view, step);
}

void Controller::viewWillAppear(bool) {
  if (appearance_ == Appearance::Appearing || appearance_ == Appearance::Shown) return;
  appearance_ = Appearance::Appearing;
  onViewWillAppear();
}

void Controller::viewDidAppear(bool) {
  if (appearance_ != Appearance::Appearing) return;
  appearance_ = Appearance::Shown;
  onViewDidAppear();
}

void Controller::viewWillDisappear(bool) {
  if (appearance_ == Appearance::Disappearing || appearance_ == Appearance::Gone) return;
  appearance_ = Appearance::Disappearing;
  onViewWillDisappear();
}

void Controller::viewDidDisappear(bool) {
  if (appearance_ != Appearance::Disappearing) return;
  appearance_ = Appearance::Gone;
  onViewDidDisappear();
}

// The family

void Controller::addChild(Ref<Controller> controller) {
  if (!controller || controller->parent_ == this) return;
  controller->removeFromParent();
  controller->parent_ = this;
  children_.append(std::move(controller));
}

void Controller::removeFromParent() {
  if (!parent_) return;
  Controller* parent = std::exchange(parent_, nullptr);
  parent->children_.removeIf([this](auto& child) { return child.get() == this; });
}

void Controller::present(Ref<Controller> controller, Presentation style, bool animated, std::function<void()> done) {
  Window* window = view().window() ? view().window() : keyWindow();
  if (!controller || !window || presented_ || controller->presenting_) {  // one at a time
    if (done) loop().post(std::move(done));
    return;
  }
  presented_ = controller;
  controller->presenting_ = this;

  const QRectF screen = window->root().bounds();
  View& view = controller->view();
  auto overlay = make<View>(screen);
  overlay->setAutoresizingMask(kFills);
  controller->overlay_ = overlay;
  if (style == Presentation::PageSheet || style == Presentation::FormSheet) {
    const QSizeF size = view.bounds().size().boundedTo(screen.size() - QSizeF(48, 48));
    view.setFrame({screen.center() - QPointF(size.width(), size.height()) / 2, size});
    overlay->setBackgroundColor(QColor(255, 255, 255, 158));  // tracing paper: the picture fades, it never darkens
    view.setCornerRadius(10);
    view.setClipsToBounds(true);
    view.setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
    view.setAutoresizingMask(kStaysCentered);
  } else {
    view.setFrame(screen);
    view.setAutoresizingMask(kFills);
  }
  window->root().addSubview(overlay);
  overlay->addSubview(controller->viewRef());
  const Weak<Controller> shown(controller);
  presentOverlay(*overlay, {.cancel =
                                [shown] {
                                  if (shown) shown->escapePressed();
                                },
                            .confirm =
                                [shown] {
                                  if (shown) shown->returnPressed();
                                }});
  if (!animated) {
    if (done) loop().post(std::move(done));
    return;
  }
  const QPointF place = view.center();
  const QColor paper = overlay->backgroundColor();
  {
    NoAnimation atOnce;
    view.setCenter(place + QPointF(0, screen.bottom() - view.frame().top()));
    overlay->setBackgroundColor({});
  }
  animate(
      {.seconds = kSlideSeconds},
      [&] {
        view.setCenter(place);
        overlay->setBackgroundColor(paper);
      },
      std::move(done));
}

void Controller::dismiss(bool animated, std::function<void()> done) {
  if (!presented_) {
    if (presenting_) return presenting_->dismiss(animated, std::move(done));
    if (done) loop().post(std::move(done));
    return;
  }
  const Ref<Controller> leaving = std::exchange(presented_, nullptr);
  leaving->presenting_ = nullptr;
  if (leaving->presented_) leaving->dismiss(animated);  // nobody could reach it afterwards
  withdrawOverlay(*leaving->overlay_);
  auto away = [leaving, done = std::move(done)] {
    if (leaving->overlay_) leaving->overlay_->removeFromSuperview();
    leaving->overlay_.reset();
    leaving->view().removeFromSuperview();
    if (done) done();
  };
  if (!animated) return away();
  View& view = leaving->view();
  const QRectF screen = leaving->overlay_->bounds();
  animate(
      {.seconds = kSlideSeconds},
      [&] {
        view.setCenter(view.center() + QPointF(0, screen.bottom() - view.frame().top()));
        leaving->overlay_->setBackgroundColor({});
      },
      std::move(away));
}

void presentOnTop(Ref<Controller> controller, Presentation style, bool animated, std::function<void()> done) {
  struct Bare {  // presents in a window that has no controller of its own
    Ref<Controller> controller = make<Controller>();
  };
  Controller* top = keyWindow() ? keyWindow()->rootViewController().get() : nullptr;
  if (!top) top = app().shared<Bare>().controller.get();
  while (top->presented()) top = top->presented();
  top->present(std::move(controller), style, animated, std::move(done));
}
