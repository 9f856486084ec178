#pragma once
// The open community, for the gallery of either device: tabs, the grid of the chosen listing, and what to say when
// there is nothing to show. It fills the screen.

#include "sharing/community/screens/community_grid.h"
#include "sharing/community/screens/community_tabs.h"

class QuilloraCommunityFolder;
class QuilloraFileManager;

class CommunityScreen : public View {
 public:
  using QueryType = QuilloraCommunityQueryType;
  struct Gallery {
    Ref<QuilloraFileManager> store;
    std::function<void()> closeFolder;
    std::function<void()> leave;  // a new drawing with a template is on the canvas
  };
  explicit CommunityScreen(Gallery gallery);

  void openCommunityFolder();  // on the listing used last
  void closeCommunityFolder();
  void fillGridWith(QueryType type);

  // What the tabs do
  void userCommunityLoading() { fillGridWith(QueryType::User); }
  void lastPostedCommunityLoading() { fillGridWith(QueryType::LastPosted); }
  void popularCommunityLoading() { fillGridWith(QueryType::Popular); }
  void proCommunityLoading() { fillGridWith(QueryType::Pro); }
  void featuredCommunityLoading() { fillGridWith(QueryType::Featured); }
  void inspiringCommunityLoading() { fillGridWith(QueryType::Inspiring); }
  void votedCommunityLoading() { fillGridWith(QueryType::Voted); }
  void adminNewLoading() { fillGridWith(QueryType::AdminNew); }
  void adminReportedLoading() { fillGridWith(QueryType::AdminReported); }
  void adminHiddenLoading() { fillGridWith(QueryType::AdminHidden); }
  void adminImportPhotoLoading() { fillGridWith(QueryType::AdminImportPhoto); }
  void adminInspiredLoading() { fillGridWith(QueryType::AdminInspired); }

  void changePopularSliderValue(double value);  // the fewest likes of a popular post, for the rest of this run
  void setOpenness(double openness);            // 0 to 1; inside an animation it fades and its tabs slide
  bool isImporting() const { return importing_; }
  CommunityGrid& getCommunityGridView() const { return *communityGridView_; }

 private:
  void addCloseButton();
  CommunityGridActions gridActions();
  void clearCommunityGridView(QueryType type);
  void startCommunityGridView(const Failure& failure);
  void requestMoreElementForCurrentGridView();
  void addMoreToCommunityGridView(const Records& posts);
  void communityGridViewDidSelectElementAtIndex(int index);
  void reloadPopular();
  void showNotice(const QString& title, const QString& text);
  void launchImageImport(const Record& post, const QImage& image, QRectF from);

  QuilloraCommunityFolder& communityDataBase_;
  Gallery gallery_;
  Ref<CommunityGrid> communityGridView_;
  Ref<CommunityTabs> buttonsMenu_;
  Ref<View> notice_;
  Ref<Spinner> activityIndicator_ = make<Spinner>(36);
  Weak<Controller> drawingViewControler_;
  bool canRequestMoreContent_ = false, importing_ = false;
};
