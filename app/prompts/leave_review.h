#pragma once
// The card that asks for a review. After either answer it never comes again.

#include "kit/controller.h"

class LeaveReviewViewController : public Controller {
 public:
  void loadView() override;
  void escapePressed() override { answer(false); }
  void returnPressed() override { answer(true); }

 private:
  void answer(bool willReview);
};
