#pragma once
// Text of many lines that scrolls: to read, or to write. As in TextField, a hidden editor of the toolkit does the
// typing, and the view paints its document.

#include "kit/controls/scroll.h"
#include "kit/window/window.h"

class QTextEdit;

class TextView : public ScrollView, public TextInput {
 public:
  explicit TextView(QRectF frame = {});
  ~TextView() override;

  QString text() const;
  void setText(const QString& text);  // plain
  QString placeholder() const { return placeholder_; }
  void setPlaceholder(const QString& placeholder);
  void setFont(const QFont& font);
  void setTextColor(const QColor& color);
  void setAlignment(Qt::Alignment alignment);

  bool editable() const;
  void setEditable(bool editable);  // it then looks like a field
  bool selectable = false;          // a text to read can be selected and copied; an editable one always can

  bool isEditing() const { return editing_; }
  bool becomeFirstResponder();
  void resignFirstResponder();
  Signal<> didBeginEditing, didChange, didEndEditing;  // `didChange`: by the user

  bool textEvent(QEvent& event) override;
  QVariant textQuery(Qt::InputMethodQuery query) override;
  void layoutSubviews() override;
  QSizeF sizeThatFits(QSizeF limit) const override;
  void didMoveToWindow() override;
  bool touchesShouldCancelInContentView(View*) override { return !editing_; }

 private:
  class Page;
  void paintPage(QPainter& painter);
  void moveCursor(QPointF point, bool selects);
  void showCaret();  // and let it blink from now on
  void contentChanged();
  QRectF caretFrame() const;

  std::unique_ptr<QTextEdit> editor_;
  Ref<View> page_;  // as high as the text
  QString placeholder_;
  QColor color_;
  Weak<Window> typesIn_;
  bool editing_ = false, caret_ = false;
};
