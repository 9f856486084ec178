#pragma once
// The card on which a canvas size is typed. Unit and density are remembered when it is accepted.

#include <map>

#include "kit/controller.h"
#include "kit/controls/fields.h"
#include "ui/tools/paper/canvas_size.h"

class QuilloraCustomPaperSizeViewController;
class Segments;

struct QuilloraCustomPaperSizeViewControllerDelegate {
  virtual ~QuilloraCustomPaperSizeViewControllerDelegate() = default;
  virtual void customPaperSizeViewControllerDidEndEditing(QuilloraCustomPaperSizeViewController&) {}
  virtual void customPaperSizeViewControllerCancelEditing(QuilloraCustomPaperSizeViewController&) {}
};

// A sheet with a dashed edge, which stands for a size that isn't chosen yet.
class QuilloraCustomPaperSizeView : public View {
 public:
  using View::View;
  void drawRect(QPainter& painter) override;
};

class QuilloraCustomPaperSizeViewController : public Controller, public TextFieldDelegate {
 public:
  Delegate<QuilloraCustomPaperSizeViewControllerDelegate> delegate;

  void setPixelSize(QSizeF pixels);  // before it is presented
  QSize pixelSize() const { return size_.pixelSize(); }
  void accept();
  void cancel();

  void loadView() override;

 protected:
  void onViewWillAppear() override;

 private:
  void addHeading(View& card);
  void addField(View& card, CanvasSize::Field field, const QString& name, QPointF place);
  void fillFields();
  void toggleUnit();
  void textFieldDidEndEditing(TextField& field) override;
  void explain(CanvasSize::Refusal refusal);

  CanvasSize size_;
  bool canClose_ = true;  // not while a refusal is explained
  Ref<Segments> unitButton_;
  Ref<View> preview_;
  std::map<CanvasSize::Field, Ref<TextField>> fields_;
  std::map<CanvasSize::Field, Ref<Label>> unitLabels_;
};
