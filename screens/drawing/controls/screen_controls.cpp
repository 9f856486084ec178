#include "screens/drawing/controls/screen_controls.h"

#include "engine/engine.h"
#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "screens/drawing/tools/phone_tray.h"
#include "screens/drawing/tools/tablet_tray.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "services/logical_screen.h"
#include "ui/help/decks/card_deck.h"
#include "ui/help/decks/help_view.h"
#include "ui/help/popups/help_popup.h"
#include "ui/tools/brushes/brush_popup.h"

namespace {
using Box = DrawingPimmBoxSystemViewController;

constexpr double kPanelFade = 0.2;
constexpr const char* kLayersHelp = QuilloraLayersViewController::kHelp;
}  // namespace

ScreenControls::ScreenControls(QRectF frame, const ToolBoxes& boxes, Actions actions)
    : interface_(make<QuilloraPassthroughView>(frame)), colorBar_(boxes.colorBoxViewController) {
  interface_->setAutoresizingMask(kFills);
  guideBars_ = make<QuilloraPassthroughView>(layout().guideBars);
  interface_->addSubview(guideBars_);
  buildTray(boxes);
  hideAllButton_ = addCornerButton("bt.hide", "hideAll", [this] { hideAll(); });
  undoButton_ = addCornerButton("bt.undo", "undo", std::move(actions.undo));
  redoButton_ = addCornerButton("bt.redo", "redo", std::move(actions.redo));
  galleryButton_ = addCornerButton("bt.gallery", "gallery", std::move(actions.openGallery));
  layersButton_ = addCornerButton("bt.layers", "layers", [this] { toggleLayers(); });
  moreButton_ = addCornerButton("bt.more", "more", [this, rows = actions.moreMenuRows] { toggleMoreMenu(rows()); });
  stylusButton_ = addCornerButton("bt.stylus", "stylus", [this, tapped = actions.stylus] { tapped(*stylusButton_); });
  if (phoneDock_) takeButtonsIntoDock();
  FullScreenPastelPopupViewController::shownChanged().connect(this, "guideBars", [this] { showGuideBars(); });
  layers_ = make<QuilloraLayersViewController>(layout().layersPanel.size());
  layers_->onChoosePaperColor = std::move(actions.choosePaperColor);
  stickerBar_ = make<PlacingBar>(
      frame.size(), PlacingBar::Contents{std::move(actions.cancelSticker), std::move(actions.applySticker)});
  interface_->addSubview(stickerBar_);
  layOut(false);
  QuilloraInfoSettings::changed().connect(this, "preferences", [this](const QuilloraInfoSettings& before) {
    updateUndoRedoDisplay(Engine_CanRedo());
    if (QuilloraInfoSettings::shared().alwaysDisplayColorsTool != before.alwaysDisplayColorsTool)
      colorBar_->pinAsPreferred(*interface_);
  });
  logicalScreen().changed.connect(this, "layout", [this] {
    const NoAnimation atOnce;
    layOut(false);
  });
}

ScreenLayout ScreenControls::layout() const {
  return layoutScreen({.screen = interface_->bounds().size(),
                       .colorBarShown = isColorBarShown(),
                       .phone = app().device.isPhone(),
                       .safeArea = app().device.safeArea});
}

void ScreenControls::buildTray(const ToolBoxes& boxes) {
  const ScreenLayout place = layout();
  auto container = make<QuilloraBoxContainerView>(place.boxes);
  container->setAutoresizingMask(kFills);
  paletteView_ = make<QuilloraPaletteView>(place.palette);
  paletteView_->delegate = this;
  interface_->addSubview(container);  // boxes slide out from behind the tray, or the dock
  interface_->addSubview(paletteView_);
  colorButton_ = make<QuilloraColorButtonView>(place.colorButton);
  colorButton_->setName("colors");
  colorButton_->on(Control::UpInside, this, "colors", [this] { toggleColorBar(); });
  if (place.dock.isEmpty())
    furnishTablet(place);
  else
    furnishPhone(place);
  dock_ = make<ToolDock>(*tray_, *container, boxes);
}

