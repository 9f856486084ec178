#pragma once
// A drawing of the contest, and below it what can be done with it.

#include "kit/controls/table.h"
#include "sharing/contest/contest_xml.h"

class ContestCell;

struct DrawingPimmContestSiteCellDelegate {
  virtual ~DrawingPimmContestSiteCellDelegate() = default;
  virtual void cellDidRequestVote(ContestCell&) {}
  virtual void cellDidRequestLoad(ContestCell&) {}
  virtual void cellDidRequestFacebook(ContestCell&) {}
  virtual void cellDidRequestEmail(ContestCell&) {}
  virtual void cellDidRequestReport(ContestCell&) {}
};

class ContestCell : public TableCell {
 public:
  struct Buttons {
    bool load = false, facebook = false, email = false;
  };
  ContestCell(QSizeF size, Buttons buttons);
  static double heightFor(double width);
  Delegate<DrawingPimmContestSiteCellDelegate> delegate;

  void configureWithDictionary(const QMap<QString, QString>& drawing);
  QString drawingId() const { return drawing_["id"]; }
  QString contentURL() const { return drawing_["contentURL"]; }
  QImage image() const { return picture_->image().pixels; }  // null until it has come

 private:
  void addButton(const char* icon, const char* name, double x,
                 void (DrawingPimmContestSiteCellDelegate::*request)(ContestCell&));

  QMap<QString, QString> drawing_;  // its attributes
  Ref<ImageView> picture_;
  Ref<Button> voteButton_;
};
