#include "ui/tools/colors/color_box_base.h"

#include <cmath>
#include <numbers>

#include "document/drawing/color_palettes.h"
#include "services/app.h"
#include "ui/tools/brushes/brush_popup.h"

using ColorBox = DrawingPimmColorBoxViewController;

ColorBox::DrawingPimmColorBoxViewController(const QString& className) : selectionKey_(className + ".lastSelectedTool") {
  // The palette that would tell the first colour may not be there yet; −1 is mended before it is used.
  const QVariant stored = app().defaults.value(selectionKey_);
  lastSelectedTool = stored.isValid() ? stored.toInt() : -1;
}

int ColorBox::numberOfColors() const { return int(ColorPalettes::shared().currentColors().size()); }

void ColorBox::storeLastSelectedTool(int index) {
  lastSelectedTool = index;
  app().defaults.set(selectionKey_, index);
}

void ColorBox::checkLastSelectedTool() {
  const int count = numberOfColors();
  if (lastSelectedTool < 0 || lastSelectedTool >= count)
    storeLastSelectedTool(std::clamp(indexOfFirstColor(), 0, std::max(0, count - 1)));
}

ColorComponents ColorBox::harmonicColor(const QColor& color) const {
  const int r = byteOfComponent(color.redF()), g = byteOfComponent(color.greenF()), b = byteOfComponent(color.blueF());
  if (isGrayscaleColor(r, g, b)) return harmonicColorForGrey(color.redF());
  const float hue = std::atan2(std::numbers::sqrt3_v<float> * float(g - b), float(2 * r - g - b));
  return harmonicColorForColor(hue < 0 ? hue + 2 * std::numbers::pi_v<float> : hue);
}

void ColorBox::reportColor(int index) {
  const QColor color = colorWithIndex(index);
  const ColorComponents adjacent = opaqueComponents(colorWithIndex(index - 1));
  deselected_ = false;
  updater->updateColorWithIndex(index, opaqueComponents(color), harmonicColor(color), index >= 1 ? &adjacent : nullptr);
}

bool ColorBox::setDefault() {
  checkLastSelectedTool();
  reportColor(lastSelectedTool);
  return false;  // a colour is no tool
}

void ColorBox::viewDidLoad() {
  coreCreateColorPanel();
  needsAnimation_ = false;
  checkLastSelectedTool();
  selectButton(lastSelectedTool);  // and no more: looking at the bar must not take a picked colour or the eraser away
  showSelectedItem();
}

void ColorBox::needsViewUnload() {
  colorButtons_ = nullptr;
  selectedItem_ = nullptr;
  DrawingPimmBoxSystemViewController::needsViewUnload();
}

// --- Choosing ----------------------------------------------------------------------------------------------------

Button* ColorBox::selectButton(int index) {
  const auto& buttons = colorButtons_->buttons();
  if (buttons.isEmpty()) return nullptr;
  Button* button = buttons[std::clamp<int>(index, 0, buttons.size() - 1)].get();
  colorButtons_->delegate = nullptr;
  colorButtons_->setSelected(button);
  colorButtons_->delegate = this;
  return button;
}

void ColorBox::chooseColor(int index, Chooser chooser) {
  if (Button* button = selectButton(index)) setColorFromButton(*button, chooser);
}

void ColorBox::resetBox() {
  if (!isViewLoaded()) return;
  putColorInCenterByIndex(lastSelectedTool, needsAnimation_);
  needsAnimation_ = true;
}

void ColorBox::colorHasBeenSet() {
  resetBox();
  // This bar or, when it is pinned, the box of a tool: but not beside its card, where the brush is being tried.
  if (!FullScreenPastelPopupViewController::currentViewController()) popCurrentBoxAnimated(true);
}

// --- The picker --------------------------------------------------------------------------------------------------

Weak<ColorBox>& ColorBox::barOfPicker() { return app().shared<Weak<ColorBox>>(); }

void ColorBox::pushColorPicker(Ref<QuilloraColorPickerViewController> picker) {
  popColorPicker();  // a pinned bar can be pressed again above the sheet
  cancelColorPicker();
  barOfPicker() = this;
  picker_ = std::move(picker);
  picker_->delegate = this;
  if (View* screen = toolHost()->screenView()) picker_->showIn(*screen);
}

void ColorBox::popColorPicker() {
  if (!picker_) return;
  barOfPicker() = nullptr;
  std::exchange(picker_, nullptr)->removeFromScreen();
}

void ColorBox::cancelColorPicker() {
  if (const auto bar = barOfPicker().lock()) bar->colorPickerWillDismiss(*bar->picker_);
}
