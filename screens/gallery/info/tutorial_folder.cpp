#include "screens/gallery/info/tutorial_folder.h"

#include <QDir>
#include <QFileInfo>
#include <QLoggingCategory>

#include "kit/controls/widgets.h"
#include "screens/gallery/feedback.h"
#include "services/app.h"
#include "services/cloud/record_database.h"
#include "services/plist.h"
#include "ui/common/look.h"
#include "ui/common/widgets/movie_view.h"

namespace {
Q_LOGGING_CATEGORY(log, "quillora.tutorials", QtInfoMsg)

const char* const kRecordType = "TutorialVideo";
constexpr double kDisc = 88;

QString tutorialsDirectoryPath() { return app().files.library + "/Tutorials"; }
QString tutorialsInfosPath() { return app().files.library + "/TutorialsInfos.plist"; }

// The whole picture takes the touch.
Ref<Button> makePlayButton(QRectF picture) {
  auto button = make<Button>(picture);
  const auto disc = [](const QColor& ground) {
    return drawImage({kDisc, kDisc}, app().device.scale, [&](QPainter& painter) {
      painter.setPen(Qt::NoPen);
      painter.setBrush(ground);
      painter.drawEllipse(QRectF(0, 0, kDisc, kDisc));
      imageNamed("Play-button", {64, 64}).tinted(Qt::white).draw(painter, {12, 12, 64, 64});
    });
  };
  button->setImage(disc(QColor(31, 31, 31, 140)));
  button->setImage(disc(colorNamed("accent")), Control::Highlighted);
  button->setName("cards.play");
  return button;
}
}  // namespace

QuilloraTutorialFolder::QuilloraTutorialFolder(const QVariantMap& dictionary)
    : QuilloraCommunicationFolder(dictionary), tutorialsInfos_(readPlistFile(tutorialsInfosPath()).toMap()) {
  // What has been downloaded plays without the database.
  for (const auto& [title, name] : tutorialsInfos_.asKeyValueRange())
    if (isVideoReadyForRecord(name.toString())) addCard(title, name.toString());
  DownloadTutorials();
}

QString QuilloraTutorialFolder::getURLFromFileName(const QString& name) const {
  if (Files::plainName(name).isEmpty()) return {};
  const QString file = QFileInfo(name).suffix().isEmpty() ? name + ".mp4" : name;
  const QString shipped = getImageDirectory() + '/' + file;
  return QFileInfo::exists(shipped) ? shipped : tutorialsDirectoryPath() + '/' + file;
}

bool QuilloraTutorialFolder::isVideoReadyForRecord(const QString& name) const {
  return QFileInfo::exists(getURLFromFileName(name));
}

QString QuilloraTutorialFolder::getImagePath(const QString& name) const {
  return tutorialsDirectoryPath() + "/Thumb_" + name;
}

QString QuilloraTutorialFolder::getInfosForIndex(int card) const {
  const Card row = table_.cards.value(card);
  return tutorialsInfos_.value(row["key"], row["movie"]).toString();
}

// --- The database ----------------------------------------------------------------------------------------------------

void QuilloraTutorialFolder::setInfoViewsVisible(bool visible, bool animated) {
  QuilloraCommunicationFolder::setInfoViewsVisible(visible, animated);
  if (visible && unanswered_) DownloadTutorials();
}

void QuilloraTutorialFolder::DownloadTutorials() {
  unanswered_ = false;
  const RecordQuery all{.type = kRecordType,
                        .keys = {"Title", "preferredIndex", "videoPreview", "backgroundColor"},
                        .newestFirst = false};
  RecordDatabase::shared().queryAll(this, all, [this](Records records, Failure failure) {
    unanswered_ = failure.has_value();
    if (failure && !mayNeedPassword(failure)) qInfo("error--------%s", failure->text.c_str());
    if (failure) return;
    std::sort(records.begin(), records.end(), [](const Record& a, const Record& b) {
      return std::pair(a.integer("preferredIndex"), a.created) < std::pair(b.integer("preferredIndex"), b.created);
    });
    for (const Record& record : records) UpdateDictionnary(record);
    if (!records.isEmpty() && !app().files.write(tutorialsInfosPath(), writePlist(tutorialsInfos_)))
      qWarning("Tutorial update dictionnary error %s", qPrintable(tutorialsInfosPath()));
    qCDebug(log, "DownloadTutorials end");
  });
}

