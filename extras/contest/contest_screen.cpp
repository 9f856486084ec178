#include "extras/contest/contest_screen.h"

#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "sharing/community/screens/community_look.h"
#include "sharing/contest/contest_server.h"

using Screen = DrawingPimmContestSiteViewController;

namespace {

constexpr double kHead = 56, kButton = 44;

struct PageFacts {
  const char *title, *list, *webPage;
  QColor color;
};
const PageFacts& factsOf(Screen::Page page) {
  static const PageFacts pages[] = {{"LAST POSTED", "lastPosted", "lastPosted", {147, 194, 0}},
                                    {"BEST OF THE WEEK", "bestOfTheWeek", "bestOfTheWeek", {57, 199, 235}},
                                    {"HALL OF FAME", "hallOfFame", "hallOfFame", {28, 112, 173}},
                                    {"MY DRAWINGS", "myDrawings", "hallOfFame", {255, 166, 0}}};
  return pages[page];
}

}  // namespace

Screen::DrawingPimmContestSiteViewController(SiteDelegate delegate, Page page)
    : delegate_(std::move(delegate)), currentPage_(page) {}

void Screen::loadView() {
  const bool phone = app().device.isPhone();
  setView(make<View>(QRectF({}, phone ? app().device.screen : QSizeF(440, 680))));
  const double width = view().width(), top = app().device.safeArea.top();
  view().setBackgroundColor(colorNamed("panel"));
  tableView_ = make<TableView>(view().bounds().adjusted(0, top + kHead, 0, 0));
  tableView_->rowHeight = ContestCell::heightFor(width);
  tableView_->setClipsToBounds(true);
  tableView_->source = this;
  view().addSubview(tableView_);

  pageTitleView_ = make<View>(QRectF(0, 0, width, top + kHead));
  pageTitleLabel_ = community::addLabel(
      *pageTitleView_, {}, pageTitleView_->bounds().adjusted(2 * kButton, top, -2 * kButton, 0),
      {.font = systemFont(16, 600), .color = Qt::white, .alignment = Qt::AlignCenter, .minimumScale = 0.7});
  auto addButton = [&](const char* icon, const char* name, double x, void (Screen::*action)()) {
    auto button = makeIconButton(icon, {x, top, kButton, kHead});
    button->setImage(imageNamed(icon).tinted(Qt::white));
    button->setName(name);
    button->on(Control::UpInside, this, name, action);
    pageTitleView_->addSubview(button);
  };
  addButton("fm.bt.back", "Previous list", kButton, &Screen::previous);
  addButton("fm.bt.next", "Next list", width - 2 * kButton, &Screen::next);
  addButton("bt.cancel", "Close", width - kButton, &Screen::close);
  view().addSubview(pageTitleView_);
  waitingView_->setCenter(tableView_->center());
  view().addSubview(waitingView_);
}

void Screen::close() {
  if (delegate_.contestSiteWillClose) delegate_.contestSiteWillClose();
  if (presenting()) dismiss(true);
}

QUrl Screen::clientURL() const {
  contest::Parameters parameters{{"appID", "1"}};
  if (currentPage_ == MyDrawings) parameters.append({"deviceID", contest::deviceID()});
  return contest::webPage(QString("/drawingpimm/%1.php").arg(factsOf(currentPage_).webPage), parameters);
}

void Screen::setCurrentPage(Page page) {
  currentPage_ = page;
  pageTitleView_->setBackgroundColor(factsOf(page).color);
  pageTitleLabel_->setText(tr(factsOf(page).title));
  tableView_->reloadData();
  tableView_->setContentOffset({});
  fetchNumberOfRows();
}

void Screen::fetchNumberOfRows() {
  waitingView_->start();
  contest::fetchList(factsOf(currentPage_).list, this, [this, page = currentPage_](auto drawings) {
    if (drawings) rows_[page] = *drawings;
    if (page != currentPage_) return;
    waitingView_->stop();
    if (drawings)
      tableView_->reloadData();
    else
      community::tell(tr("Error"), tr("Please try later..."));
  });
}

Ref<TableCell> Screen::tableViewCellForRow(TableView& table, TableRow row) {
  const ContestCell::Buttons buttons{.load = bool(delegate_.contestSiteWillLoadImage),
                                     .facebook = bool(delegate_.contestSiteWillSendImageViaFacebook),
                                     .email = bool(delegate_.contestSiteWillSendEmailWithImage)};
  auto cell = make<ContestCell>(QSizeF(table.width(), table.rowHeight), buttons);
  cell->delegate = this;
  cell->configureWithDictionary(rows_[currentPage_][row.row].attributes);
  return cell;
}

void Screen::cellDidRequestVote(ContestCell& cell) { sendOnce("vote", "DrawingPimmContestVotes", cell.drawingId()); }

void Screen::cellDidRequestFacebook(ContestCell& cell) { send(cell, delegate_.contestSiteWillSendImageViaFacebook); }

void Screen::cellDidRequestEmail(ContestCell& cell) { send(cell, delegate_.contestSiteWillSendEmailWithImage); }

void Screen::send(const ContestCell& cell, const SiteDelegate::Send& send) {
  if (!cell.image().isNull())
    send(cell.image(), contest::webPage("/drawingpimm/image.php", {{"id", cell.drawingId()}}));
}

// A drawing counts as done only when the server has answered: what failed can be tried again.
void Screen::sendOnce(const QString& endpoint, const char* sentKey, const QString& id, std::optional<QString> comment) {
  const QString call = endpoint + '/' + id;
  if (id.isEmpty() || underWay_.contains(call) || app().defaults.value(sentKey).toStringList().contains(id)) return;
  underWay_.insert(call);
  contest::Parameters parameters{{"id", id}, {"deviceID", contest::deviceID()}};
  if (comment) parameters.append({"comment", *comment});
  contest::callAPI(endpoint, parameters, this, [=, this](std::optional<QByteArray> reply) {
    underWay_.remove(call);
    if (!reply) return community::tell(tr("Error"), tr("Please try later..."));
    app().defaults.set(sentKey, app().defaults.value(sentKey).toStringList() << id);
    contest::emptyCache();
    fetchNumberOfRows();
  });
}

void Screen::cellDidRequestReport(ContestCell& cell) {
  auto alert = make<QuilloraAlertView>(tr("Report this drawing"));
  alert->field(tr("Please let us know...")).button(tr("Cancel"), QuilloraAlertView::CancelButton).button(tr("Report"));
  alert->completion = [self = Weak<Screen>(this), id = cell.drawingId()](QuilloraAlertView& alert, int button) {
    if (self && button == 1) self->sendOnce("hide", "DrawingPimmContestReports", id, alert.fieldText());
  };
  alert->show();
}

void Screen::cellDidRequestLoad(ContestCell& cell) {
  auto waiting = make<QuilloraAlertView>(tr("Community"), tr("Please wait while loading this drawing..."));
  waiting->show();
  const Device& device = app().device;
  const QSizeF scene = sceneOf(device);
  const int pixels = int(device.scale * std::max(scene.width(), scene.height()));
  contest::downloadImage(cell.contentURL(), pixels, waiting.get(),
                         [waiting, load = delegate_.contestSiteWillLoadImage](QImage image) {
                           waiting->dismiss();
                           if (image.isNull())
                             community::tell(tr("Error"), tr("Please try later..."));
                           else
                             load(image);
                         });
}
