#include "ui/tools/colors/color_box.h"

#include "document/drawing/color_palettes.h"
#include "document/drawing_host.h"
#include "kit/animate.h"
#include "services/app.h"
#include "services/haptics.h"
#include "services/info_settings.h"
#include "services/logical_screen.h"
#include "ui/common/look.h"
#include "ui/common/play_audio.h"
#include "ui/common/tools.h"
#include "ui/tools/colors/color_hints.h"

using ColorBar = QuilloraColorBoxViewController;
using Picker = QuilloraColorPickerViewController;

namespace {
constexpr double kWidth = 50, kRow = 40, kEraser = 50;   // points
constexpr double kSlide = 0.25, kTimeToSeeChoice = 0.1;  // seconds
constexpr const char* kPinnedKey = "QuilloraColorBoxViewController.pinned";

ColorPalettes& palettes() { return ColorPalettes::shared(); }

Image ring() {
  auto draw = [](QPainter& painter) {
    painter.setPen(QPen(Qt::black, 3));
    painter.drawEllipse(QRectF(1.5, 1.5, 11, 11));
  };
  return drawImage({14, 14}, app().device.scale, draw).asTemplate();
}

bool isNearlyWhite(const QColor& color) {
  constexpr int kLight = 230;
  const int luminosity = luminosityOfColor(color);
  return luminosity >= kLight &&
         ColorPalettes::classificationForChroma(chromaOfColor(color), luminosity) == ColorClass::DarkOrGrey;
}
}  // namespace

ColorBar::QuilloraColorBoxViewController(const QString& className) : DrawingPimmColorBoxViewController(className) {
  animationData = {kSlide, kSlide, {}, {}};
  app().notices.observe(kCreateColorPanel, this, "create", [this](const Notice& notice) { colorPanelChanged(notice); });
  logicalScreen().changed.connect(this, "place", [this] {
    const NoAnimation atOnce;
    if (isViewLoaded() && view().window()) setFrameSize();
  });
}

// --- The view ----------------------------------------------------------------------------------------------------

Image ColorBar::colorButtonImageWithColor(const QColor& color) {
  return drawImage({kWidth, kRow}, app().device.scale, [&](QPainter& painter) {
    painter.fillRect(QRectF(0, 0, kWidth, kRow), color);
    if (isNearlyWhite(color))  // it would be lost on the white bar
      for (double y : {0.0, kRow - 1}) painter.fillRect(QRectF(0, y, kWidth, 1), colorNamed("line"));
  });
}

QColor ColorBar::tintForColor(const QColor& color) {
  return color.isValid() && isNearlyWhite(color) ? Qt::black : Qt::white;
}

void ColorBar::loadView() {
  auto root = make<View>(QRectF(0, 0, kWidth, app().device.screen.height()));
  dressPanel(*root, TopLeftCorner);
  mainScrollView = make<DrawingPimmScrollView>(root->bounds());
  mainScrollView->setAutoresizingMask(FlexibleWidth | FlexibleHeight);
  mainScrollView->setCornerRadius(root->cornerRadius());  // colours scroll past the corner
  mainScrollView->showsIndicators = false;                // a bar would lie over the swatches
  root->addSubview(mainScrollView);

  auto addButton = [&](const char* name, const char* icon, void (ColorBar::*action)()) {
    auto button = makeIconButton(icon, {});
    button->setBackgroundColor(colorNamed("panel"));  // colours scroll away behind it
    button->setName(name);
    button->on(Control::UpInside, this, icon, action);
    root->addSubview(button);
    return button;
  };
  if (editable_) {
    colorPaletteButton_ = addButton("Palettes", "bt.palette", &ColorBar::colorPalette);
    colorPaletteButton_->setCornerRadius(root->cornerRadius());
    if (!app().device.isPhone()) pinColorbarButton_ = addButton("colors.pin", "bt.color.pin", &ColorBar::pinColorbar);
  }
  selectedItem_ = make<ImageView>(ring());
  selectedItem_->setUserInteractionEnabled(false);
  setView(root);
}

void ColorBar::boxWillAppear() {
  DrawingPimmColorBoxViewController::boxWillAppear();
  offerEraser();
}

void ColorBar::boxDidAppear() {
  DrawingPimmColorBoxViewController::boxDidAppear();
  loop().after(0.5, this, "help", [this] {  // when it has slid in
    if (currentBox() == this && !colorPicker())
      color_hints::showBarHelp(view(), colorPaletteButton_.get(), pinColorbarButton_.get());
  });
}

