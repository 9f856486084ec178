#include "sharing/community/screens/moderation_panel.h"

#include <QRegularExpression>

#include "services/app.h"
#include "sharing/community/records/pictures.h"
#include "sharing/community/screens/community_look.h"

using Panel = QuilloraCommunityAdminOptions;
using Toggle = QuilloraCommunityRecordKeyButton;

std::optional<Panel::Type> Panel::typeFor(QuilloraCommunityQueryType listing) {
  using enum QuilloraCommunityQueryType;
  if (listing == AdminReported || listing == AdminHidden) return Type::Reported;
  if (listing >= AdminNew) return Type::Newest;
  if (listing == Popular) return Type::Popular;
  if (listing == Inspiring) return Type::Inspiring;
  return {};
}

Panel::QuilloraCommunityAdminOptions(QRectF frame, Type type, std::function<void()> rotated)
    : View(frame), rotated_(std::move(rotated)) {
  if (type != Type::Reported) buttonsSwitch_ << getFeatureButton() << getInspiringButton();
  buttonsSwitch_ << getHiddenButton();
  if (type == Type::Single || type == Type::Reported) {
    banButton_ = getBanPoster();
    buttonsSwitch_ << getReportButton() << banButton_;
  }
  if (type == Type::Single || type == Type::Newest)
    buttonsSwitch_ << makeCommand("bt.undo", "Turn left", &Panel::OnCounterRotate)
                   << makeCommand("bt.redo", "Turn right", &Panel::OnRotate);
  if (type == Type::Single)
    buttonsSwitch_ << makeCommand("import-OFF", "Save the picture", &Panel::OnDownload) << getParentButton()
                   << getImportButton();
  for (const auto& button : buttonsSwitch_) addSubview(button);
  addSubview(indicatorView_);
}

void Panel::setRecord(const Record& post) {
  post_ = post;
  for (const auto& button : buttonsSwitch_)
    if (auto toggle = dynamic_cast<Toggle*>(button.get()))
      toggle->setRecord(button == banButton_ ? post.text("user") : post.id);
  if (reportedView_) std::exchange(reportedView_, nullptr)->removeFromSuperview();
  setNeedsLayout();
  if (!banButton_) return;
  folder_.getAllReportsForImage(post.id, this, [this, name = post.id](Records reports, Failure) {
    if (!reports.isEmpty() && name == post_.id) showReport(reports.first());
  });
}

void Panel::layoutSubviews() {
  const double rowHeight = reportedView_ ? height() / 2 : height(), each = width() / double(buttonsSwitch_.size());
  for (int i = 0; i < buttonsSwitch_.size(); ++i) buttonsSwitch_[i]->setFrame({i * each, 0, each, rowHeight});
  if (reportedView_) reportedView_->setFrame({0, rowHeight, width(), rowHeight});
  indicatorView_->setCenter(bounds().center());
}

// --- The buttons ----------------------------------------------------------------------------------------------------

Ref<Toggle> Panel::makeToggle(const QString& key, Side off, Side on) {
  auto toggle = make<Toggle>();
  toggle->setKey(key);
  auto send = [this](Action action) { return [this, action](Toggle& sender) { (this->*action)(sender); }; };
  toggle->setOffState(off.title, this, send(off.action));
  toggle->setOnState(on.title, this, send(on.action));
  return toggle;
}

Ref<Toggle> Panel::makeText(const QString& key) {
  auto text = make<Toggle>();
  text->setKey(key);
  text->setString();
  return text;
}

Ref<View> Panel::makeCommand(const QString& icon, const QString& name, void (Panel::*action)()) {
  auto button = make<DrawingPimmButton>();
  button->setImage(imageNamed(icon, {20, 20}));
  button->setName(name);
  button->on(Control::UpInside, this, "command", action);
  return button;
}

Ref<Toggle> Panel::getFeatureButton() {
  return makeToggle("featured", {"Feat", &Panel::OnFeature}, {"uFeat", &Panel::OnUnFeature});
}

Ref<Toggle> Panel::getInspiringButton() {
  return makeToggle("inspiring", {"I", &Panel::OnInspiring}, {"uI", &Panel::OnUnInspiring});
}

Ref<Toggle> Panel::getHiddenButton() {
  return makeToggle("hidden", {"Hide", &Panel::OnHide}, {"uHide", &Panel::OnUnHide});
}

Ref<Toggle> Panel::getReportButton() {
  return makeToggle("reported", {"R", &Panel::OnReport}, {"uR", &Panel::OnUnReport});
}

Ref<Toggle> Panel::getBanPoster() {
  auto toggle = makeToggle("userFlags", {"BP", &Panel::OnBanPoster}, {"uBP", &Panel::OnUnBanPoster});
  toggle->setFlag(QuilloraCommunityUserFlagBanned);
  return toggle;
}

Ref<Toggle> Panel::getBanReporter() {
  auto toggle = makeToggle("userFlags", {"BR", &Panel::OnBanReporter}, {"uBR", &Panel::OnUnBanReporter});
  toggle->setFlag(QuilloraCommunityUserFlagReportsIgnored);
  return toggle;
}

