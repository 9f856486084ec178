#pragma once
// The contest's four pages of drawings, to vote for, report, load or pass on.

#include <array>

#include "kit/controller.h"
#include "kit/controls/table.h"
#include "kit/controls/widgets.h"
#include "sharing/contest/contest_xml.h"

class DrawingPimmContestSiteViewController : public Controller, public TableSource {
 public:
  enum Page { LastPosted, BestOfTheWeek, HallOfFame, MyDrawings, kPages };
  // A drawing has a button only for what is set here.
  struct Actions {
    std::function<void()> willClose;
    std::function<void(const QImage&)> willLoadImage;
    std::function<void(const QImage&, const QUrl&page)> willSendImageViaFacebook, willSendEmailWithImage;
  };
  explicit DrawingPimmContestSiteViewController(Actions actions = {}, Page page = HallOfFame);

  Page currentPage() const { return currentPage_; }
  void previous() { setCurrentPage(Page((currentPage_ + kPages - 1) % kPages)); }
  void next() { setCurrentPage(Page((currentPage_ + 1) % kPages)); }
  void close();
  QUrl clientURL() const;  // the current page on the web

  // Each drawing once from this device.
  void voteRequest(const QString& id) { sendOnce("vote", "DrawingPimmContestVotes", id, {}); }
  void report(const QString& id, const QString& message) { sendOnce("hide", "DrawingPimmContestReports", id, message); }

  void loadView() override;
  void viewDidLoad() override { setCurrentPage(currentPage_); }
  void escapePressed() override { close(); }
  int tableViewNumberOfRowsInSection(TableView&, int) override { return int(rows_[currentPage_].size()); }
  Ref<TableCell> tableViewCellForRow(TableView&, TableRow row) override;

 private:
  void setCurrentPage(Page page);
  void fetchNumberOfRows();
  void addButtons(TableCell& cell, const ContestNode& drawing, ImageView& picture);
  void sendOnce(const QString& endpoint, const char* sentKey, const QString& id, std::optional<QString> comment);
  void askWhyToReport(const QString& id);
  void loadRequest(const QString& contentURL);

  Actions actions_;
  Page currentPage_;
  std::array<QList<ContestNode>, kPages> rows_;
  QSet<QString> underWay_;
  Ref<TableView> tableView_;
  Ref<View> pageTitleView_;
  Ref<Label> pageTitleLabel_;
  Ref<Spinner> waitingView_ = make<Spinner>(36);
};