void ColorBar::boxWillDisappear() {
  DrawingPimmColorBoxViewController::boxWillDisappear();
  color_hints::dismissBarHelp();
}

void ColorBar::needsViewUnload() {
  eraserButton_ = colorPaletteButton_ = pinColorbarButton_ = nullptr;
  DrawingPimmColorBoxViewController::needsViewUnload();
}

Ref<DrawingPimmButton> ColorBar::makeColorButton(int index) {
  auto button = make<DrawingPimmButton>(QRectF(0, kRow * index, kWidth, kRow));
  button->setTag(index);
  const Image image = colorButtonImageWithColor(colorWithIndex(index));
  button->setBackgroundColor(colorWithIndex(index));  // ends on the very pixel where the next one begins
  button->setImage(image);
  button->setImage(image, Control::Highlighted);  // a colour doesn't fade under the finger
  auto press = make<LongPress>();
  press->on(this, "longPress", [this](Gesture& gesture) { longPress(gesture); });
  button->addGestureRecognizer(press);
  return button;
}

void ColorBar::coreCreateColorPanel() {
  for (const auto& old : QList(mainScrollView->subviews())) old->removeFromSuperview();

  const int count = numberOfColors();
  QList<Ref<Button>> buttons;
  for (int index = 0; index < count; ++index) {
    buttons << makeColorButton(index);
    mainScrollView->addSubview(buttons.last());
  }
  colorButtons_ = make<DrawingPimmRadioButtons>(buttons, Delegate<DrawingPimmRadioButtonsDelegate>(this));
  colorButtons_->setHighlightedWhenSelected(false);

  eraserButton_ = makeIconButton("bt.color.eraser", {0, kRow * count, kWidth, kEraser});
  eraserButton_->setName("colors.erase");
  eraserButton_->on(Control::UpInside, this, "erase", &ColorBar::onEraseColorButtonClicked);
  mainScrollView->addSubview(eraserButton_);
  offerEraser();
}

void ColorBar::offerEraser() {
  if (!isViewLoaded()) return;
  const bool offered = toolOf(currentPresetName()).canErase;
  const QRectF place = eraserButton_->frame();
  eraserButton_->setHidden(!offered);
  mainScrollView->setContentSize({kWidth, offered ? place.bottom() : place.top()});
  setFrameSize();
}

void ColorBar::createColorPanel() {
  coreCreateColorPanel();
  app().notices.post({kCreateColorPanel, {}, {{"sender", QVariant::fromValue<void*>(this)}}});
}

void ColorBar::updateButtonsFrame() {
  double y = 0;
  for (const auto& button : {colorPaletteButton_, pinColorbarButton_}) {
    if (!button) continue;
    button->setFrame({0, y, kWidth, kRow});
    y += kRow;
  }
}

double ColorBar::contentInset() const {
  const auto& lowest = pinColorbarButton_ ? pinColorbarButton_ : colorPaletteButton_;
  return lowest ? lowest->frame().bottom() : 0;
}

void ColorBar::setFrameSize() {
  updateButtonsFrame();
  const QMarginsF safe = app().device.safeArea;
  mainScrollView->setContentInset({0, contentInset(), 0, safe.bottom()});
  View* interface = toolHost()->userInterfaceView();
  const QSizeF screen = interface ? interface->bounds().size() : app().device.screen;
  const double height =
      std::min(mainScrollView->contentSize().height() + contentInset() + safe.bottom(), screen.height() - safe.top());
  iPhone_frame = {screen.width() - kWidth, screen.height() - height, kWidth, height};
  iPad_frame = iPhone_frame.translated(-rightMargin_, 0);
  animationData.openingMovement = animationData.closingMovement = {0, screen.height()};  // from below, and back
  DrawingPimmBoxSystemViewController::setFrameSize();

  const int top = rightMargin_ > 0 ? TopLeftCorner | TopRightCorner : TopLeftCorner;
  const int corners = height < screen.height() ? top : 0;  // only where the bar ends
  for (View* part : std::initializer_list<View*>{&view(), mainScrollView.get(), colorPaletteButton_.get()})
    if (part) part->setMaskedCorners(corners);
  view().layoutIfNeeded();
}

void ColorBar::putColorInCenterByIndex(int index, bool animated) {
  const double middle = (mainScrollView->height() + contentInset()) / 2;
  mainScrollView->setContentOffset(mainScrollView->clamped({0, kRow * (index + 0.5) - middle}), animated);
}

// --- Choosing ----------------------------------------------------------------------------------------------------

int ColorBar::indexOfFirstColor() const { return app().device.isPhone() ? 1 : numberOfColors() - 1; }

