#include "ui/canvas/quillora_view.h"

#include "document/drawing/quillora_document.h"
#include "document/engine_images.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "ui/canvas/canvas_frame.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/fill/lasso_reply.h"
#include "ui/canvas/fill/mask_cutter.h"
#include "ui/canvas/input/touch_machine.h"
#include "ui/common/geometry.h"

namespace {

constexpr double kFrameAnimation = 0.25, kFrameTime = 1.0 / 60;  // seconds
constexpr double kAtRest = 0.1;                                  // seconds since the last frame
constexpr double kOutlineStep = 0.25;  // a resting sticker's outline marches four times a second

struct CurrentView {
  Weak<QuilloraView> view;
};

// What the engine asks when a lasso was closed.
class FillingHandler : public HostReceiver {
 public:
  explicit FillingHandler(QuilloraView& view) : view_(&view) {}

 private:
  static QPolygonF polygon(const std::vector<float>& numbers) {
    QPolygonF outline;
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) outline << QPointF(numbers[i], numbers[i + 1]);
    return outline;
  }
  void onTesselationNeeded(std::vector<float> numbers) {
    if (view_) answerLasso(*view_, polygon(numbers));
  }
  void onFillingNeeded(std::vector<float> numbers) {
    if (view_) answerFilling(*view_, polygon(numbers));
  }
  HostMethods hostMethods() override {
    return {{"onTesselationNeeded", this, &FillingHandler::onTesselationNeeded},
            {"onFillingNeeded", this, &FillingHandler::onFillingNeeded}};
  }
  Weak<QuilloraView> view_;
};

void joinLayers(QuilloraView& canvas, double delay) {
  loop().after(delay, &canvas, "joinLayers", [&canvas] {
    if (!app().inBackground() && Engine_JoinNextLayers()) joinLayers(canvas, kFrameTime);
  });
}

}  // namespace

QuilloraView::QuilloraView(QRectF frame) : Surface(frame), touches_(std::make_unique<TouchMachine>(*this)) {
  auto& current = app().shared<CurrentView>().view;
  if (!current) {
    current = this;
    drawingHost().canvas = this;
  }
  app().memoryLow.connect(this, "joinedLayers", [] { Engine_AllowJoinedLayers(0); });
  app().didBecomeActive.connect(this, "redraw", [this] {
    Engine_AllowJoinedLayers(1);
    if (std::exchange(displayPending_, false)) setNeedsDisplay();
  });
  Engine_SetHost({.assets = app().bundle.root().toStdString(),
                  .documents = app().files.documents.toStdString(),
                  .temporary = app().files.temporary.toStdString(),
                  .makeCurrent = [view = Weak<QuilloraView>(this)] {
                    if (view) view->makeCurrent();
                  }});
  paperShadow_->setUserInteractionEnabled(false);
  addSubview(paperShadow_);
  forgetDrawing();
}

QuilloraView::~QuilloraView() {
  forgetDrawing();
  Engine_SetUndoListener({});
  Engine_SetTesselationListener({});
}

QuilloraView* QuilloraView::currentView() { return app().shared<CurrentView>().view.get(); }

int QuilloraView::state() const { return touches_->state(); }

Orientation QuilloraView::orientation() const {
  const int quarters = int(std::lround(transformRotationAngle(transform()) / (M_PI / 2)));
  return orientationAfterQuarterTurns(quarters);
}

// --- The document's frame -------------------------------------------------------------------------------------------

double QuilloraView::defaultRatio() const { return fittingRatio(viewSize(), documentSize_); }
QSizeF QuilloraView::sceneSize() const {
  const QSizeF scene = sceneOf(app().device) * contentScaleFactor();
  return viewSize().boundedTo(isQuarterTurn(orientation()) ? scene.transposed() : scene);
}
QSizeF QuilloraView::drawableSize() const {
  return isQuarterTurn(orientation()) ? sceneSize().transposed() : sceneSize();
}
QRectF QuilloraView::defaultFrame() const { return fittedFrame(viewSize(), documentSize_); }
bool QuilloraView::isZoomLocked() const {
  return currentFrame_.width() < drawableWidth() && currentFrame_.height() < drawableHeight();
}

void QuilloraView::stopFrameAnimation() {
  if (!std::exchange(frameAnimation_, std::nullopt)) return;
  loop().cancel(this, "updateQuilloraFrameAnimated");
}

void QuilloraView::finishFrameAnimation() {
  if (frameAnimation_) setQuilloraFrame(frameAnimation_->to);
}

void QuilloraView::showFrame(QRectF frame) {
  frame = roundedRect(frame);
  Engine_SetFrame(int(frame.x()), int(frame.y()), int(frame.width()), int(frame.height()));
  const QRectF previous = std::exchange(shownFrame_, frame);
  placePaperShadow();
  QuilloraTouch::notifyViewFrameDidChangeFrom(*this, previous, frame);
  quilloraDelegate->viewQuilloraFrameDidChange(*this, frame);
}

