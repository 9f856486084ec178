#include "ui/tools/color_box.h"

#include "document/color_palettes.h"
#include "document/host.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/common/look.h"
#include "ui/tools/color_palettes_screen.h"

namespace {
constexpr double kWidth = 50, kRow = 40, kEraser = 50;
constexpr const char* kCreateColorPanel = "CreateColorPanel";

constexpr const char* kPinnedKey = "QuilloraColorBoxViewController.pinned";

// The mark of the chosen colour: a ring.
Image ring() {
  static const Image image = drawImage({14, 14}, 3, [](QPainter& painter) {
                               painter.setPen(QPen(Qt::black, 3));
                               painter.drawEllipse(QRectF(1.5, 1.5, 11, 11));
                             }).asTemplate();
  return image;
}

}  // namespace

QuilloraColorBoxViewController::QuilloraColorBoxViewController(bool editable, const QString& className)
    : editable_(editable), className_(className) {
  const QSizeF screen = app().device.screen;
  animationData = {0.25, 0.25, QPointF(0, screen.height()), QPointF(0, screen.height())};
  // The palette that would tell the first colour may not be there yet; an index beyond it is mended when it is used.
  lastSelectedTool = storedSelection();
  app().notices.observe(kCreateColorPanel, this, "create", [this](const Notice& notice) { colorPanelChanged(notice); });
}

QString QuilloraColorBoxViewController::selectionKey() const { return className_ + ".lastSelectedTool"; }

int QuilloraColorBoxViewController::numberOfColors() const {
  return int(ColorPalettes::shared().currentColors().size());
}

int QuilloraColorBoxViewController::indexOfFirstColor() const {
  const int last = numberOfColors() - 1;
  return std::max(0, app().device.isPhone() ? std::min(1, last) : last);
}

const char* QuilloraColorBoxViewController::colorIndexKey() const {
  const bool mixing = drawingHost().screen->mixingColor(0).has_value();  // that panel's bar has the first colour then
  return mixing && !app().device.isPhone() ? "index1" : "index0";
}

void QuilloraColorBoxViewController::store(int index) {
  lastSelectedTool = index;
  app().defaults.set(selectionKey(), index);
}

int QuilloraColorBoxViewController::storedSelection() const {
  const QVariant stored = app().defaults.value(selectionKey());
  return stored.isValid() ? stored.toInt() : std::numeric_limits<int>::max();
}

void QuilloraColorBoxViewController::readLastSelectedTool() {
  lastSelectedTool = storedSelection();
  checkLastSelectedTool();
}

void QuilloraColorBoxViewController::checkLastSelectedTool() {
  if (lastSelectedTool < 0 || lastSelectedTool >= numberOfColors())
    store(std::clamp(indexOfFirstColor(), 0, std::max(0, numberOfColors() - 1)));
}

QColor QuilloraColorBoxViewController::colorWithIndex(int index) const {
  return ColorPalettes::shared().currentColors().value(index, Qt::black);
}

void QuilloraColorBoxViewController::reportColor(int index) {
  const ColorComponents color = opaqueComponents(colorWithIndex(index)), none{0, 0, 0, 0};
  const ColorComponents adjacent = opaqueComponents(colorWithIndex(index - 1));
  updater->updateColorWithIndex(index, color, none, index >= 1 ? &adjacent : nullptr);
}

bool QuilloraColorBoxViewController::setDefault() {
  checkLastSelectedTool();
  reportColor(lastSelectedTool);
  return false;
}

// --- The view ----------------------------------------------------------------------------------------------------

Image QuilloraColorBoxViewController::colorButtonImageWithColor(const QColor& color) {
  return drawImage({kWidth, kRow}, app().device.scale, [&](QPainter& painter) {
    const QRectF all(0, 0, kWidth, kRow);
    painter.fillRect(all, color);
    if (tintForColor(color) != Qt::black) return;
    for (double y : {all.top(), all.bottom() - 1})  // otherwise it would be lost on the white bar
      painter.fillRect(QRectF(0, y, kWidth, 1), colorNamed("line"));
  });
}

QColor QuilloraColorBoxViewController::tintForColor(const QColor& color) {
  const int luminosity = luminosityOfColor(color);
  const bool grey = ColorPalettes::classificationForChroma(chromaOfColor(color), luminosity) == 2;
  return color.isValid() && grey && luminosity >= 230 ? Qt::black : Qt::white;
}

