#pragma once
// A small card: a title and a text, rows below them, Cancel and OK. It only reports; its delegate hides it.
// Title and text are markup: escape what a user wrote.

#include "kit/controller.h"
#include "kit/controls/fields.h"

class QuilloraDialogViewController;

struct QuilloraDialogViewControllerDelegate {
  virtual ~QuilloraDialogViewControllerDelegate() = default;
  virtual void dialogCancelledByUser(QuilloraDialogViewController&) {}
  virtual void dialogAcceptedByUser(QuilloraDialogViewController&) {}  // after the open field has reported
  virtual void dialogDidSelect(QuilloraDialogViewController&, qint64 /*tag*/) {}
  virtual void dialogDidUnselect(QuilloraDialogViewController&, qint64 /*tag*/) {}
  virtual void dialogDidEditTextField(QuilloraDialogViewController&, qint64 /*tag*/, const QString& /*text*/) {}
};

enum class DialogStyle { Dark, Light, DarkNoButtons, LightNoButtons, DarkOk, LightOk, DarkCancel, LightCancel };
enum class DialogAlignment { Left, Center, Right, Justified, Natural };

class QuilloraDialogViewController : public Controller, public TextFieldDelegate {
 public:
  // A null title or text is left out. `alignment` is a value of CSS's text-align.
  static QString HTMLWithTitle(const QString& title, const QString& text, DialogStyle style, const QString& alignment,
                               int margin);
  QuilloraDialogViewController(const QString& title, const QString& text, DialogStyle style,
                               DialogAlignment alignment = DialogAlignment::Center, int margin = 0);

  Delegate<QuilloraDialogViewControllerDelegate> delegate;
  QPointF contentOffset;  // its y moves the rows that are added from now on; (0, −12) looks best

  void setCancelText(const QString& text);
  void setOKText(const QString& text);
  void addButtonWithImage(const Image& image, const QString& title, qint64 tag);
  void addSwitchButtonWithImage(const Image& image, const QString& title, qint64 tag, bool selected);
  void addTextFieldWithText(const QString& text, const QString& placeholder, const Image& icon, qint64 tag);
  void addImage(const Image& image);  // before the rows; only the first counts
  Image image() const { return image_; }

  void displayAnimatedAboveView(View& view);  // it lives until it is hidden
  void hideAnimatedWithCompletion(std::function<void(QuilloraDialogViewController&)> completion = {});

  void cancel();
  void ok();

 protected:
  View& panel() { return *view().subviews()[1]; }

 private:
  void setupWithStyle(DialogStyle style);
  Button& button(int tag) { return *view().viewWithTag<Button>(tag); }
  double topOfRows();
  void addRow(const Ref<View>& row);
  void addLineOnTopOfButton(const View& row);
  void growBy(double height);
  void switchSelect(Button& row, ImageView& mark, qint64 tag);

  void textFieldDidEndEditing(TextField& field) override;
  bool textFieldShouldChangeCharactersInRange(TextField& field, int start, int length,
                                              const QString& replacement) override;
  bool textFieldShouldReturn(TextField& field) override { return !editNext(fields_, field); }

  bool isDark_;
  QList<Ref<View>> buttons_;  // all rows
  QList<Ref<TextField>> fields_;
  QSet<const View*> selected_;
  Ref<View> lastLine_;
  Image image_;
};
