#include "ui/common/widgets/dialog.h"

#include "kit/animate.h"
#include "kit/controls/above_keyboard.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/common/widgets/dialog_views.h"

namespace {

constexpr double kSeconds = 0.25;
constexpr int kTagFactor = 16;  // keeps the callers' tags apart from the fixed views'
constexpr int kLongestText = 37;
constexpr double kBelowImage = 6 + kDialogRowsReachUp, kBelowField = 8;

struct DialogOnScreen {
  QList<Ref<QuilloraDialogViewController>> dialogs;
};

bool isDark(DialogStyle style) { return int(style) % 2 == 0; }
bool isField(const View& row) { return !dynamic_cast<const Button*>(&row); }

QString cssOf(DialogAlignment alignment) {
  return QStringList{"left", "center", "right", "justify", "left"}[int(alignment)];
}

}  // namespace

QString QuilloraDialogViewController::HTMLWithTitle(const QString& title, const QString& text, DialogStyle style,
                                                    const QString& alignment, int margin) {
  if (title.isNull() && text.isNull()) return "";
  const auto piece = [&](QString markup, const char* colorOnDark, int weight) {
    if (markup.isNull()) return QString();
    return QString(R"(<div style="font-family: -apple-system, Helvetica; color: %1; font-weight: %2;">%3</div>)")
        .arg(style == DialogStyle::Dark ? colorOnDark : "rgb(0,0,0)", QString::number(weight),
             markup.replace("\n", "<br/>"));
  };
  return QString(R"(<html><body style="background-color: transparent; font-size: 18px; line-height: 21.6px; )"
                 R"(text-align: %1; margin-top: 0px; margin-bottom: 0px; margin-left: %2px; margin-right: 0px;">)"
                 R"(%3</body></html>)")
      .arg(alignment, QString::number(margin), piece(title, "white", 600) + piece(text, "rgb(153,153,153)", 400));
}

QuilloraDialogViewController::QuilloraDialogViewController(const QString& title, const QString& text, DialogStyle style,
                                                           DialogAlignment alignment, int margin)
    : isDark_(isDark(style)) {
  const DialogStyle scheme = isDark_ ? DialogStyle::Dark : DialogStyle::Light;
  setView(makeDialogView(HTMLWithTitle(title, text, scheme, cssOf(alignment), margin), isDark_));
  setupWithStyle(style);
}

void QuilloraDialogViewController::setupWithStyle(DialogStyle style) {
  using enum DialogStyle;
  const bool hasBoth = style == Dark || style == Light;
  const bool hasOk = hasBoth || style == DarkOk || style == LightOk;
  const bool hasCancel = hasBoth || style == DarkCancel || style == LightCancel;
  const bool hasButtons = hasOk || hasCancel;

  auto& background = static_cast<Control&>(*view().subviews()[0]);
  for (Control* control : std::initializer_list<Control*>{&background, &button(DialogCancel), &button(DialogClose)})
    control->on(Control::UpInside, this, "cancel", &QuilloraDialogViewController::cancel);
  button(DialogOk).on(Control::UpInside, this, "ok", &QuilloraDialogViewController::ok);

  background.setUserInteractionEnabled(!hasButtons);
  button(DialogClose).setHidden(hasButtons);
  button(DialogOk).setHidden(!hasOk);
  button(DialogCancel).setHidden(!hasCancel);
  view().viewWithTag(DialogLineAboveButtons)->setHidden(!hasButtons);
  view().viewWithTag(DialogLineBetweenButtons)->setHidden(!hasBoth);
  const QRectF strip = button(DialogCancel).frame() | button(DialogOk).frame();
  if (!hasBoth) button(hasOk ? DialogOk : DialogCancel).setFrame(strip);
  if (hasButtons) return;
  View& container = *view().viewWithTag(DialogContainer);
  const QRectF rows = container.frame();
  growBy(-strip.height());
  container.setFrame(rows);
}

void QuilloraDialogViewController::setCancelText(const QString& text) { button(DialogCancel).setTitle(text); }
void QuilloraDialogViewController::setOKText(const QString& text) { button(DialogOk).setTitle(text); }

// Rows

void QuilloraDialogViewController::growBy(double height) {
  panel().setBounds(panel().bounds().adjusted(0, 0, 0, height));
  panel().layoutIfNeeded();
}

double QuilloraDialogViewController::topOfRows() {
  const View* picture = view().viewWithTag(code("imgv"));
  const double above =
      picture ? picture->frame().bottom() + kBelowImage : view().viewWithTag(DialogWebView)->frame().bottom();
  return above + contentOffset.y();
}

void QuilloraDialogViewController::addRow(const Ref<View>& row) {
  const double gap = !buttons_.isEmpty() && isField(*buttons_.last()) ? kBelowField : 0;
  const double top = buttons_.isEmpty() ? topOfRows() : buttons_.last()->frame().bottom() + gap;
  row->setFrame({{0, top}, row->bounds().size()});
  view().viewWithTag(DialogContainer)->insertSubviewAtIndex(row, 1);
  addLineOnTopOfButton(*row);
  buttons_.append(row);
  growBy(row->height() + gap);
}

