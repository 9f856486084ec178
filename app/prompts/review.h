#pragma once
// Asking for a review, at measured intervals. Each drawing that is opened from the gallery counts as an edit. Every
// `leaveReviewMultiple`-th one brings a screen that asks, until the user has answered it; the others run a second
// counter, which leads to a short question. Nothing is counted or asked while there is no page to write reviews on.

#include <QString>

struct Review {
  static void show();
  static void setNoReviewTapped();
  static void reset();
  static void presentLeaveReview();
};

class Ratings {
 public:
  explicit Ratings(QString key) : key_(std::move(key)) {}
  qint64 count() const;
  void countAndRequest() const;

 private:
  static void requestSystemReview();
  static void showTestAlertIfNeeded();
  const QString key_;
};