void ScreenControls::furnishTablet(const ScreenLayout& place) {
  View& bar = paletteView_->contentView();
  tray_ = make<TabletTray>(bar);
  bar.addSubview(makeHairline({10, place.colorButton.top() - 4, bar.width() - 20, 1}));
  bar.addSubview(colorButton_);
}

void ScreenControls::furnishPhone(const ScreenLayout& place) {
  phoneDock_ = make<View>(place.dock);
  dressPanel(*phoneDock_, 0);
  tray_ = make<PhoneTray>(paletteView_->contentView(), *phoneDock_, place.toolButton);
  quickSizes_ = make<QuickSizesView>(place.quickSizes);
  phoneDock_->addSubview(quickSizes_);
  phoneDock_->addSubview(makeHairline({place.quickSizes.right() + 1, 14, 1, 26}));
  phoneDock_->addSubview(colorButton_);
  interface_->addSubview(phoneDock_);
  CardDeck::shownChanged().connect(this, "dock", [this](bool shown) {  // a deck's own buttons stand in its place
    animate({.touches = true}, [&] { phoneDock_->setAlpha(shown || hidden_ ? 0 : 1); });
  });
}

void ScreenControls::takeButtonsIntoDock() {
  hideAllButton_->setHidden(true);
  for (const auto& button : {undoButton_, redoButton_}) {
    button->setAddCircle(false);
    phoneDock_->addSubview(button);
  }
}

Ref<DrawingPimmButton> ScreenControls::addCornerButton(const char* icon, const char* name,
                                                       std::function<void()> action) {
  auto button = make<DrawingPimmButton>(QRectF(0, 0, 50, 50));
  button->setName(name);
  button->setAddCircle(true);
  button->setImage(imageNamed(icon));
  button->setImage(imageNamed(icon).tinted(Qt::white), Control::Selected);
  button->on(Control::UpInside, this, name, std::move(action));
  interface_->addSubview(button);
  return button;
}

void ScreenControls::layOut(bool animated) {
  const ScreenLayout place = layout();
  auto apply = [&] {
    guideBars_->setFrame(place.guideBars);
    hideAllButton_->setFrame(place.hideAll);
    undoButton_->setFrame(place.undo);
    redoButton_->setFrame(place.redo);
    galleryButton_->setFrame(place.gallery);
    layersButton_->setFrame(place.layers);
    stylusButton_->setFrame(place.stylus);
    moreButton_->setFrame(place.more);
    if (moreMenu_) moreMenu_->setCenter(place.moreMenu + QPointF(-moreMenu_->width(), moreMenu_->height()) / 2);
    if (mixingPanel_) mixingPanel_->setFrame(place.mixingPanel);
    if (original_) {
      const QSizeF size = fitted(original_->bounds().size(), place.original, Fill::AspectFit).size();
      original_->setFrame({place.original.topLeft(), size});
    }
    if (layers_->isViewLoaded()) layers_->view().setFrame(place.layersPanel);
  };
  // In such a window the sheet's edge may run below them.
  const bool isLonger = !phoneDock_ && interface_->bounds().size() != sceneOf(app().device);
  for (const auto& button :
       {hideAllButton_, undoButton_, redoButton_, galleryButton_, layersButton_, moreButton_, stylusButton_})
    button->setCircleStandsOut(isLonger);
  if (!phoneDock_)  // in a high window it ends above the edge
    paletteView_->contentView().setMaskedCorners(
        TopRightCorner | (place.palette.bottom() < interface_->height() ? BottomRightCorner : 0));
  if (animated)
    animate({.touches = true}, apply);
  else
    apply();
}

void ScreenControls::showStickerBar(bool shown) {
  stickerBar_->setShown(shown);
  guideBars_->setHidden(shown);  // they stand in its place
  if (mixingPanel_) mixingPanel_->setHidden(shown);
}

// On a phone the panels end where these bars stand. One panel may follow another, so the end of the turn decides.
void ScreenControls::showGuideBars() {
  loop().after(0, this, "guideBars", [this] {
    const double alpha = hidden_ || (phoneDock_ && isPanelOpen()) ? 0 : 1;
    if (alpha != guideBars_->alpha()) animate({.touches = true}, [&] { guideBars_->setAlpha(alpha); });
  });
}

