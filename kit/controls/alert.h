#pragma once
// One class for every question and notice. Asynchronous: it may be asked for even inside an engine frame.

#include "kit/controls/fields.h"

class ProgressBar;

class Alert : public Object, public TextFieldDelegate {
 public:
  enum Kind { Normal, CancelButton, Destructive };  // the last one that doesn't cancel is the one that goes on
  explicit Alert(QString title, QString message = {});

  Alert& button(const QString& title, Kind kind = Normal, std::function<void()> action = {});
  Alert& field(const QString& placeholder, bool secure = false, const QString& text = {});
  QString fieldText(int index = 0) const;
  qint64 tag = 0;
  std::function<void(Alert&, int index)> done;  // once, after it has left the screen; index in the order added

  void show();  // it may have no button ("Processing..."); made by make<Alert>() it lives while it is on screen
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
  int choiceThatCancels() const;
  void answerByKey(int choice);
  bool textFieldShouldReturn(TextField& field) override;
  void build();
  double buildButtons(double y);
  QString title_, message_;
  QList<Choice> choices_;
  QList<Ref<TextField>> fields_;
  Ref<ProgressBar> bar_;
  Ref<View> card_, overlay_;
  bool shown_ = false;
};