void QuilloraTutorialFolder::UpdateDictionnary(const Record& record) {
  const QString title = record.text("Title");
  if (title.isEmpty() || Files::plainName(record.id).isEmpty()) return;  // its name becomes a file's
  tutorialsInfos_[title] = record.id;
  const int card = addCard(title, record.id);
  delegate->tutorialFolderDidChangeCard(*this, card);
  fetchPreview(record, card);
}

int QuilloraTutorialFolder::addCard(const QString& title, const QString& name) {
  const auto known = std::ranges::find_if(table_.cards, [&](const Card& card) { return card["key"] == title; });
  const int place = int(known - table_.cards.begin());
  if (known == table_.cards.end())
    table_.cards << Card{{"key", title}, {"title", title}, {"image", getImagePath(name)}};
  return place;
}

void QuilloraTutorialFolder::fetchPreview(const Record& record, int card) {
  const QString asset = record.text("videoPreview"), path = getImagePath(record.id);
  if (asset.isEmpty() || QFileInfo::exists(path)) return;
  const auto keep = [=, this](const QMap<QString, QByteArray>& found, Failure) {
    if (!found.contains(asset)) return;
    if (!app().files.write(path, found[asset])) return qWarning("%s wasn't kept", qPrintable(path));
    delegate->tutorialFolderDidChangeCard(*this, card);
  };
  RecordDatabase::shared().fetchAssets(this, {asset}, keep);
}

void QuilloraTutorialFolder::DownloadRecord(const QString& name, std::function<void(bool)> done) {
  qCDebug(log, "Downloading %s", qPrintable(name));
  const auto fail = [name, done](const QString& why) {
    qInfo("Retrieving complete CKRecord for Record ID [%s] failed: %s", qPrintable(name), qPrintable(why));
    done(false);
  };
  RecordDatabase::shared().fetch(
      this, kRecordType, name, {"videoFile"}, [=, this](const Record& record, Failure failure) {
        if (failure || !record.has("videoFile"))
          return fail(failure ? QString::fromStdString(failure->text) : "no movie");
        // Under another name until it is known to be a movie: one that exists is never replaced.
        const QString file = getURLFromFileName(name), arriving = tutorialsDirectoryPath() + "/.arriving " + name;
        QDir().mkpath(tutorialsDirectoryPath());
        QFile::remove(arriving);
        RecordDatabase::shared().downloadAsset(
            this, record.text("videoFile"), arriving,
            [name](double progress) {
              qCDebug(log, "Downloading CKRecord for Record ID [%s] at : %f ", qPrintable(name), progress);
            },
            [=](Failure failure) {
              if (!failure && isMovieFile(arriving) && QFile::rename(arriving, file)) return done(true);
              QFile::remove(arriving);
              fail(failure ? QString::fromStdString(failure->text) : "no movie");
            });
      });
}

// --- The cards -------------------------------------------------------------------------------------------------------

Ref<QuilloraCommunicationFolderItem> QuilloraTutorialFolder::itemForDrawingAtIndex(int index) {
  auto item = QuilloraCommunicationFolder::itemForDrawingAtIndex(index);
  if (!item->buttonsView->subviews().isEmpty()) return item;
  auto button = makePlayButton(item->buttonsView->bounds());
  button->on(Control::UpInside, this, "play", [this, index, button = button.get()] { play(index, *button); });
  item->buttonsView->addSubview(button);
  return item;
}

void QuilloraTutorialFolder::play(int index, Button& button) {
  const QString name = getInfosForIndex(index);
  if (isVideoReadyForRecord(name))
    return delegate->tutorialFolderDidRequestPlaying(*this, getURLFromFileName(name), index);
  if (Files::plainName(name).isEmpty() || downloading_.contains(name)) return;
  downloading_ << name;
  auto spinner = make<Spinner>(44);
  spinner->setCenter(button.center());
  button.superview()->addSubview(spinner);
  spinner->start();
  button.setHidden(true);
  DownloadRecord(name, [this, name, index, spinner, button = Weak<Button>(&button)](bool arrived) {
    downloading_.remove(name);
    spinner->removeFromSuperview();
    if (button) button->setHidden(false);
    if (arrived) return delegate->tutorialFolderDidRequestPlaying(*this, getURLFromFileName(name), index);
    if (button && button->window()) say({}, tr("The movie couldn't be downloaded. Try again later."));
  });
}
