#include "screens/drawing/placing/piece_color.h"

void PieceColor::open(QuilloraImageImportViewController& piece) {
  close();
  piece_ = &piece;
  accepted_ = piece.color();
  if (piece.textField()) piece.textField()->resignFirstResponder();
  picker_ = make<Picker>();
  picker_->delegate = this;
  picker_->setupWithColor(accepted_);
  piece.showUI(false);
  piece.stayAbove(picker_->height());
  picker_->showIn(keyWindow()->root());  // the drawing rises, and the piece with it
}

bool PieceColor::takeBack() {
  if (picker_) picker_->takeColor(accepted_);
  return bool(picker_);
}

void PieceColor::close() {
  if (!picker_) return;
  std::exchange(picker_, nullptr)->removeFromScreen();
  piece_->setColor(accepted_);
  piece_->stayAbove(0);
  piece_->showUI(true);
}
