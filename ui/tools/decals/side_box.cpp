#include "ui/tools/decals/side_box.h"

#include "services/app.h"
#include "ui/common/dock_frames.h"

namespace {
constexpr double kAboveButton = 271, kAboveUndo = 66;
constexpr double kColorRests = 0.05;  // seconds; a finger on a colour field passes many on its way
}  // namespace

SideBox::SideBox() {
  iPad_frame = {0, 100, BoxPage::kWide, BoxPage::kHeight};
  iPhone_frame = dockFrames().sheet;
  const QPointF below(0, app().device.screen.height());
  animationData = app().device.isPhone() ? BoxAnimation{.openingMovement = below, .closingMovement = below}
                                         : BoxAnimation{.openingMovement = {-512, 0}, .closingMovement = {-570, 0}};
}

void SideBox::pushBox(Ref<SideBox> box, View& host, QPointF position, int index,
                      Delegate<DrawingPimmSettingsUpdater> updater, bool popAnimated) {
  const double lowest = host.height() - kAboveUndo - box->iPad_frame.height();
  box->iPad_frame.moveTo(0, std::min(position.y() - kAboveButton, lowest));
  Box::pushBox(box, host, index, updater, popAnimated);
}

void SideBox::loadView() {
  const bool phone = app().device.isPhone();
  setView(make<View>(phone ? iPhone_frame : iPad_frame));
  dressPanel(view(), TopRightCorner | (phone ? TopLeftCorner : BottomRightCorner));

  auto close = make<Swipe>();  // the way that it leaves; pages that scroll keep their swipes
  close->direction = phone ? Swipe::Down : Swipe::Left;
  close->on(this, "close", [](Gesture&) { popCurrentBoxAnimated(true); });
  auto ground = make<View>(view().bounds());
  ground->setAutoresizingMask(FlexibleWidth);
  ground->addGestureRecognizer(close);
  view().addSubview(ground);
}

void SideBox::needsViewUnload() {
  pages_.clear();
  shown_ = nullptr;
  DrawingPimmWallPaperViewController::needsViewUnload();
}

void SideBox::showPage(const Ref<BoxPage>& page) {
  if (pages_.try_emplace(page).second) view().addSubview(page);
  for (const auto& [other, color] : pages_) other->setHidden(other != page);
  shown_ = page;
  iPad_frame.setWidth(page->width());
  setFrameSize();
  checkForReload();
}

void SideBox::reload() {
  if (isViewLoaded() && view().superview()) loop().after(kColorRests, this, "reload", [this] { checkForReload(); });
}

void SideBox::checkForReload() {
  const QColor color = visibleOnPanel(opaqueColor(toolHost()->color()));
  if (shown_ && std::exchange(pages_[shown_], color) != color) shown_->setColor(color);
}