// The smallest screen has no table to speak of.
void QuilloraView::placePaperShadow() {
  const double scale = contentScaleFactor();
  const QTransform upright = transform().inverted();
  paperShadow_->setHidden(app().device.screen == sceneOf(app().device));
  paperShadow_->setFrame({shownFrame_.topLeft() / scale, shownFrame_.size() / scale});
  paperShadow_->setShadow({QColor(0, 0, 0, 26), 6, upright.map(QPointF(0, 3)) - upright.map(QPointF())});
}

void QuilloraView::updateQuilloraFrame(QRectF frame) {
  stopFrameAnimation();
  currentFrame_ = roundedRect(frame);
  showFrame(currentFrame_);
}

void QuilloraView::setQuilloraFrame(QRectF frame, bool animated) {
  if (!animated) {
    updateQuilloraFrame(frame);
    setNeedsDisplay();
    return;
  }
  stopFrameAnimation();
  frameAnimation_ = {loop().now(), shownFrame_, frame};
  updateQuilloraFrameAnimated();
  loop().every(kFrameTime, this, "updateQuilloraFrameAnimated", [this] { updateQuilloraFrameAnimated(); });
}

void QuilloraView::updateQuilloraFrameAnimated() {
  const FrameAnimation animation = *frameAnimation_;
  const double part = (loop().now() - animation.start) / kFrameAnimation;
  if (part >= 1) return setQuilloraFrame(animation.to);
  showFrame(frameBetween(animation.from, animation.to, part));
  setNeedsDisplay();
}

void QuilloraView::updateWithDocumentSize(QSizeF size, bool animated) {
  documentSize_ = size;
  setQuilloraFrame(defaultFrame(), animated);
}

// A sheet that fits, or is on its way there, goes on fitting; of a larger one the middle of the screen stays where it
// is.
void QuilloraView::drawableSizeDidChange(QSize before) {
  const float scale = float(contentScaleFactor());
  Engine_OnSurfaceChanged(drawableWidth(), drawableHeight(), scale, scale);
  const QRectF shown = shownFrame_, settled = frameAnimation_ ? roundedRect(frameAnimation_->to) : currentFrame_;
  const bool fitted = settled == fittedFrame(before, documentSize_);
  const QPoint moved(drawableWidth() / 2 - before.width() / 2, drawableHeight() / 2 - before.height() / 2);
  updateQuilloraFrame(fitted ? defaultFrame() : settled.translated(moved));
  touches_->sheetDidMove(frameChange(shown, currentFrame_));
}

// --- Documents ------------------------------------------------------------------------------------------------------

void QuilloraView::forgetDrawing() {
  auto& bridge = QuilloraEngineWrapper::sharedInstance();
  bridge.setReady(false);
  bridge.setStackedEvents(0);
  bridge.setCurrentLayerIndex(0);
  makeCurrent();
  Engine_Reset();
  initialized_ = false;
}

void QuilloraView::resetWithDocumentSize(QSizeF size) {
  if (initialized_) keepPicture();  // until the new drawing has one
  forgetDrawing();
  updateWithDocumentSize(size);
  setNeedsDisplay();
}

int QuilloraView::longestSide() const { return Engine_GetLongestSide(); }

void QuilloraView::reset() { resetWithDocumentSize(drawableSize()); }

void QuilloraView::newFile() {
  QuilloraEngineWrapper::sharedInstance().dryIfNeededWithCompletion([view = Weak<QuilloraView>(this)] {
    Engine_EraseLayer(0, 0);
    Engine_EraseLayer(1, 0);
    Engine_ResetUndoStack();
    if (auto document = QuilloraDocument::currentDocument()) document->modifiedLayers.clear();
    if (view) view->setNeedsDisplay();
  });
}

void QuilloraView::createEngineSurface() {
  const float scale = float(contentScaleFactor());
  if (documentSize_.isEmpty()) {
    documentSize_ = drawableSize();
    currentFrame_ = defaultFrame();
  }
  Engine_OnSurfaceCreated(int(documentSize_.width()), int(documentSize_.height()), scale, scale);
  Engine_OnSurfaceChanged(drawableWidth(), drawableHeight(), scale, scale);
  updateQuilloraFrame(currentFrame_);
  Engine_SetTesselationListener(std::make_shared<FillingHandler>(*this));
  if (const QImage checker = imageNamed("transparent.paper.flat.png").pixels; !checker.isNull())
    Engine_SetCheckerTexture(bytesOf(checker), checker.width(), checker.height());
  if (const QColor around = app().bundle.color("r_background"); around.isValid())
    Engine_SetClearColor(around.redF(), around.greenF(), around.blueF());
  Engine_SetColorBlending(1);
  touches_->viewIsReady();
  initialized_ = true;
  QuilloraEngineWrapper::sharedInstance().setReady(true);
}

// --- Drawing pass ---------------------------------------------------------------------------------------------------

void QuilloraView::setNeedsDisplay() {
  if (app().inBackground())
    displayPending_ = true;
  else
    Surface::setNeedsDisplay();
}

