#include "sharing/community/screens/moderation_panel.h"

#include <QRegularExpression>

#include "services/app.h"
#include "sharing/community/records/pictures.h"
#include "sharing/community/screens/community_look.h"

using Type = QuilloraCommunityAdminOptions::Type;

std::optional<Type> QuilloraCommunityAdminOptions::typeFor(QuilloraCommunityQueryType listing) {
  using enum QuilloraCommunityQueryType;
  if (listing == AdminReported || listing == AdminHidden) return Type::Reported;
  if (listing >= AdminNew) return Type::Newest;
  if (listing == Popular) return Type::Popular;
  if (listing == Inspiring) return Type::Inspiring;
  return {};
}

QuilloraCommunityAdminOptions::QuilloraCommunityAdminOptions(QRectF frame, Type type, const Record& post,
                                                             std::function<void()> rotated)
    : View(frame), post_(post), rotated_(std::move(rotated)) {
  const bool showsReports = type == Type::Single || type == Type::Reported;
  if (type != Type::Reported) {
    addToggle("featured", {"Feat", "uFeat"}, true);
    addToggle("inspiring", {"I", "uI"}, true);
  }
  addToggle("hidden", {"Hide", "uHide"}, false);
  if (showsReports) {
    addToggle("reported", {"R", "uR"}, false);
    buttonsSwitch_ << makeBan(post.text("user"), QuilloraCommunityUserFlagBanned, {"BP", "uBP"},
                              {tr("Ban poster"), tr("Unban poster")});
    addFirstReport();
  }
  if (type == Type::Single || type == Type::Newest) {
    addCommand("bt.undo", "Turn left", [this] { rotate(false); });
    addCommand("bt.redo", "Turn right", [this] { rotate(true); });
  }
  if (type == Type::Single) {
    addCommand("import-OFF", "Save the picture", [this] { download(); });
    buttonsSwitch_ << make<Toggle>(post.id, "parentDrawing");
    if (post.integer("importPhoto")) buttonsSwitch_ << make<Toggle>(post.id, "importPhoto");
  }
  for (const auto& button : buttonsSwitch_) addSubview(button);
  addSubview(indicatorView_);
}

void QuilloraCommunityAdminOptions::layoutSubviews() {
  const double rowHeight = reportedView_ ? height() / 2 : height(), each = width() / double(buttonsSwitch_.size());
  for (int i = 0; i < buttonsSwitch_.size(); ++i) buttonsSwitch_[i]->setFrame({i * each, 0, each, rowHeight});
  if (reportedView_) reportedView_->setFrame({0, rowHeight, width(), rowHeight});
  indicatorView_->setCenter(bounds().center());
}

Completion QuilloraCommunityAdminOptions::startAction() {
  ++pending_;
  indicatorView_->start();
  return [self = Weak<QuilloraCommunityAdminOptions>(this)](Failure failure) {
    if (self && --self->pending_ == 0) self->indicatorView_->stop();
    community::tellFailure(failure);
  };
}

void QuilloraCommunityAdminOptions::addToggle(const QString& key, Toggle::Titles titles, bool waitsItsTurn) {
  auto toggle = make<Toggle>(post_.id, key, std::move(titles));
  toggle->on(Control::UpInside, this, "change", [=, this](Control& sender) {
    if (waitsItsTurn && pending_ > 0) return;
    folder_.moderation().changeRecord(post_.id, key, sender.selected() ? 0 : 1, startAction());
    if (key == "featured" && !sender.selected()) flipProOfPoster();
  });
  buttonsSwitch_ << toggle;
}

void QuilloraCommunityAdminOptions::flipProOfPoster() {
  auto poster = folder_.user(post_.text("user"));
  if (!poster) return;
  bool isPro = poster->integer("userFlags") & QuilloraCommunityUserFlagPro;
  folder_.moderation().changeUserFlag(poster->id, QuilloraCommunityUserFlagPro, !isPro, startAction());
}

Ref<QuilloraCommunityRecordKeyButton> QuilloraCommunityAdminOptions::makeBan(const QString& user,
                                                                             QuilloraCommunityUserFlags flag,
                                                                             Toggle::Titles titles,
                                                                             Toggle::Titles questions) {
  auto toggle = make<Toggle>(user, flag, std::move(titles));
  toggle->on(Control::UpInside, this, "ban", [=, this](Control& sender) {
    const bool bans = !sender.selected();
    auto self = Weak<QuilloraCommunityAdminOptions>(this).lock();
    community::askAreYouSure(bans ? questions.off : questions.on, [self, user, flag, bans] {
      CommunityModeration& moderation = self->folder_.moderation();
      moderation.changeUserFlag(user, flag, bans, self->startAction());
      if (bans && flag == QuilloraCommunityUserFlagBanned) moderation.hideAllPostForUser(user, self->startAction());
    });
  });
  return toggle;
}

void QuilloraCommunityAdminOptions::addCommand(const QString& icon, const QString& name, std::function<void()> action) {
  auto button = make<DrawingPimmButton>();
  button->setImage(imageNamed(icon, {20, 20}));
  button->setName(name);
  button->on(Control::UpInside, this, "command", std::move(action));
  buttonsSwitch_ << button;
}

void QuilloraCommunityAdminOptions::addFirstReport() {
  folder_.moderation().getAllReportsForImage(post_.id, this, [this](Records reports, Failure) {
    if (reports.isEmpty()) return;
    reportedView_ = make<View>(QRectF(0, 0, width(), height() / 2));
    reportedView_->setBackgroundColor(colorNamed("line"));
    const QRectF row = reportedView_->bounds();
    community::addLabel(*reportedView_, reports.first().text("Reason", tr("No Reason")).left(200).simplified(),
                        row.adjusted(8, 0, -50, 0), {.font = systemFont(13)});
    auto ban = makeBan(reports.first().text("Reporter"), QuilloraCommunityUserFlagReportsIgnored, {"BR", "uBR"},
                       {tr("Ban reporter"), tr("Unban reporter")});
    ban->setFrame(row.adjusted(row.width() - 50, 0, 0, 0));
    reportedView_->addSubview(ban);
    addSubview(reportedView_);
    setNeedsLayout();
  });
}

void QuilloraCommunityAdminOptions::rotate(bool clockwise) {
  folder_.moderation().rotateImage(post_.id, clockwise, [stop = startAction(), rotated = rotated_](Failure failure) {
    stop(failure);
    if (!failure) rotated();
  });
}

void QuilloraCommunityAdminOptions::download() {
  auto write = [this, stop = startAction()](const QImage& image, const QString&) {
    if (image.isNull()) return stop(recordError(RecordError::NetworkFailure));
    const QString title = post_.text("title", "NoTitle").left(60), name = post_.text("name", "NoName").left(60);
    QString file = QString("%1 by %2 %3.jpg").arg(title, name, post_.text("email", "NoEmail").left(60));
    file = Files::plainName(file.replace(QRegularExpression("^\\.|[/\\x00-\\x1f]"), "_"));
    if (file.isEmpty() || !app().files.write(app().files.documents + '/' + file, community::jpegOf(image, 100)))
      return stop(Error{"Files", 0, tr("The picture could not be saved.").toStdString()});
    stop({});
    community::tell(
        tr("Download ok"),
        tr("Image %1 by %2").arg(community::readable(post_, "title", title), community::readable(post_, "name", name)));
  };
  folder_.images().fetchImageWith(post_.id, CloudkitImageVersion::FullSize, this, write);
}