QColor ColorBar::colorWithIndex(int index) const { return palettes().currentColors().value(index, Qt::black); }

bool ColorBar::isGrayscaleColor(int red, int green, int blue) const {
  return std::abs(red - green) + std::abs(green - blue) + std::abs(blue - red) < 3;
}

void ColorBar::radioButtonsValueChanged(DrawingPimmRadioButtons& group) {
  if (toolHost()->isCanvasBusy())
    selectButton(lastSelectedTool);
  else if (Button* button = group.selected())
    setColorFromButton(*button, Chooser::User);
}

void ColorBar::setColorFromButton(Button& button, Chooser chooser) {
  storeLastSelectedTool(int(button.tag()));
  reportColor(lastSelectedTool);
  showSelectedItem();
  if (chooser == Chooser::Code) return;

  updater->colorWasUpdatedByUser();
  toolHost()->autoColor(false);
  if (chooser == Chooser::UserForPicker) return;
  if (currentBox() != this) return colorHasBeenSet();
  loop().after(kTimeToSeeChoice, this, "colorHasBeenSet", [this] {
    if (currentBox() == this) colorHasBeenSet();  // a quick hand may have opened another box
  });
}

void ColorBar::setColorIndex(int index) {
  if (!isViewLoaded() && !QuilloraInfoSettings::shared().enableColorByTool) return;
  view();
  chooseColor(index < 0 ? lastSelectedTool : index, Chooser::Code);
  if (index < 0) return;
  resetBox();
  if (currentBox() == this) popCurrentBoxAnimated(true);  // the box of a tool stays: no colour was tapped
}

void ColorBar::showSelectedItem() {
  eraserButton_->setSelected(erasing_);
  const Button* button = colorButtons_->selected();
  if (!button || erasing_ || deselected_) return selectedItem_->removeFromSuperview();
  mainScrollView->addSubview(selectedItem_);
  selectedItem_->setCenter(button->center());
  selectedItem_->setTintColor(tintForColor(currentColor()));
}

void ColorBar::deselect() {
  deselected_ = true;
  if (isViewLoaded()) showSelectedItem();
}

void ColorBar::showErasing(bool erasing) {
  erasing_ = erasing;
  if (isViewLoaded()) showSelectedItem();
}

void ColorBar::onEraseColorButtonClicked() {
  if (!toolHost()->isCanvasBusy()) toolHost()->eraseColor();
}

// --- Changing colours --------------------------------------------------------------------------------------------

int ColorBar::writeColorsByAdding(const QColor& color) {
  if (indexOfColor(palettes().currentColors(), color) < 0) {
    palettes().currentColors().append(roundedColor(color));
    palettes().write();
  }
  return indexOfColor(palettes().currentColors(), color);
}

void ColorBar::writeColorsByRemovingColorAtIndex(int index) {
  if (index < 0 || index >= numberOfColors()) return;
  palettes().currentColors().removeAt(index);
  palettes().write();
}

void ColorBar::longPress(Gesture& press) {
  if (press.state() != Gesture::Began) return;
  const int index = int(press.view()->tag());
  press.setEnabled(false);  // it ends here, whatever the finger does
  press.setEnabled(true);
  playAudio("clic03", "aiff");
  playImpact();
  if (!toolHost()->isCanvasBusy()) chooseColor(index, Chooser::UserForPicker);
  color_hints::colorWasLongPressed();
  editSelectedColor(false);
}

void ColorBar::editSelectedColor(bool light) {
  if (toolHost()->isCanvasBusy()) return;
  view();
  editedColor_ = colorButtons_->selected();
  finalizeAddColor(!editedColor_ ? Picker::Plain : light ? Picker::Light : Picker::CancelModify);
}

void ColorBar::addColorFromSelectedColor() {
  if (toolHost()->isCanvasBusy()) return;
  editedColor_ = nullptr;
  finalizeAddColor(Picker::Plain);
}

void ColorBar::finalizeAddColor(Picker::Kind kind) {
  color_hints::dismissBarHelp();
  auto picker = make<Picker>(kind);
  picker->setupWithColor(toolHost()->colorForPicker());
  pushColorPicker(picker);
  popCurrentBoxAnimated(true);
}

void ColorBar::colorPickerWillAddColor(Picker&) {
  editedColor_ = nullptr;
  if (View* interface = toolHost()->userInterfaceView()) color_hints::showPickColorHelp(*interface);
}