void QuilloraColorBoxViewController::loadView() {
  auto root = make<View>(QRectF(0, 0, kWidth, app().device.screen.height()));
  dressPanel(*root, TopLeftCorner);
  mainScrollView = make<ButtonScrollView>(root->bounds());
  mainScrollView->setAutoresizingMask(FlexibleWidth | FlexibleHeight);
  mainScrollView->setCornerRadius(root->cornerRadius());  // colours scroll past the corner
  mainScrollView->setMaskedCorners(TopLeftCorner);
  root->addSubview(mainScrollView);

  if (editable_) {
    auto button = [&](const char* icon, void (QuilloraColorBoxViewController::*action)()) {
      auto made = makeIconButton(icon, {});
      made->setBackgroundColor(colorNamed("panel"));  // colours scroll away behind it
      made->on(Control::UpInside, this, icon, action);
      root->addSubview(made);
      return made;
    };
    colorPaletteButton_ = button("bt.palette", &QuilloraColorBoxViewController::colorPalette);
    colorPaletteButton_->setCornerRadius(root->cornerRadius());
    colorPaletteButton_->setMaskedCorners(TopLeftCorner);
    if (!app().device.isPhone())
      pinColorbarButton_ = button("bt.color.pin", &QuilloraColorBoxViewController::pinColorbar);
  }
  selectedItem_ = make<ImageView>(ring());
  selectedItem_->setUserInteractionEnabled(false);
  setView(root);
}

void QuilloraColorBoxViewController::viewDidLoad() {
  createButtons();
  needsAnimation_ = false;
  checkLastSelectedTool();
  const BoxState before = std::exchange(state_, ByCode);  // its first selection must not close it
  select(lastSelectedTool);
  state_ = before;
}

void QuilloraColorBoxViewController::needsViewUnload() {
  colorButtons_ = nullptr;
  eraserButton_ = colorPaletteButton_ = pinColorbarButton_ = nullptr;
  selectedItem_ = nullptr;
  DrawingPimmBoxSystemViewController::needsViewUnload();
}

void QuilloraColorBoxViewController::createButtons() {
  if (colorButtons_)
    for (const auto& button : colorButtons_->buttons()) button->removeFromSuperview();
  if (eraserButton_) eraserButton_->removeFromSuperview();

  QList<Ref<Button>> buttons;
  const Colors& colors = ColorPalettes::shared().currentColors();
  for (int i = 0; i < colors.size(); ++i) {
    auto button = make<DrawingPimmButton>(QRectF(0, kRow * i, kWidth, kRow));
    button->setTag(i);
    for (int state : {Control::Normal, Control::Highlighted})
      button->setImage(colorButtonImageWithColor(colors[i]), state);
    auto press = make<LongPress>();
    press->on(this, "longPress", [this](Gesture& gesture) {
      if (gesture.state() != Gesture::Began) return;
      auto* pressed = static_cast<Button*>(gesture.view());
      gesture.setEnabled(false);  // ends here, whatever the finger does
      gesture.setEnabled(true);
      longPress(*pressed);
    });
    button->addGestureRecognizer(press);
    mainScrollView->addSubview(button);
    buttons << button;
  }
  eraserButton_ = makeIconButton("bt.color.eraser", {0, kRow * colors.size(), kWidth, kEraser});
  eraserButton_->on(Control::UpInside, this, "erase", [this] { onEraseColorButtonClicked(); });
  mainScrollView->addSubview(eraserButton_);

  mainScrollView->setContentSize({kWidth, kRow * colors.size() + kEraser});
  setFrameSize();
  colorButtons_ = make<DrawingPimmRadioButtons>(buttons, Delegate<DrawingPimmRadioButtonsDelegate>(this));
  colorButtons_->setHighlightedWhenSelected(false);
}

void QuilloraColorBoxViewController::createColorPanel() {
  createButtons();
  app().notices.post({kCreateColorPanel, {}, {{"sender", QVariant::fromValue<void*>(this)}}});
}

double QuilloraColorBoxViewController::contentInsetTop() const {
  double bottom = 0;
  for (const auto& button : {colorPaletteButton_, pinColorbarButton_})
    if (button && button->superview() && !button->hidden()) bottom = std::max(bottom, button->frame().bottom());
  return bottom;
}

void QuilloraColorBoxViewController::setFrameSize() {
  double y = 0;
  for (const auto& button : {colorPaletteButton_, pinColorbarButton_}) {
    if (!button || button->hidden()) continue;
    button->setFrame({0, y, kWidth, kRow});
    y += kRow;
  }
  const double top = contentInsetTop();
  mainScrollView->setContentInset({0, top, 0, 0});
  View* interface = drawingScreen()->userInterfaceView();
  const QSizeF screen = interface ? interface->bounds().size() : app().device.screen;
  const double height = std::min(mainScrollView->contentSize().height() + top, screen.height());
  iPhone_frame = {screen.width() - kWidth, screen.height() - height, kWidth, height};
  iPad_frame = iPhone_frame.translated(-rightMargin, 0);
  DrawingPimmBoxSystemViewController::setFrameSize();
  view().layoutIfNeeded();
}