void Panel::showReport(const Record& report) {
  reportedView_ = make<View>(QRectF(0, 0, width(), height() / 2));
  reportedView_->setBackgroundColor(colorNamed("line"));
  const QRectF row = reportedView_->bounds();
  community::addLabel(*reportedView_, report.text("Reason", tr("No Reason")).left(200).simplified(),
                      row.adjusted(8, 0, -50, 0), {.font = systemFont(13)});
  auto ban = getBanReporter();
  ban->setRecord(report.text("Reporter"));
  ban->setFrame(row.adjusted(row.width() - 50, 0, 0, 0));
  reportedView_->addSubview(ban);
  addSubview(reportedView_);
  setNeedsLayout();
}

// --- What they do ---------------------------------------------------------------------------------------------------

Completion Panel::startAction() {
  ++pending_;
  indicatorView_->start();
  return [self = Weak<Panel>(this)](Failure failure) {
    if (self && --self->pending_ == 0) self->indicatorView_->stop();
    community::tellFailure(failure);
  };
}

void Panel::change(const QString& key, qint64 value) {
  folder_.changeRecord(post_.id, key, value, RecordChange::ToValue, startAction());
}

void Panel::changeInTurn(const QString& key, qint64 value) {
  if (pending_ == 0) change(key, value);
}

void Panel::OnFeature(Toggle&) {
  if (pending_ > 0) return;
  change("featured", 1);
  const auto poster = folder_.getUserRecordFromID(post_.text("user"));
  if (!poster) return;
  const bool isPro = poster->integer("userFlags") & QuilloraCommunityUserFlagPro;
  folder_.changeRecord(poster->id, "userFlags", QuilloraCommunityUserFlagPro,
                       isPro ? RecordChange::RemoveFlag : RecordChange::AddFlag, startAction());
}

void Panel::OnConfirm(const QString& title, const QString& user, qint64 flag, RecordChange change,
                      std::function<void()> also) {
  auto self = Weak<Panel>(this).lock();
  community::askAreYouSure(title, [self, user, flag, change, also = std::move(also)] {
    self->folder_.changeRecord(user, "userFlags", flag, change, self->startAction());
    if (also) also();
  });
}

void Panel::OnBanPoster(Toggle& sender) {
  OnConfirm(tr("Ban poster"), sender.getRecordName(), QuilloraCommunityUserFlagBanned, RecordChange::AddFlag,
            [this, user = sender.getRecordName()] { folder_.hideAllPostForUser(user, startAction()); });
}

void Panel::OnUnBanPoster(Toggle& sender) {
  OnConfirm(tr("Unban poster"), sender.getRecordName(), QuilloraCommunityUserFlagBanned, RecordChange::RemoveFlag);
}

void Panel::OnBanReporter(Toggle& sender) {
  OnConfirm(tr("Ban reporter"), sender.getRecordName(), QuilloraCommunityUserFlagReportsIgnored, RecordChange::AddFlag);
}

void Panel::OnUnBanReporter(Toggle& sender) {
  OnConfirm(tr("Unban reporter"), sender.getRecordName(), QuilloraCommunityUserFlagReportsIgnored,
            RecordChange::RemoveFlag);
}

void Panel::rotateImage(bool clockwise) {
  folder_.rotateImage(post_.id, clockwise, [stopAction = startAction(), rotated = rotated_](Failure failure) {
    stopAction(failure);
    if (!failure) rotated();
  });
}

void Panel::OnDownload() {
  folder_.fetchImageWith(post_.id, false, this, [this, stopAction = startAction()](const CloudkitImage& result) {
    RecordDatabase::shared().fetch(this, "Contact", post_.id, {"email"}, [=, this](const Record& contact, Failure) {
      imageRequestResult(result, contact.text("email"), stopAction);
    });
  });
}

void Panel::imageRequestResult(const CloudkitImage& result, const QString& address, const Completion& stopAction) {
  if (result.failure) return stopAction(result.failure);
  const auto post = folder_.getRecordFromID(post_.id);
  auto part = [&](const char* key, const char* otherwise) {
    return community::getAsText(key, post, post ? otherwise : "NoRecord").left(60);
  };
  const QString title = part("title", "NoTitle"), name = part("name", "NoName");
  const QString email = address.isEmpty() ? part("email", "NoEmail") : address.left(60);
  QString file = QString("%1 by %2 %3.jpg").arg(title, name, email);
  file = Files::plainName(file.replace(QRegularExpression("^\\.|[/\\x00-\\x1f]"), "_"));
  if (file.isEmpty() || !app().files.write(app().files.documents + '/' + file, community::jpegOf(result.image, 100)))
    return stopAction(Error{"Files", 0, tr("The picture could not be saved.").toStdString()});
  stopAction({});
  community::tell(
      tr("Download ok"),
      tr("Image %1 by %2").arg(community::readable(post_, "title", title), community::readable(post_, "name", name)));
}