void ColorBar::colorPickerAcceptedWithColor(Picker&, const QColor& color) {
  view();
  const Button* edited = std::exchange(editedColor_, {}).get();
  const QColor old = edited ? colorWithIndex(int(edited->tag())) : color;
  // The new one first: a drawing whose only colour was taken away would fall back to the selected palette.
  const int added = writeColorsByAdding(color);
  if (const int replaced = indexOfColor(palettes().currentColors(), old); replaced != added)
    writeColorsByRemovingColorAtIndex(replaced);
  createColorPanel();
  chooseColor(indexOfColor(palettes().currentColors(), color), Chooser::User);
  if (View* interface = toolHost()->userInterfaceView()) color_hints::showPickColorHelp(*interface);
}

void ColorBar::colorPickerWillDismiss(Picker& picker) {
  editedColor_ = nullptr;
  DrawingPimmColorBoxViewController::colorPickerWillDismiss(picker);
}

// --- Changing palettes -------------------------------------------------------------------------------------------

void ColorBar::colorPalette() {
  View* screen = toolHost()->screenView();
  if (paletteScreen_ || !screen || toolHost()->isCanvasBusy()) return;
  color_hints::palettesWereOpened();
  cancelColorPicker();
  paletteScreen_ = make<QuilloraColorPaletteViewController>();
  paletteScreen_->delegate = this;
  paletteScreen_->showIn(*screen);
  colorPaletteButton_->setSelected(true);
}

void ColorBar::colorPaletteViewControllerWillDismiss(QuilloraColorPaletteViewController&) {
  if (auto screen = std::exchange(paletteScreen_, nullptr)) screen->removeFromScreen();
  if (colorPaletteButton_) colorPaletteButton_->setSelected(false);
}

const char* ColorBar::colorIndexKey() const {
  // While nothing is mixed a drawing has only its first colour.
  const bool mixing = drawingHost().screen->mixingColor(0).has_value();
  return mixing && !app().device.isPhone() ? "index1" : "index0";
}

void ColorBar::colorPanelChanged(const Notice& notice) {
  if (notice.info.value("sender").value<void*>() == this) return;
  if (notice.info.value("reset").toBool()) {
    // The drawing's colour, else the one in use, if the palette has it.
    const int index = notice.info.value(colorIndexKey(), -1).toInt();
    storeLastSelectedTool(index >= 0 ? index
                                     : indexOfColor(palettes().currentColors(), opaqueColor(toolHost()->color())));
  }
  resetColorPanelAndNotify(false);
}

void ColorBar::resetColorPanelAndNotify(bool notify) {
  checkLastSelectedTool();
  if (!isViewLoaded()) return reportColor(lastSelectedTool);
  if (notify)
    createColorPanel();
  else
    coreCreateColorPanel();
  chooseColor(lastSelectedTool, Chooser::Code);
  needsAnimation_ = false;
  resetBox();
}

// --- The pipette -------------------------------------------------------------------------------------------------

void ColorBar::clickOnPipetteButton() {
  if (pipetteManager->isPipetteViewControllerNeedToBePush())
    pipetteManager->pushPipetteViewControllerWithDelegate(this);
  else if (pipetteManager->isPipetteViewControllerNeedToBePop())
    pipetteManager->popPipetteViewController();
}

void ColorBar::pipetteColorHasBeenSet(const QColor& color) {
  if (colorButtonView_) colorButtonView_->setPipetteColor(color);
}

// --- Pinning -----------------------------------------------------------------------------------------------------

void ColorBar::pinColorbar() {
  color_hints::barWasPinned();
  if (View* host = view().superview()) setPinned(!isFixedBox(this), *host);
}

void ColorBar::pinAsBefore(View& host) {
  if (!app().device.isPhone() && app().defaults.boolForKey(kPinnedKey)) setPinned(true, host);
}

void ColorBar::pinAsPreferred(View& host) {
  const bool pinned = QuilloraInfoSettings::shared().alwaysDisplayColorsTool;
  if (pinned != isFixedBox(this)) setPinned(pinned, host);
}

void ColorBar::setPinned(bool pinned, View& host) {
  if (pinned)
    addFixedBoxInArray(Weak<ColorBar>(this).lock(), host, int(host.subviews().size()), updater);
  else
    removeFixedBoxOfArray(this, true);
  app().defaults.set(kPinnedKey, pinned);
  app().defaults.set("QuilloraInfoAlwaysDisplayColorsTool", pinned);  // the pin's twin among the preferences
  if (pinColorbarButton_) pinColorbarButton_->setSelected(pinned);
  toolHost()->colorbarWasPinned(pinned);
}
