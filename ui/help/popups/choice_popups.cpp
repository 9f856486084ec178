#include "ui/help/popups/choice_popups.h"

#include "services/app.h"
#include "ui/common/look.h"

namespace {

constexpr double kWidest = 380, kInset = 16, kSwitchRowHeight = 75, kImageColumn = 48, kTitleHeight = 22;
constexpr double kOptionsHeight = 156, kOptionsHead = 56, kOptionHeight = 44, kChosenEdge = 3;

double widthWithin(double margins) { return std::min(kWidest, app().device.screen.width() - margins); }

template <class Content>
Ref<Content> present(Ref<Content> content, QRectF frame, View& view) {
  const auto popover = make<Popover>(content);
  content->popover = popover;
  popover->presentFromRect(frame, view, ArrowUp | ArrowDown);
  return content;
}

}  // namespace

SwitchRow::SwitchRow(QRectF frame, const SwitchChoice& choice)
    : View(frame),
      popupSwitch(make<Switch>()),
      popupTitle(make<Label>()),
      popupTextContent(make<Label>()),
      imageView_(make<ImageView>(QRectF(4, 0, 44, frame.height()))),
      onImage_(choice.onImage),
      offImage_(choice.offImage) {
  popupTitle->setLook({.font = systemFont(17, 600), .minimumScale = 0.7});
  popupTitle->setText(choice.title);
  popupTextContent->setLook({.font = systemFont(13), .color = colorNamed("quiet"), .lines = 2, .minimumScale = 0.8});
  popupTextContent->setText(choice.content);
  imageView_->setContentMode(Fill::Center);
  imageView_->setTintColor(colorNamed("ink"));
  for (const Ref<View>& view : QList<Ref<View>>{imageView_, popupTitle, popupTextContent, popupSwitch})
    addSubview(view);
  setOn(choice.value);
}

void SwitchRow::setOn(bool on, bool animated) {
  popupSwitch->setOn(on, animated);
  showImage();
}

void SwitchRow::showImage() { imageView_->setImage(popupSwitch->on() ? onImage_ : offImage_); }

void SwitchRow::setSwitchHidden(bool hidden) {
  popupSwitch->setHidden(hidden);
  setNeedsLayout();
}

void SwitchRow::layoutSubviews() {
  popupSwitch->setCenter({width() - kInset - popupSwitch->width() / 2, height() / 2});
  const double left = onImage_.isNull() && offImage_.isNull() ? kInset : kImageColumn;
  const double right = popupSwitch->hidden() ? width() - kInset : popupSwitch->frame().left() - 8;
  const double textHeight = popupTextContent->sizeThatFits({right - left, height()}).height();
  const double top = std::round((height() - kTitleHeight - textHeight) / 2);
  popupTitle->setFrame({left, top, right - left, kTitleHeight});
  popupTextContent->setFrame({left, top + kTitleHeight, right - left, textHeight});
}

QuilloraHelpPopupSwitchView::QuilloraHelpPopupSwitchView(const SwitchChoice& first,
                                                         const std::optional<SwitchChoice>& second)
    : View({0, 0, widthWithin(second ? 40 : 20), kSwitchRowHeight * (second ? 2 : 1)}) {
  row = addRow(first, 0);
  if (!second) return;
  accessoryRow = addRow(*second, kSwitchRowHeight);
  addSubview(makeHairline({kInset, kSwitchRowHeight, width() - 2 * kInset, 1}));
}

Ref<SwitchRow> QuilloraHelpPopupSwitchView::addRow(const SwitchChoice& choice, double y) {
  auto added = make<SwitchRow>(QRectF(0, y, width(), kSwitchRowHeight), choice);
  added->popupSwitch->on(Control::ValueChanged, this, "onSwitchChange",
                         [this, changed = added.get(), handler = choice.handler] {
                           changed->showImage();
                           if (handler && handler(*this, *changed->popupSwitch) && popover) popover->dismiss();
                         });
  addSubview(added);
  return added;
}

QuilloraHelpPopupTwoLinesView::QuilloraHelpPopupTwoLinesView(const QString& title, const QString& option0,
                                                             const QString& option1, int value, Handler action0,
                                                             Handler action1)
    : View({0, 0, widthWithin(40), kOptionsHeight}) {
  addSubview(makeTitle(title, {kInset, 0, width() - 2 * kInset, kOptionsHead}));
  addOption(0, option0, value == 0, std::move(action0));
  addOption(1, option1, value != 0, std::move(action1));
}

void QuilloraHelpPopupTwoLinesView::addOption(int index, const QString& title, bool chosen, Handler action) {
  auto option = makeTextButton(title, {0, kOptionsHead + index * kOptionHeight, width(), kOptionHeight},
                               Qt::AlignLeft | Qt::AlignVCenter);
  option->contentInsets = {kInset, 0, kInset, 0};
  option->on(Control::UpInside, this, "onAction", [this, action = std::move(action)] {
    if (action && action() && popover) popover->dismiss();
  });
  addSubview(option);
  if (!chosen) return;
  option->setBackgroundColor(colorNamed("blush"));
  auto edge = make<View>(QRectF(0, 0, kChosenEdge, kOptionHeight));
  edge->setBackgroundColor(colorNamed("accent"));
  edge->setUserInteractionEnabled(false);
  option->addSubview(edge);
}

Ref<QuilloraHelpPopupSwitchView> showSwitchPopup(QRectF frame, View& view, const SwitchChoice& first,
                                                 const std::optional<SwitchChoice>& second) {
  return present(make<QuilloraHelpPopupSwitchView>(first, second), frame, view);
}

Ref<QuilloraHelpPopupTwoLinesView> showTwoLinesPopup(QRectF frame, View& view, const QString& title,
                                                     const QString& option0, const QString& option1, int value,
                                                     QuilloraHelpPopupTwoLinesView::Handler action0,
                                                     QuilloraHelpPopupTwoLinesView::Handler action1) {
  return present(
      make<QuilloraHelpPopupTwoLinesView>(title, option0, option1, value, std::move(action0), std::move(action1)),
      frame, view);
}