void QuilloraColorBoxViewController::boxWillAppear() { putColorInCenterByIndex(lastSelectedTool, false); }

void QuilloraColorBoxViewController::putColorInCenterByIndex(int index, bool animated) {
  if (!colorButtons_ || index < 0 || index >= colorButtons_->buttons().size()) return;
  const double top = mainScrollView->contentInset().top(), height = mainScrollView->height();
  const double y = colorButtons_->buttons()[index]->center().y() - (height + top) / 2;
  const double end = std::max(-top, mainScrollView->contentSize().height() - height);
  mainScrollView->setContentOffset({0, std::clamp(y, -top, end)}, animated);
}

// --- Choosing ----------------------------------------------------------------------------------------------------

void QuilloraColorBoxViewController::select(int index) {
  if (colorButtons_->buttons().isEmpty()) return;
  colorButtons_->setSelected(
      colorButtons_->buttons()[std::clamp<int>(index, 0, colorButtons_->buttons().size() - 1)].get());
}

void QuilloraColorBoxViewController::radioButtonsValueChanged(DrawingPimmRadioButtons& group) {
  Button* button = group.selected();
  if (!button) return;
  if (drawingScreen()->isCanvasBusy() && state_ != ByCode) {
    // Back to where it was, without telling anybody.
    group.delegate = nullptr;
    select(lastSelectedTool);
    group.delegate = this;
    return;
  }
  if (state_ != ByCode) drawingScreen()->autoColor(false);
  setColorFromButton(*button, 0.1);
}

void QuilloraColorBoxViewController::mark(const View& button, const QColor& tint) {
  if (selectedItem_->superview() != mainScrollView.get()) mainScrollView->addSubview(selectedItem_);
  mainScrollView->bringSubviewToFront(selectedItem_.get());
  selectedItem_->setCenter(button.center());
  eraserButton_->setSelected(false);
  selectedItem_->setTintColor(tint);
}

void QuilloraColorBoxViewController::setColorFromButton(Button& button, double delay) {
  store(int(button.tag()));
  mark(button, tintForColor(colorWithIndex(lastSelectedTool)));
  reportColor(lastSelectedTool);
  if (!notified_ && state_ != ByCode) updater->colorWasUpdatedByUser();
  if (state_ != Idle) return;
  if (delay > 0 && currentBox() == this)
    loop().after(delay, this, "colorHasBeenSet", [this] { colorHasBeenSet(false); });
  else
    colorHasBeenSet(delay > 0);
}

void QuilloraColorBoxViewController::colorHasBeenSet(bool byTap) {
  resetBox();
  if (byTap || currentBox() == this) popCurrentBoxAnimated(true);
}

void QuilloraColorBoxViewController::resetBox() {
  state_ = Idle;
  if (!isViewLoaded()) return;
  putColorInCenterByIndex(lastSelectedTool, needsAnimation_);
  needsAnimation_ = true;
}

void QuilloraColorBoxViewController::setColorIndex(int index) {
  if (!isViewLoaded()) {
    if (!QuilloraInfoSettings::shared().enableColorByTool) return;
    view();
  }
  const BoxState before = state_;
  if (index < 0) {
    index = lastSelectedTool;
    state_ = ByCode;
  }
  colorButtons_->delegate = nullptr;
  select(index);
  colorButtons_->delegate = this;
  if (Button* button = colorButtons_->selected()) setColorFromButton(*button);
  state_ = before;
}

void QuilloraColorBoxViewController::deselect() {
  if (!isViewLoaded()) return;
  selectedItem_->removeFromSuperview();
  eraserButton_->setSelected(false);
}

void QuilloraColorBoxViewController::onEraseColorButtonClicked() {
  if (drawingScreen()->isCanvasBusy()) return;
  deselect();
  eraserButton_->setSelected(true);
  drawingScreen()->eraseColor();
}

// --- Changing the palette ----------------------------------------------------------------------------------------

// The palette is sorted anew, and a colour that it has already isn't added twice.
int QuilloraColorBoxViewController::writeColorsByAdding(const QColor& color, int replaced) {
  Colors& colors = ColorPalettes::shared().currentColors();
  if (replaced >= 0 && replaced < colors.size()) colors.removeAt(replaced);
  const bool isNew = indexOfColor(colors, color) < 0;
  if (isNew) colors.append(roundedColor(color));
  if (isNew || replaced >= 0) ColorPalettes::shared().write();
  return indexOfColor(ColorPalettes::shared().currentColors(), color);
}

void QuilloraColorBoxViewController::longPress(Button& button) {
  if (QuilloraInfoSettings::shared().playAudio) app().sounds->play("clic03", "aiff");
  state_ = Picking;  // the bar stays until the picker is there
  colorButtons_->setSelected(&button);
  editSelectedColor(false);
}