// It shows once another row follows. Fields have a ground of their own, and need no line between them.
void QuilloraDialogViewController::addLineOnTopOfButton(const View& row) {
  if (lastLine_) {
    lastLine_->setFrame({0, row.frame().top(), row.width(), 1});
    lastLine_->setHidden(isField(row));
  }
  lastLine_ = make<View>(QRectF(0, row.frame().bottom(), row.width(), 1));
  lastLine_->setBackgroundColor(QColor(219, 219, 219, 77));
  lastLine_->setUserInteractionEnabled(false);
  lastLine_->setHidden(true);
  view().viewWithTag(DialogContainer)->addSubview(lastLine_);
}

void QuilloraDialogViewController::addButtonWithImage(const Image& image, const QString& title, qint64 tag) {
  auto row = makeDialogButtonRow(image, title);
  row->setTag(tag * kTagFactor);
  row->on(Control::UpInside, this, "select", [this, tag] { delegate->dialogDidSelect(*this, tag); });
  addRow(row);
  auto separator = make<ImageView>(QRectF(0, row->frame().top(), row->width(), 1));
  separator->setImage(imageNamed(isDark_ ? "quillora.dark-bg-separator.png" : "quillora.light-bg-separator.png"));
  view().viewWithTag(DialogContainer)->insertSubviewAtIndex(separator, 1);
}

void QuilloraDialogViewController::addSwitchButtonWithImage(const Image& image, const QString& title, qint64 tag,
                                                            bool selected) {
  auto row = makeDialogButtonRow(image, title);
  auto mark = makeDialogCheckMark(*row);
  row->setTag(tag * kTagFactor);
  row->addSubview(mark);
  mark->setHighlighted(selected);
  if (selected) selected_.insert(row.get());
  row->on(Control::UpInside, this, "switchSelect",
          [this, row = row.get(), mark = mark.get(), tag] { switchSelect(*row, *mark, tag); });
  addRow(row);
}

void QuilloraDialogViewController::switchSelect(Button& row, ImageView& mark, qint64 tag) {
  if (selected_.remove(&row)) {
    delegate->dialogDidUnselect(*this, tag);
  } else {
    delegate->dialogDidSelect(*this, tag);
    selected_.insert(&row);
  }
  mark.setHighlighted(selected_.contains(&row));
}

void QuilloraDialogViewController::addTextFieldWithText(const QString& text, const QString& placeholder,
                                                        const Image& icon, qint64 tag) {
  const auto [row, field] = makeDialogFieldRow(icon, text, placeholder);
  field->setTag(tag * kTagFactor);
  field->delegate = this;
  fields_.append(field);
  addRow(row);
}

void QuilloraDialogViewController::addImage(const Image& image) {
  if (!image_.isNull() || image.isNull()) return;
  image_ = image;
  const double height = std::round(kDialogWidth * image.size().height() / image.size().width());
  const double top = view().viewWithTag(DialogWebView)->frame().bottom() - kDialogRowsReachUp;
  auto picture = make<ImageView>(QRectF(0, top, kDialogWidth, std::min(height, kDialogWidth)));
  picture->setTag(code("imgv"));
  picture->setImage(image);
  picture->setContentMode(height > kDialogWidth ? Fill::AspectFill : Fill::Scale);
  picture->setClipsToBounds(true);
  view().viewWithTag(DialogContainer)->addSubview(picture);
  growBy(picture->height() + kBelowImage - kDialogRowsReachUp);
}

// Coming and going

void QuilloraDialogViewController::displayAnimatedAboveView(View& other) {
  app().shared<DialogOnScreen>().dialogs.append(Weak<QuilloraDialogViewController>(this).lock());
  view().setAlpha(0);
  view().setUserInteractionEnabled(true);
  other.addSubview(viewRef());
  stayAboveKeyboard(panel());
  Overlay keys;
  const bool onlyAsksForOk = button(DialogCancel).hidden() && button(DialogClose).hidden();
  keys.cancel = [this, onlyAsksForOk] { onlyAsksForOk ? ok() : cancel(); };
  if (!button(DialogOk).hidden()) keys.confirm = [this] { ok(); };
  presentOverlay(view(), keys);
  animate({.seconds = kSeconds, .touches = true}, [&] { view().setAlpha(1); });
}

void QuilloraDialogViewController::hideAnimatedWithCompletion(
    std::function<void(QuilloraDialogViewController&)> completion) {
  view().setUserInteractionEnabled(false);
  withdrawOverlay(view());
  const auto shield = make<Control>(view().frame());  // takes the second half of a double click
  if (View* host = view().superview()) host->insertSubviewBelowSubview(shield, &view());
  animate(
      {.seconds = kSeconds}, [&] { view().setAlpha(0); },
      [self = Weak<QuilloraDialogViewController>(this).lock(), shield, completion = std::move(completion)] {
        shield->removeFromSuperview();
        self->view().removeFromSuperview();
        app().shared<DialogOnScreen>().dialogs.removeAll(self);
        if (completion) completion(*self);
      });
}

void QuilloraDialogViewController::cancel() { delegate->dialogCancelledByUser(*this); }

void QuilloraDialogViewController::ok() {
  for (const Ref<TextField>& field : fields_) field->resignFirstResponder();
  delegate->dialogAcceptedByUser(*this);
}

// Typing

void QuilloraDialogViewController::textFieldDidEndEditing(TextField& field) {
  delegate->dialogDidEditTextField(*this, field.tag() / kTagFactor, field.text());
}

bool QuilloraDialogViewController::textFieldShouldChangeCharactersInRange(TextField& field, int, int length,
                                                                          const QString& replacement) {
  // A text that was given too long can still be shortened.
  return field.text().size() - length + replacement.size() <= kLongestText || replacement.isEmpty();
}
