#include "kit/controls/fields.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMouseEvent>

#include "kit/overlay.h"
#include "services/app.h"

namespace {
constexpr double kPadding = 10, kUsualWidth = 200, kUsualHeight = 36, kCorner = 8;
constexpr double kBlink = 0.5;                              // seconds
constexpr double kCaretWidth = 1.5, kCaretHeight = 4. / 3;  // points; font sizes
constexpr double kEditorMargin = 2;                         // on both sides of the toolkit's editor

// Those that a tap would reach: not what lies behind a card.
void collectFields(View& view, View& root, QList<TextField*>& fields) {
  if (auto* field = dynamic_cast<TextField*>(&view)) {
    View* hit = root.hitTest(field->convertPointToView(field->bounds().center(), &root));
    if (field->enabled() && hit && hit->isDescendantOfView(field)) fields << field;
  }
  for (const Ref<View>& subview : view.subviews()) collectFields(*subview, root, fields);
}
}  // namespace

void TextField::edited() {
  QString next = editor_->text();
  for (QChar& letter : next)
    if (letter == '\n' || letter == '\r') letter = ' ';  // as the editor shows what was pasted
  const QString now = accepted_;
  const qsizetype shorter = std::min(next.size(), now.size());
  qsizetype start = 0, same = 0;
  while (start < shorter && next[start] == now[start]) ++start;
  while (same < shorter - start && next[next.size() - 1 - same] == now[now.size() - 1 - same]) ++same;
  const int length = int(now.size() - start - same);
  const QString replacement = next.mid(start, next.size() - start - same);
  if (!delegate->textFieldShouldChangeCharactersInRange(*this, int(start), length, replacement)) {
    editor_->setText(now);
    editor_->setCursorPosition(int(start) + length);
    return;
  }
  accepted_ = next;
  sendActions(EditingChanged);
}

TextField::TextField(QRectF frame) : Control(frame), editor_(std::make_unique<QLineEdit>()) {
  setBackgroundColor(app().bundle.color("well"));
  setCornerRadius(kCorner);
  editor_->setAttribute(Qt::WA_DontShowOnScreen);
  editor_->setFrame(false);
  editor_->setTextMargins(0, 0, 0, 0);
  QPalette palette = editor_->palette();
  palette.setColor(QPalette::Base, Qt::transparent);
  palette.setColor(QPalette::Window, Qt::transparent);
  palette.setColor(QPalette::Text, app().bundle.color("ink"));
  palette.setColor(QPalette::PlaceholderText, app().bundle.color("quiet"));
  palette.setColor(QPalette::Highlight, app().bundle.color("accent").lighter(170));
  palette.setColor(QPalette::HighlightedText, app().bundle.color("ink"));
  editor_->setPalette(palette);
  setFont(systemFont(15));
  QObject::connect(editor_.get(), &QLineEdit::textEdited, [this] { edited(); });
}

TextField::~TextField() = default;

QString TextField::text() const { return accepted_; }

void TextField::setText(const QString& text) {
  accepted_ = text;
  editor_->setText(text);
  if (!editing_) editor_->home(false);  // of a long text the beginning shows
  setNeedsDisplay();
}

QString TextField::placeholder() const { return editor_->placeholderText(); }

void TextField::setPlaceholder(const QString& placeholder) {
  editor_->setPlaceholderText(placeholder);
  setNeedsDisplay();
}

void TextField::setSecure(bool secure) {
  editor_->setEchoMode(secure ? QLineEdit::Password : QLineEdit::Normal);
  setNeedsDisplay();
}

void TextField::setFont(const QFont& font) {
  editor_->setFont(font);
  setNeedsDisplay();
}

void TextField::setTextColor(const QColor& color) {
  QPalette palette = editor_->palette();
  palette.setColor(QPalette::Text, color);
  editor_->setPalette(palette);
  setNeedsDisplay();
}

void TextField::setAlignment(Qt::Alignment alignment) {
  editor_->setAlignment(alignment);
  setNeedsDisplay();
}

void TextField::selectAll() {
  editor_->selectAll();
  setNeedsDisplay();
}

bool TextField::isAllSelected() const { return !accepted_.isEmpty() && editor_->selectionLength() == accepted_.size(); }

bool TextField::becomeFirstResponder() {
  if (editing_) return true;
  if (!window() || !enabled() || !delegate->textFieldShouldBeginEditing(*this)) return false;
  if (auto* other = dynamic_cast<TextField*>(window()->textInput())) other->resignFirstResponder();
  editing_ = true;
  editor_->end(false);
  typesIn_ = window();
  typesIn_->setTextInput(Weak<TextInput>(this));
  editor_->show();  // never on the screen; without it the editor takes no keys
  showCaret();
  delegate->textFieldDidBeginEditing(*this);
  sendActions(EditingBegan);
  return true;
}

void TextField::resignFirstResponder() {
  if (!std::exchange(editing_, false)) return;
  loop().cancel(this, "caret");
  if (typesIn_ && typesIn_->textInput() == this) typesIn_->setTextInput(nullptr);
  editor_->home(false);
  editor_->hide();
  setNeedsDisplay();
  delegate->textFieldDidEndEditing(*this);
  sendActions(EditingEnded);
}

