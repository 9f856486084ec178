#pragma once
// The row of buttons above the drawings of the phone's gallery. What they do is the delegate's business.

#include "ui/common/look.h"

class QuilloraFileManagerMenuView;

struct QuilloraFileManagerMenuDelegate {
  virtual ~QuilloraFileManagerMenuDelegate() = default;
  virtual void quilloraFileManagerMenuDidImportTapped(QuilloraFileManagerMenuView&) {}
  virtual void quilloraFileManagerMenuDidSortTapped(QuilloraFileManagerMenuView&) {}
  virtual void quilloraFileManagerMenuDidICloudTapped(QuilloraFileManagerMenuView&) {}
  virtual void quilloraFileManagerMenuDidHelpTapped(QuilloraFileManagerMenuView&) {}
  virtual void quilloraFileManagerMenuDidInfoTapped(QuilloraFileManagerMenuView&) {}
};

class QuilloraFileManagerMenuView : public QuilloraPassthroughView {
 public:
  explicit QuilloraFileManagerMenuView(QRectF frame);
  Delegate<QuilloraFileManagerMenuDelegate> delegate;
  Ref<Button> sortButton, iCloudButton;

 private:
  using Tapped = void (QuilloraFileManagerMenuDelegate::*)(QuilloraFileManagerMenuView&);
  Ref<Button> addButton(const char* icon, const char* name, double x, int autoresizing, Tapped tapped);
};
