#pragma once
// The sizes that a new drawing can have: the screen's own, two of printed sheets, and one that is typed.

#include "ui/tools/paper/choice_row.h"
#include "ui/tools/paper/custom_paper_size.h"

class PaperSizeRow : public ChoiceRow, public QuilloraCustomPaperSizeViewControllerDelegate {
 public:
  explicit PaperSizeRow(double width);

  QSizeF paperSize() const { return size_; }  // pixels
  void setPaperSize(QSizeF size);

 private:
  void editCustomSize();
  void customPaperSizeViewControllerDidEndEditing(QuilloraCustomPaperSizeViewController& card) override;

  QList<QSizeF> offered_;
  QSizeF size_, customSize_;
  Ref<QuilloraCustomPaperSizeViewController> card_ = make<QuilloraCustomPaperSizeViewController>();
};
