#pragma once
// One class for every question and notice. Asynchronous: it may be asked for even inside an engine frame.

#include "kit/controls/fields.h"

class ProgressBar;

class QuilloraAlertView : public Object, public TextFieldDelegate {
 public:
  enum Kind { Normal, CancelButton, Destructive };  // the last one that doesn't cancel is the one that goes on
  explicit QuilloraAlertView(QString title, QString message = {});

  QuilloraAlertView& button(const QString& title, Kind kind = Normal, std::function<void()> action = {});
  QuilloraAlertView& field(const QString& placeholder, bool secure = false, const QString& text = {});
  QString fieldText(int index = 0) const;
  qint64 tag = 0;
  // Once, after it has left the screen. Buttons count in the order added; −1: none was pressed.
  std::function<void(QuilloraAlertView&, int index)> completion;
  int cancelButtonIndex() const;  // −1: there is none

  void show();  // it lives while it is on screen, and may have no button ("Processing...")
  void dismiss(int index = -1);
  bool isShown() const { return shown_; }
  void setProgress(double progress);  // 0 to 1, as a bar below the message

 private:
  struct Choice {
    QString title;
    Kind kind;
    std::function<void()> action;
  };
  int choiceThatGoesOn() const;  // −1: there is none
  void answerByKey(int choice);
  bool textFieldShouldReturn(TextField& field) override { return !editNext(fields_, field); }
  void textFieldWillCancel(TextField&) override { answerByKey(cancelButtonIndex()); }
  void build();
  double buildButtons(double y);
  QString title_, message_;
  QList<Choice> choices_;
  QList<Ref<TextField>> fields_;
  Ref<ProgressBar> bar_;
  Ref<View> card_, overlay_;
  bool shown_ = false;
};
