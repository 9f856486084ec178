#include "ui/gallery/desk_toolbar.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/common/look.h"

namespace {
constexpr double kButton = 50, kPitch = 62, kHeight = 64;

struct ActionLook {
  int action;
  const char* icon;
};
constexpr ActionLook kActions[] = {{QuilloraDeskToolbarController::Delete, "fm.trash.off"},
                                   {QuilloraDeskToolbarController::Move, "fm.bt.move"},
                                   {QuilloraDeskToolbarController::Hide, "fm.bt.hide"}};

Ref<DrawingPimmButton> textButton(const QString& title, QRectF frame, bool goesOn) {
  auto button = makeTextButton(title, frame, Qt::AlignCenter, goesOn);
  button->setBackgroundColor(QColor(255, 255, 255, 128));
  button->setCornerRadius(23);
  return button;
}
}  // namespace

void QuilloraDeskToolbarController::loadView() {
  const QSizeF screen = app().device.screen;
  auto root = make<PassThrough>(QRectF(0, screen.height() - kHeight, screen.width(), kHeight));
  row_ = make<PassThrough>(root->bounds());
  actionView_ = make<PassThrough>(root->bounds());
  for (const ActionLook& look : kActions) {
    auto button = make<DrawingPimmButton>(QRectF(0, 0, kButton, kButton));
    button->setAddCircle(true);
    button->setImage(imageNamed(look.icon));
    button->setAlpha(0);
    button->on(Control::UpInside, this, "action", [this, action = look.action] { startAction(action); });
    row_->addSubview(button);
    buttons_[look.action] = button;
  }
  const double middle = screen.width() / 2;
  title_ = make<Label>(QRectF(middle - 200, -24, 400, 20));
  title_->setAlignment(Qt::AlignCenter);
  title_->setFont(systemFont(13));
  title_->setTextColor(app().bundle.color("quiet.table"));
  auto cancel = textButton(tr("Cancel"), {middle - 128, 2, 120, 46}, false);
  cancel->on(Control::UpInside, this, "cancel", [this] { cancelCurrentAction(); });
  actionButton_ = textButton({}, {middle + 8, 2, 120, 46}, true);
  actionButton_->on(Control::UpInside, this, "execute", [this] { executeAction(); });
  backButton_ = textButton(tr("Cancel"), {middle - 60, 2, 120, 46}, false);
  backButton_->setHidden(true);
  backButton_->on(Control::UpInside, this, "back", [this] { delegate->multiSelectingDidCancelAction(*this); });
  for (const Ref<View>& view : QList<Ref<View>>{title_, cancel, actionButton_}) actionView_->addSubview(view);
  for (const Ref<View>& view : QList<Ref<View>>{row_, actionView_, backButton_}) root->addSubview(view);
  actionView_->setAlpha(0);
  actionView_->setUserInteractionEnabled(false);
  setView(root);
}

DrawingPimmButton* QuilloraDeskToolbarController::buttonFor(int action) const {
  const auto found = buttons_.find(action);
  return found == buttons_.end() ? nullptr : found->second.get();
}

QPointF QuilloraDeskToolbarController::placeOf(int action, int mask) const {
  int count = 0, before = 0;
  for (const ActionLook& look : kActions) {
    if (look.action == action) before = count;
    count += (mask & look.action) != 0;
  }
  return {row_->width() / 2 + (before - (count - 1) / 2.0) * kPitch, kButton / 2};
}

void QuilloraDeskToolbarController::showActionTypesWithPercentage(int from, int to, double percent) {
  view();
  for (auto& [action, button] : buttons_) {
    const bool was = from & action, will = to & action;
    const QPointF start = placeOf(action, was ? from : to), end = placeOf(action, will ? to : from);
    button->setCenter(start + (end - start) * percent);
    button->setAlpha((was ? 1 - percent : 0) + (will ? percent : 0));
  }
  shown_ = percent < 0.5 ? from : to;
}

void QuilloraDeskToolbarController::showActionTypesAnimated(int mask, bool animated) {
  const int before = std::exchange(shown_, mask);
  showActionTypesWithPercentage(before, mask, 0);
  auto show = [&] { showActionTypesWithPercentage(before, mask, 1); };
  animated ? animate({.touches = true}, show) : show();
}

void QuilloraDeskToolbarController::startAction(int action) {
  if (!delegate->multiSelectingShouldActivateActionType(*this, action)) return;
  if (action == Hide) return delegate->multiSelectingExecuteActionType(*this, action, {});
  if (!twoStepsActionEnabled) return;
  showActionType(action);
}

QString QuilloraDeskToolbarController::titleForActionType(int action) {
  return action == Delete ? tr("Delete") : action == Move ? tr("Move") : QString();
}

void QuilloraDeskToolbarController::showActionType(int action) {
  actionButton_->setTitle(titleForActionType(action));
  actionType_ = action;
  activateSelection(true);
  actionView_->setUserInteractionEnabled(true);
  row_->setUserInteractionEnabled(false);
  animate({.curve = Curve::EaseIn}, [this] {
    actionView_->setAlpha(1);
    row_->setAlpha(0);
  });
}

void QuilloraDeskToolbarController::activateSelection(bool active) {
  selectionActive_ = active;
  delegate->multiSelectingDidActivate(*this, active);
  selectedItems.clear();
  selectionDidChange();
}

void QuilloraDeskToolbarController::selectionDidChange() {
  const int count = int(selectedItems.size());
  title_->setText(count == 0 ? tr("Tap the drawings") : count == 1 ? tr("1 drawing") : tr("%1 drawings").arg(count));
  actionButton_->setEnabled(count > 0);
  actionButton_->setAlpha(count > 0 ? 1 : 0.35);
}

void QuilloraDeskToolbarController::executeAction() {
  delegate->multiSelectingExecuteActionType(*this, actionType_,
                                            [self = Weak<QuilloraDeskToolbarController>(this)](bool done) {
                                              if (self && done) self->hideActionViewAnimated();
                                            });
}

void QuilloraDeskToolbarController::cancelCurrentAction() { hideActionViewAnimated(); }

void QuilloraDeskToolbarController::hideActionViewAnimated() {
  activateSelection(false);
  actionView_->setUserInteractionEnabled(false);
  row_->setUserInteractionEnabled(true);
  animate({.curve = Curve::EaseOut}, [this] {
    actionView_->setAlpha(0);
    row_->setAlpha(1);
  });
}

void QuilloraDeskToolbarController::setUserInteractionEnabled(bool enabled) {
  row_->setHidden(!enabled);
  actionView_->setHidden(!enabled);
  backButton_->setHidden(enabled);
}
