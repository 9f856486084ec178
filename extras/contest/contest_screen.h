#pragma once
// The contest's four pages of drawings, to vote for, report, load or pass on.

#include <array>

#include "extras/contest/contest_cell.h"
#include "kit/controller.h"
#include "kit/controls/widgets.h"

// A drawing has a button only for what is set here.
struct DrawingPimmContestSiteViewControllerDelegate {
  using Send = std::function<void(const QImage&, const QUrl& page)>;
  std::function<void()> contestSiteWillClose;
  std::function<void(const QImage&)> contestSiteWillLoadImage;
  Send contestSiteWillSendImageViaFacebook, contestSiteWillSendEmailWithImage;
};

class DrawingPimmContestSiteViewController : public Controller,
                                             public TableSource,
                                             public DrawingPimmContestSiteCellDelegate {
 public:
  enum Page { LastPosted, BestOfTheWeek, HallOfFame, MyDrawings, kPages };
  using SiteDelegate = DrawingPimmContestSiteViewControllerDelegate;
  explicit DrawingPimmContestSiteViewController(SiteDelegate delegate = {}, Page page = HallOfFame);

  Page currentPage() const { return currentPage_; }
  void previous() { setCurrentPage(Page((currentPage_ + kPages - 1) % kPages)); }
  void next() { setCurrentPage(Page((currentPage_ + 1) % kPages)); }
  void close();
  QUrl clientURL() const;  // the current page on the web

  void loadView() override;
  void viewDidLoad() override { setCurrentPage(currentPage_); }
  void escapePressed() override { close(); }
  int tableViewNumberOfRowsInSection(TableView&, int) override { return int(rows_[currentPage_].size()); }
  Ref<TableCell> tableViewCellForRow(TableView&, TableRow row) override;

  // Votes and reports count once for each drawing from this device.
  void cellDidRequestVote(ContestCell& cell) override;
  void cellDidRequestLoad(ContestCell& cell) override;
  void cellDidRequestFacebook(ContestCell& cell) override;
  void cellDidRequestEmail(ContestCell& cell) override;
  void cellDidRequestReport(ContestCell& cell) override;

 private:
  void setCurrentPage(Page page);
  void fetchNumberOfRows();
  void sendOnce(const QString& endpoint, const char* sentKey, const QString& id, std::optional<QString> comment = {});
  static void send(const ContestCell& cell, const SiteDelegate::Send& send);

  SiteDelegate delegate_;
  Page currentPage_;
  std::array<QList<ContestNode>, kPages> rows_;
  QSet<QString> underWay_;
  Ref<TableView> tableView_;
  Ref<View> pageTitleView_;
  Ref<Label> pageTitleLabel_;
  Ref<Spinner> waitingView_ = make<Spinner>(36);
};