void TextField::goToNeighbour(bool next) {
  if (!window()) return;
  QList<TextField*> fields;
  collectFields(window()->root(), window()->root(), fields);
  const qsizetype own = fields.indexOf(this), count = fields.size();
  if (own < 0 || count < 2) return;
  TextField& neighbour = *fields[(own + (next ? 1 : count - 1)) % count];
  if (neighbour.becomeFirstResponder()) neighbour.selectAll();
}

void TextField::showCaret() {
  caret_ = true;
  loop().every(kBlink, this, "caret", [this] {
    caret_ = !caret_;
    setNeedsDisplay();
  });
  setNeedsDisplay();
}

void TextField::didMoveToWindow() {
  if (!window()) resignFirstResponder();
}

void TextField::accept() {
  if (!delegate->textFieldShouldReturn(*this)) return;
  resignFirstResponder();
  confirmOverlayOf(*this);
}

void TextField::cancel() {
  delegate->textFieldWillCancel(*this);
  resignFirstResponder();
}

bool TextField::textEvent(QEvent& event) {
  const Ref<Object> self = weak_from_this().lock();  // the return key may close the form
  const auto* press = event.type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(&event) : nullptr;
  const int key = press ? press->key() : 0;
  const bool returns = key == Qt::Key_Return || key == Qt::Key_Enter;
  if (returns || key == Qt::Key_Escape) {
    if (!press->isAutoRepeat()) returns ? accept() : cancel();  // a held key was meant for the question before
    return true;
  }
  if (key == Qt::Key_Tab || key == Qt::Key_Backtab) {
    goToNeighbour(key == Qt::Key_Tab);
    return true;
  }
  QCoreApplication::sendEvent(editor_.get(), &event);
  if (editing_) showCaret();
  if (window()) window()->textInputChanged();
  return event.isAccepted();
}

QVariant TextField::textQuery(Qt::InputMethodQuery query) {
  QVariant answer = editor_->inputMethodQuery(query);
  if (answer.typeId() != QMetaType::QRect && answer.typeId() != QMetaType::QRectF) return answer;
  return convertRectToView(answer.toRectF().translated(editorFrame().topLeft()), nullptr);
}

QRectF TextField::editorFrame() const { return bounds().adjusted(kPadding, 0, -kPadding, 0); }

void TextField::stateChanged() {
  setAlpha(enabled() ? 1 : 0.35);
  setNeedsDisplay();
}

void TextField::press(const Touch& touch, int type) {
  const QPointF point = touch.locationInView(this) - editorFrame().topLeft();
  const auto button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
  const auto buttons = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
  QMouseEvent event(QEvent::Type(type), point, point, button, buttons, Qt::NoModifier);
  QCoreApplication::sendEvent(editor_.get(), &event);
  showCaret();
}

bool TextField::beginTracking(Touch& touch) {
  if (!becomeFirstResponder()) return false;
  typesIn_->composingEnds();  // before the caret moves
  editor_->resize(editorFrame().size().toSize());
  press(touch, touch.tapCount() == 2 ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress);
  return true;
}

bool TextField::continueTracking(Touch& touch) {
  press(touch, QEvent::MouseMove);
  return true;
}

void TextField::endTracking(Touch& touch) { press(touch, QEvent::MouseButtonRelease); }

void TextField::drawRect(QPainter& painter) {
  const QRectF frame = editorFrame();
  editor_->resize(frame.size().toSize());
  painter.translate(frame.topLeft());
  const QRectF line = QRectF({}, frame.size()).adjusted(kEditorMargin, 0, -kEditorMargin, 0);
  const StyledText shown = editor_->displayText();
  const TextLook look{.font = editor_->font(), .color = editor_->palette().color(QPalette::Text)};
  if (!editing_ && measure(shown, look).width() > line.width()) return drawText(painter, shown, look, line);
  editor_->render(&painter, {}, {}, QWidget::RenderFlags());  // at the painter's scale, not copied from a picture
  // The editor inverts what lies below its own caret, which can't be seen on a transparent ground.
  if (!editing_ || !caret_ || editor_->hasSelectedText()) return;
  const QPointF at = editor_->inputMethodQuery(Qt::ImCursorRectangle).toRectF().center();
  const double tall = kCaretHeight * editor_->font().pixelSize();
  painter.fillRect(QRectF(at.x(), at.y() - tall / 2, kCaretWidth, tall), app().bundle.color("accent"));
}

QSizeF TextField::sizeThatFits(QSizeF limit) const { return {std::min(limit.width(), kUsualWidth), kUsualHeight}; }

bool editNext(const QList<Ref<TextField>>& fields, const TextField& field) {
  const auto next = std::ranges::find(fields, &field, &Ref<TextField>::get) + 1;
  if (next >= fields.end() || !(*next)->becomeFirstResponder()) return false;
  (*next)->selectAll();
  return true;
}
