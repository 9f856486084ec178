#pragma once
// The listings to choose from: on a plaque on the tablet, in a white bar that scrolls on the phone.

#include <map>

#include "sharing/community/records/community_records.h"
#include "ui/common/look.h"

class CommunityScreen;

class CommunityTabs : public DrawingPimmScrollView {
 public:
  using QueryType = QuilloraCommunityQueryType;
  CommunityTabs(CommunityScreen& screen, bool forModerator);
  void selectedButtonFromMenu(QueryType type, bool animated);
  bool pointInside(QPointF point) const override;  // its words are higher than the plaque
  bool wheelMoved(const Wheel& wheel) override;

 private:
  Button* getButtonForQueryType(QueryType type) const;  // null: it has no tab
  void updateUnderlinePosition();

  bool phone_;
  std::map<QueryType, Ref<Button>> buttonsMenu_;
  Button* selectedButton_ = nullptr;
  Ref<View> menuUnderline_ = make<View>();
};