void QuilloraView::render() {
  if (!drawingHost().drawingOpened) return;
  if (!initialized_) createEngineSurface();
  Engine_SetViewRotation(float(transformRotationAngle(transform())));
  touches_->viewWillRender();
  drawFrame();
  const ViewPart changed = Engine_TakeChangedPart();
  showOnly({changed.x, changed.y, changed.width, changed.height});
  quilloraDelegate->viewDidRender(*this);
  if (Engine_IsFillAnimationRunning() || Engine_IsStrokeSoakingIn()) {
    loop().after(kFrameTime, this, "display", [this] { setNeedsDisplay(); });
  } else if (stickerExists_ && !touches_->isTouched()) {
    Engine_SetStickerOutlineSpeed(float(kOutlineStep));
    loop().after(kOutlineStep, this, "display", [this] { setNeedsDisplay(); });
  }
  joinLayers(*this, kAtRest);
}

void QuilloraView::drawFrame() {
  if (!initialized_) return;
  makeCurrent();
  Engine_SetTime(qint64(loop().now() * 1000));
  Engine_OnDrawFrame();
  if (Engine_TakeKeptOutByLock()) QuilloraEngineWrapper::sharedInstance().explainLockedPaint();
  if (const bool exists = Engine_HasSticker(); exists != stickerExists_) stickerExistsChanged(stickerExists_ = exists);
}

bool QuilloraView::draw(const Target& target) {
  const QTransform& place = target.place;
  return Engine_DrawView({.width = target.size.width(),
                          .height = target.size.height(),
                          .place = {float(place.m11()), float(place.m12()), float(place.m21()), float(place.m22()),
                                    float(place.dx()), float(place.dy())},
                          .part = {target.part.x(), target.part.y(), target.part.width(), target.part.height()}});
}

void QuilloraView::willBeShownAt(double scale) { Engine_SetShownScale(float(scale)); }

// --- Tools ----------------------------------------------------------------------------------------------------------

void QuilloraView::setCutting(bool on) {
  cutting_ = on;
  Engine_SetCutting(!on);  // there it means: the lasso fills
}

void QuilloraView::onRender(int /*texture*/, int framebuffer, int layerTexture) {
  touches_->gradient().renderLayer(unsigned(framebuffer), unsigned(layerTexture));
}

void QuilloraView::setDirectionLocked(bool locked) {
  directionLocked_ = locked;
  Engine_SetFilteringEnabled(!locked);
}

const DirectionLock& QuilloraView::directionLock() const { return touches_->directionLock(); }

// --- Sound ----------------------------------------------------------------------------------------------------------

void QuilloraView::setSoundFiles(const QStringList& names) { touches_->sound().setSoundFiles(names); }
void QuilloraView::setSoundVolume(double volume) { touches_->sound().setSoundVolume(volume); }
void QuilloraView::setSoundBackward() { touches_->sound().setSoundBackward(); }

// --- Touches --------------------------------------------------------------------------------------------------------

void QuilloraView::startColorPicker() { touches_->startColorPicker(); }
void QuilloraView::registerWithStylusKits() { touches_->registerWithStylusKits(); }
void QuilloraView::undo() { touches_->pinching().undo(); }
void QuilloraView::redo() { touches_->pinching().redo(); }
void QuilloraView::setupPinchingTypeContinuousUndo() { touches_->pinching().setupPinchingTypeContinuousUndo(); }
bool QuilloraView::isPinching() const { return touches_->pinching().isSwiping(); }
bool QuilloraView::areUndoRedoGesturesEnabled() const { return touches_->pinching().undoRedoGesturesEnabled(); }

// What lies on the paper can't be grasped while it glides to its place. A line begins there at once.
View* QuilloraView::hitTest(QPointF point) {
  View* const hit = Surface::hitTest(point);
  return frameAnimation_ && hit != this ? nullptr : hit;
}

void QuilloraView::touchesBegan(const Touches& touches, const TouchEvent& event) {
  finishFrameAnimation();
  touches_->began(touches, event);
}
void QuilloraView::touchesMoved(const Touches& touches, const TouchEvent& event) { touches_->moved(touches, event); }
void QuilloraView::touchesEnded(const Touches& touches, const TouchEvent& event) { touches_->ended(touches, event); }
void QuilloraView::touchesCancelled(const Touches& touches, const TouchEvent& event) {
  touches_->ended(touches, event);
}

void QuilloraView::takeTap(const Touches& fingers, const TouchEvent& event) {
  if (fingers.size() > 1) {
    const QLineF between(fingers[0]->locationInView(this), fingers[1]->locationInView(this));
    return touches_->pinching().tap(fingers.size(), between.length());
  }
  touches_->began(fingers, event);
  touches_->ended(fingers, event);
}

bool QuilloraView::wheelMoved(const Wheel& wheel) {
  if (state() != Idle || !initialized_) return false;
  finishFrameAnimation();
  const QPointF at = convertPointFromView(wheel.point, nullptr) * contentScaleFactor();
  if (wheel.zoom != 1 && Engine_HitTestSticker(float(at.x()), float(at.y()))) {
    Engine_ScaleSticker(float(at.x()), float(at.y()), float(wheel.zoom));
    setNeedsDisplay();
    return true;
  }
  touches_->pinching().wheelMoved(wheel);
  return true;
}