void ScreenControls::updateUndoRedoDisplay(bool canRedo) {
  const bool shown = QuilloraInfoSettings::shared().undoRedoButtons;
  undoButton_->setHidden(!shown);
  undoButton_->setEnabled(Engine_CanUndo());
  redoButton_->setHidden(!shown || (!canRedo && !phoneDock_));  // it would leave a hole in the dock
  redoButton_->setEnabled(canRedo);
  layers_->reload();  // undo adds and removes layers, too
}

// --- Boxes and panels --------------------------------------------------------------------------------------------

void ScreenControls::boxDidOpen(Box& box, bool open) {
  if (open) {  // one thing at a time
    tray_->makeRoom();
    closeLayers();
    closeMoreMenu();
    QuilloraColorBoxViewController::cancelColorPicker();
  }
  if (&box == colorBar_.get())
    layOut(true);
  else
    dock_->boxDidOpen(box, open);
  showGuideBars();
}

void ScreenControls::popAllBoxAndMenu(bool animated) {
  if (auto* popup = FullScreenPastelPopupViewController::currentViewController()) popup->removeFromScreen();
  Box::popCurrentBoxAnimated(animated);
  tray_->makeRoom();
  closeLayers();
  closeMoreMenu();
  showGuideBars();
}

bool ScreenControls::isPanelOpen() const {
  return Box::currentBox() || FullScreenPastelPopupViewController::currentViewController() || tray_->isOpen() ||
         isMenuOpen();
}

bool ScreenControls::isMenuOpen() const { return layersButton_->selected() || moreMenu_; }

bool ScreenControls::isColorBarShown() const {
  return Box::currentBox() == colorBar_.get() || Box::isFixedBox(colorBar_.get());
}

void ScreenControls::setMixingPanel(Ref<View> panel) {
  mixingPanel_ = std::move(panel);
  if (!mixingPanel_) return;
  interface_->insertSubviewAtIndex(mixingPanel_, 0);
  mixingPanel_->setAlpha(hidden_ ? 0 : 1);
  mixingPanel_->setHidden(guideBars_->hidden());
  layOut(false);
}

void ScreenControls::setOriginal(Ref<View> picture) {
  if (original_) original_->removeFromSuperview();
  original_ = std::move(picture);
  if (!original_) return;
  interface_->insertSubviewAtIndex(original_, 0);
  original_->setAlpha(hidden_ ? 0 : 1);
  layOut(false);
}

void ScreenControls::toggleColorBar() {
  if (Box::isFixedBox(colorBar_.get())) return colorBar_->resetBox();
  if (Box::currentBox() == colorBar_.get()) return Box::popCurrentBoxAnimated(true);
  Box::pushBox(colorBar_, *interface_, int(interface_->subviews().size()), colorBar_->updater, true);
}

void ScreenControls::toggleLayers() {
  if (layersButton_->selected()) return closeLayers();
  closeMoreMenu();
  Box::popCurrentBoxAnimated(true);
  tray_->makeRoom();
  showGuideBars();
  QuilloraColorBoxViewController::cancelColorPicker();  // its sheet would cover half of the panel
  View& panel = layers_->view();
  {
    NoAnimation none;
    interface_->addSubview(layers_->viewRef());
    layOut(false);
    panel.setAlpha(0);
  }
  layersButton_->setSelected(true);
  presentOverlay(panel, {.cancel = [this] { closeLayers(); }, .modal = false});
  if (QuilloraInfoSettings::shared().canvasHelp && Engine_GetLayerCount() > 2)
    QuilloraHelpPopup::showHelpForKey(kLayersHelp, 3, [&](qint64) {
      const QString text = tr("Long press a layer to move or merge it");
      if (phoneDock_) {              // there is no room beside the panel, and its rows stay free
        constexpr double kBox = 76;  // of two lines
        const double room = interface_->height() - panel.convertRectToView(layers_->panel().frame(), nullptr).bottom();
        QuilloraHelpPopup::showArrowBoxHelpForKey(kLayersHelp, layers_->panel(), *interface_, Arrow::Top,
                                                  {0, std::min(0., room - kBox)}, text);
      } else {
        QuilloraHelpPopup::showArrowBoxHelpForKey(kLayersHelp, panel, Arrow::Right, {-4, 0}, text,
                                                  helpActionForHint(kLayersHelp, "help.layers"));
      }
    });
  animate({.seconds = kPanelFade, .touches = true}, [&] { panel.setAlpha(1); });
}

