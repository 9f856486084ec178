#pragma once
// A moderator's switches for one drawing.

#include "kit/controls/widgets.h"
#include "sharing/community/screens/record_controls.h"

class QuilloraCommunityAdminOptions : public View {
 public:
  enum class Type { Newest, Single, Reported, Popular, Inspiring };  // where it sits
  static std::optional<Type> typeFor(QuilloraCommunityQueryType listing);

  // `rotated`: the drawing's pictures and shape are new.
  QuilloraCommunityAdminOptions(QRectF frame, Type type, const Record& post, std::function<void()> rotated);
  void layoutSubviews() override;

 private:
  using Toggle = QuilloraCommunityRecordKeyButton;
  void addToggle(const QString& key, Toggle::Titles titles, bool waitsItsTurn);
  Ref<Toggle> makeBan(const QString& user, QuilloraCommunityUserFlags flag, Toggle::Titles titles,
                      Toggle::Titles questions);
  void addCommand(const QString& icon, const QString& name, std::function<void()> action);
  void addFirstReport();
  Completion startAction();  // the spinner turns until the answer has been called
  void flipProOfPoster();
  void rotate(bool clockwise);
  void download();

  QuilloraCommunityFolder& folder_ = QuilloraCommunityFolder::getCommunityFolder();
  Record post_;
  std::function<void()> rotated_;
  QList<Ref<View>> buttonsSwitch_;
  Ref<View> reportedView_;
  Ref<Spinner> indicatorView_ = make<Spinner>(20);
  int pending_ = 0;
};
