#pragma once
// Text that the user types. A hidden editor of the toolkit does the typing, input methods and the clipboard; the view
// paints it, so that turning, fading and order hold.

#include "kit/controls/control.h"
#include "kit/window/window.h"

class QLineEdit;
class TextField;

struct TextFieldDelegate {
  virtual ~TextFieldDelegate() = default;
  virtual bool textFieldShouldBeginEditing(TextField&) { return true; }
  virtual void textFieldDidBeginEditing(TextField&) {}
  virtual void textFieldDidEndEditing(TextField&) {}
  // `length` characters from `start` are about to be replaced.
  virtual bool textFieldShouldChangeCharactersInRange(TextField&, int start, int length, const QString& replacement) {
    return true;
  }
  // By Return, which ends editing and then is the OK of the card around. False: the delegate had another use for it.
  virtual bool textFieldShouldReturn(TextField&) { return true; }
  virtual void textFieldWillCancel(TextField&) {}  // by Escape, which ends editing in any case
};

class TextField : public Control, public TextInput {
 public:
  explicit TextField(QRectF frame = {});
  ~TextField() override;

  QString text() const;
  void setText(const QString& text);
  QString placeholder() const;
  void setPlaceholder(const QString& placeholder);
  void setSecure(bool secure);  // shows dots
  void setFont(const QFont& font);
  void setTextColor(const QColor& color);
  void setAlignment(Qt::Alignment alignment);
  void selectAll();
  bool isAllSelected() const;
  Delegate<TextFieldDelegate> delegate;

  bool isEditing() const { return editing_; }
  bool becomeFirstResponder();  // starts editing; answers whether it may
  void resignFirstResponder();

  bool textEvent(QEvent& event) override;
  QVariant textQuery(Qt::InputMethodQuery query) override;
  void drawRect(QPainter& painter) override;
  QSizeF sizeThatFits(QSizeF limit) const override;
  void didMoveToWindow() override;

 protected:
  void stateChanged() override;
  bool beginTracking(Touch& touch) override;
  bool continueTracking(Touch& touch) override;
  void endTracking(Touch& touch) override;

 private:
  void edited();
  void accept();
  void cancel();
  void goToNeighbour(bool next);
  void showCaret();  // and let it blink from now on
  void press(const Touch& touch, int type);
  QRectF editorFrame() const;
  std::unique_ptr<QLineEdit> editor_;
  QString accepted_;  // by the delegate
  Weak<Window> typesIn_;
  bool editing_ = false, caret_ = false;
};

// Goes on to the field after this one. False: it is the last.
bool editNext(const QList<Ref<TextField>>& fields, const TextField& field);
