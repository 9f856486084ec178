#include "ui/common/widgets/dialog_views.h"

#include "kit/layout.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/common/widgets/html_view.h"

namespace {

constexpr double kMargin = 16, kIconSide = 24, kCloseSide = 40, kCheckSide = 22;
constexpr double kTallestText = 320;

template <class T>
Ref<T> add(View& superview, Ref<T> view, DialogTag tag, int autoresizing) {
  view->setTag(tag);
  view->setAutoresizingMask(autoresizing);
  superview.addSubview(view);
  return view;
}

void addButtons(View& panel, double top) {
  constexpr double kHalf = kDialogWidth / 2;
  add(panel, makeTextButton(tr("Cancel"), {0, top, kHalf, kDialogButtonHeight}, Qt::AlignCenter), DialogCancel,
      FlexibleTop)
      ->titleLabel()
      .setFont(systemFont(18));
  add(panel, makeTextButton(tr("OK"), {kHalf, top, kHalf, kDialogButtonHeight}, Qt::AlignCenter, true), DialogOk,
      FlexibleTop)
      ->titleLabel()
      .setFont(systemFont(18, 600));
  add(panel, makeHairline({0, top, kDialogWidth, 1}), DialogLineAboveButtons, FlexibleTop);
  add(panel, makeHairline({kHalf, top, 1, kDialogButtonHeight}), DialogLineBetweenButtons, FlexibleTop);
}

Ref<Button> makeCloseButton(bool isDark) {
  auto close = make<Button>(QRectF(kDialogWidth - kCloseSide, 0, kCloseSide, kCloseSide));
  close->setTitle("×");
  close->titleLabel().setFont(systemFont(22));
  close->setTitleColor(colorNamed(isDark ? "panel" : "quiet"));
  return close;
}

}  // namespace

Ref<View> makeDialogView(const QString& html, bool isDark) {
  auto text = make<HtmlView>();
  text->contentInsets = {28, 22, 28, 16 + kDialogRowsReachUp};
  text->loadHTMLString(html);
  const double height = std::min(kTallestText, std::ceil(text->sizeThatFits({kDialogWidth, kTallestText}).height()));
  text->setFrame({0, 0, kDialogWidth, height});

  auto panel = make<View>(QRectF(0, 0, kDialogWidth, height + kDialogButtonHeight));
  dressPanel(*panel);
  if (isDark) panel->setBackgroundColor(colorNamed("ink"));
  panel->setClipsToBounds(true);
  panel->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  const QRectF below(0, height - kDialogRowsReachUp, kDialogWidth, kDialogRowsReachUp + kDialogButtonHeight);
  add(*panel, make<View>(below), DialogGround, FlexibleHeight)->setBackgroundColor(Qt::white);
  auto container = add(*panel, make<View>(text->frame()), DialogContainer, FlexibleHeight);
  add(*container, text, DialogWebView, 0);
  addButtons(*panel, height);
  add(*panel, makeCloseButton(isDark), DialogClose, 0);

  auto root = make<View>(QRectF({}, app().device.screen));
  auto background = make<Control>(root->bounds());
  background->setBackgroundColor(colorNamed("tracing"));
  root->setAutoresizingMask(kFills);
  background->setAutoresizingMask(kFills);
  panel->setAutoresizingMask(kStaysCentered);
  root->addSubview(background);
  panel->setCenter(root->bounds().center());
  root->addSubview(panel);
  return root;
}

Ref<Button> makeDialogButtonRow(const Image& image, const QString& title) {
  auto row = make<DrawingPimmButton>(QRectF(0, 0, kDialogWidth, kDialogRowHeight));
  row->contentAlignment = Qt::AlignLeft | Qt::AlignVCenter;
  row->contentInsets = {kMargin, 0, kMargin + kCheckSide, 0};
  row->setImage(image);
  row->setTitle(title);
  row->setTitleColor(Qt::black);
  row->titleLabel().setFont(systemFont(17));
  return row;
}

Ref<ImageView> makeDialogCheckMark(const View& row) {
  const QSizeF size(kCheckSide, kCheckSide);
  auto mark = make<ImageView>(QRectF({row.width() - kCheckSide - kMargin, (row.height() - kCheckSide) / 2}, size));
  mark->setTag(code("chec"));
  mark->setHighlightedImage(imageNamed("selected.checkmark.red.disk", size));
  mark->setImage(drawImage(size, app().device.scale, [&](QPainter& painter) {
    painter.setPen(QPen(colorNamed("track"), 1.5));
    painter.drawEllipse(QRectF({}, size).adjusted(2, 2, -2, -2));
  }));
  return mark;
}

DialogFieldRow makeDialogFieldRow(const Image& icon, const QString& text, const QString& placeholder) {
  auto row = make<View>(QRectF(0, 0, kDialogWidth, kDialogRowHeight));
  auto iconView = make<ImageView>(QRectF(kMargin, (kDialogRowHeight - kIconSide) / 2, kIconSide, kIconSide));
  iconView->setContentMode(Fill::AspectFit);
  iconView->setImage(icon);
  row->addSubview(iconView);

  const double left = icon.isNull() ? kMargin : kMargin + kIconSide + 8;
  auto field = make<TextField>(QRectF(left, 0, kDialogWidth - left - kMargin, kDialogRowHeight));
  field->setText(text);
  field->setPlaceholder(placeholder);
  field->setTextColor(Qt::black);
  field->setFont(systemFont(17));
  row->addSubview(field);
  return {row, field};
}