void ScreenControls::closeLayers() {
  if (!layersButton_->selected()) return;
  layersButton_->setSelected(false);
  showGuideBars();
  withdrawOverlay(layers_->view());
  QuilloraHelpPopup::dismissHelpForKey(kLayersHelp, true);
  animate(
      {.seconds = kPanelFade}, [&] { layers_->view().setAlpha(0); },
      [self = Weak<ScreenControls>(this)] {
        if (self && !self->layersButton_->selected()) self->layers_->view().removeFromSuperview();
      });
}

void ScreenControls::toggleMoreMenu(const MenuRows& rows) {
  if (moreMenu_) return closeMoreMenu();
  popAllBoxAndMenu(true);
  QuilloraColorBoxViewController::cancelColorPicker();
  {
    NoAnimation none;
    moreMenu_ = make<MoreMenu>(rows, [this] { closeMoreMenu(); });
    interface_->addSubview(moreMenu_);
    layOut(false);
    moreMenu_->setAlpha(0);
  }
  presentOverlay(*moreMenu_, {.cancel = [this] { closeMoreMenu(); }, .modal = false});
  moreButton_->setSelected(true);
  animate({.seconds = kPanelFade, .touches = true}, [&] { moreMenu_->setAlpha(1); });
}

void ScreenControls::closeMoreMenu() {
  const Ref<MoreMenu> menu = std::exchange(moreMenu_, nullptr);
  if (!menu) return;
  moreButton_->setSelected(false);
  showGuideBars();
  menu->setUserInteractionEnabled(false);
  withdrawOverlay(*menu);
  animate(
      {.seconds = kPanelFade}, [&] { menu->setAlpha(0); }, [menu] { menu->removeFromSuperview(); });
}

// --- Out of the way ----------------------------------------------------------------------------------------------

void ScreenControls::hideAll() {
  // A finger that dragged the bar has decided already; otherwise the button toggles.
  const bool dragged = paletteView_->animationState() == QuilloraPaletteView::Released;
  setHidden(dragged ? paletteView_->requiredState() == QuilloraPaletteView::Hidden : !hidden_);
  if (hidden_) QuilloraColorBoxViewController::cancelColorPicker();
  // Whoever asks for nothing but the drawing gets no hints either. A swipe may be a slip, and needs its hint.
  if (hidden_ && !dragged) DrawingPimmButton::enableZenMode();
}

void ScreenControls::setHidden(bool hidden) {
  hidden_ = hidden;
  steppedAside_ = false;
  if (hidden) popAllBoxAndMenu(true);
  if (hidden)
    paletteView_->hide();
  else
    paletteView_->show();
  hideAllButton_->setImage(imageNamed(hidden ? "bt.show" : "bt.hide"));
  animate({.touches = true}, [&] {
    for (auto& button : {undoButton_, redoButton_, galleryButton_, layersButton_, moreButton_, stylusButton_})
      button->setAlpha(hidden ? 0 : 1);
    for (const auto& panel : {mixingPanel_, original_})
      if (panel) panel->setAlpha(hidden ? 0 : 1);
    if (phoneDock_) phoneDock_->setAlpha(hidden ? 0 : 1);
    if (Box::isFixedBox(colorBar_.get())) colorBar_->view().setAlpha(hidden ? 0 : 1);
  });
  showGuideBars();
  if (!hidden) updateUndoRedoDisplay(Engine_CanRedo());
}

void ScreenControls::paletteViewDidBecomeVisible(QuilloraPaletteView&) {
  if (DrawingPimmButton::isZenModeEnabled()) DrawingPimmButton::disableZenMode();
}

void ScreenControls::setPlacing(bool placing) {
  if (placing) {
    popAllBoxAndMenu(false);
    QuilloraColorBoxViewController::cancelColorPicker();
  }
  interface_->setHidden(placing);
}

void ScreenControls::stepAside() {
  if (hidden_) return;
  setHidden(true);
  steppedAside_ = true;
}

void ScreenControls::stepBack() {
  if (steppedAside_) setHidden(false);
}