void QuilloraColorBoxViewController::editSelectedColor(bool light) {
  if (drawingScreen()->isCanvasBusy()) {
    state_ = Idle;
    return drawingScreen()->colorPickerDidDismiss();
  }
  view();
  editedColor_ = colorButtons_->selected();
  openPicker(light);
}

void QuilloraColorBoxViewController::addColorFromSelectedColor() {
  if (drawingScreen()->isCanvasBusy()) return drawingScreen()->colorPickerDidDismiss();
  editedColor_ = nullptr;
  openPicker(false);
}

void QuilloraColorBoxViewController::openPicker(bool light) {
  using Picker = QuilloraColorPickerViewController;
  if (picker_) return;
  picker_ = make<Picker>(light ? Picker::Light : editedColor_ ? Picker::CancelModify : Picker::Plain);
  picker_->setupWithColor(opaqueColor(drawingScreen()->color()));
  picker_->delegate = this;
  tellsScreen_ = true;
  state_ = Picking;
  if (View* screen = drawingScreen()->screenView()) picker_->showIn(*screen);
  if (currentBox()) popCurrentBoxAnimated(true);
}

void QuilloraColorBoxViewController::colorPickerAcceptedWithColor(QuilloraColorPickerViewController&,
                                                                  const QColor& color) {
  view();
  const Button* edited = std::exchange(editedColor_, {}).get();
  state_ = Idle;
  const int index = writeColorsByAdding(color, edited ? int(edited->tag()) : -1);
  createColorPanel();
  select(index);
}

void QuilloraColorBoxViewController::colorPickerWillDismiss(QuilloraColorPickerViewController&) {
  state_ = Idle;
  editedColor_ = nullptr;
  if (auto picker = std::exchange(picker_, nullptr)) picker->removeFromScreen();
  if (std::exchange(tellsScreen_, false)) drawingScreen()->colorPickerDidDismiss();
}

void QuilloraColorBoxViewController::colorPalette() {
  View* screen = drawingScreen()->screenView();
  if (paletteScreen_ || !screen) return;
  paletteScreen_ = make<QuilloraColorPaletteViewController>();
  paletteScreen_->onDismiss = [this] { paletteScreen_ = nullptr; };
  paletteScreen_->showIn(*screen);
}

void QuilloraColorBoxViewController::pinColorbar() {
  View* host = view().superview();
  if (!host) return;
  auto self = std::static_pointer_cast<QuilloraColorBoxViewController>(shared_from_this());
  if (isFixedBox(this))
    removeFixedBoxOfArray(this, true);
  else
    addFixedBoxInArray(self, *host, 0, updater);
  app().defaults.set(kPinnedKey, isFixedBox(this));
  pinColorbarButton_->setSelected(isFixedBox(this));
  drawingScreen()->colorbarWasPinned(isFixedBox(this));
}

void QuilloraColorBoxViewController::pinAsBefore(View& host) {
  if (app().device.isPhone() || !app().defaults.boolForKey(kPinnedKey)) return;
  auto self = std::static_pointer_cast<QuilloraColorBoxViewController>(shared_from_this());
  addFixedBoxInArray(self, host, int(host.subviews().size()), updater);
  pinColorbarButton_->setSelected(true);
  drawingScreen()->colorbarWasPinned(true);
}

void QuilloraColorBoxViewController::colorPanelChanged(const Notice& notice) {
  if (notice.info.value("sender").value<void*>() == this) return;
  notified_ = true;
  if (notice.info.value("reset").toBool()) {
    // The drawing's colour; a new drawing goes on with the one in use, if its palette has it.
    int index = notice.info.value(colorIndexKey(), -1).toInt();
    if (index < 0) index = indexOfColor(ColorPalettes::shared().currentColors(), opaqueColor(drawingScreen()->color()));
    index < 0 ? app().defaults.remove(selectionKey()) : app().defaults.set(selectionKey(), index);
  }
  if (isViewLoaded()) {
    resetColorPanelAndNotify(false);
  } else {
    readLastSelectedTool();
    reportColor(lastSelectedTool);
  }
  notified_ = false;
}

void QuilloraColorBoxViewController::resetColorPanel() { resetColorPanelAndNotify(true); }

void QuilloraColorBoxViewController::resetColorPanelAndNotify(bool notify) {
  notify ? createColorPanel() : createButtons();
  needsAnimation_ = false;
  readLastSelectedTool();
  const BoxState before = state_;
  if (!notify) state_ = ByCode;
  select(lastSelectedTool);
  state_ = before;
  putColorInCenterByIndex(lastSelectedTool, false);
}
