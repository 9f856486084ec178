#include "ui/help/promotion/app_ads.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>

#include "services/app.h"
#include "services/desktop/desktop.h"
#include "ui/help/maker_pages.h"

using Record = AdMorvaneAppAds;

namespace {
constexpr qint64 kOpenCampaign = 5 * 24 * 3600;  // seconds, for a campaign without an end

struct Registries {
  std::map<QString, Record> cached, server;
};

bool isPhone() { return app().device.isPhone(); }
bool isCached(const QString& file) { return QFile::exists(Record::cachePath(file)); }

Image pictureAt(const QString& path) { return QFile::exists(path) ? Image(QImage(path)) : Image(); }
QString shippedPath(const QString& file) { return app().bundle.root() + "/promotion/" + file; }
}  // namespace

Record& Record::morvaneAppAdsWithName(const QString& name, bool local) {
  Registries& registries = app().shared<Registries>();
  Record& record = (local ? registries.cached : registries.server)[name];
  record.name = name;
  record.isLocal = local;
  return record;
}

bool Record::isKeyName(const QString& name) {
  static const QRegularExpression key(R"(\A[A-Za-z0-9_-]{1,64}\z)");
  return name.contains(key);
}

void Record::setIPadAppId(const QString& identifier) {
  if (isPhone()) return;
  appId = identifier;
  isIPad = true;
}

void Record::addAd(const QString& app, AdType type) {
  if (indexOfAd(app) < 0) ads << Ad{app, type};
}

int Record::indexOfAd(const QString& app) const {
  const auto found = std::ranges::find(ads, app, &Ad::name);
  return found == ads.end() ? -1 : int(found - ads.begin());
}

bool Record::isFullscreen(const QString& app) const {
  return indexOfAd(app) >= 0 && ads[indexOfAd(app)].type == AdType::Fullscreen;
}

// --- Files -----------------------------------------------------------------------------------------------------------

QString Record::endingOf(const QString& file) {
  return file.endsWith("_itunes") ? ".json" : file.contains("_start") ? ".png" : ".jpg";
}

QString Record::cachePath(const QString& file) { return app().files.caches + '/' + file + endingOf(file); }

QString Record::startImageName() const {
  if (isIPad || !isPhone()) return name + "_start_ipad";
  if (!isIPhone5Ready) return name + "_start";
  return name + (app().device.screen.height() > 480 ? "_start_5v" : "_start_4v");
}

QString Record::inAppImageName() const { return isPhone() ? name : iPadImageName(); }

QStringList Record::filesToDownloadFrom(const QString& listOwner) const {
  if (name == "quillora" || isLocal || version < 0) return {};
  const bool isNewer = version > morvaneAppAdsWithName(name, true).version;
  QStringList files;
  const auto want = [&](bool needed, const QString& file) {
    if (needed && (isNewer || !isCached(file))) files << file;
  };
  want(morvaneAppAdsWithName(listOwner, false).indexOfAd(name) >= 0, startImageName());
  want(!isFree, iTunesDataName());
  want(isIPad, iPadImageName());
  return files;
}

bool Record::startImageExists() const {
  return QFile::exists(shippedPath(name + ".png")) || isCached(startImageName());
}

bool Record::iPadImageExists() const { return !isPhone() && isCached(iPadImageName()); }

Image Record::startImage() const {
  return pictureAt(isCached(startImageName()) ? cachePath(startImageName()) : shippedPath(name + ".png"));
}

Image Record::inAppImage() const {
  const QSize fitting = isPhone() ? QSize(440, 564) : QSize(700, 652);
  const Image cached = pictureAt(cachePath(inAppImageName()));
  if (cached.pixels.size() == fitting || cached.pixels.size() == fitting * 2) return cached;
  const Image shipped = pictureAt(shippedPath(name + ".jpg"));
  return shipped.isNull() ? startImage() : shipped;  // every listed application has that one
}

Image Record::iPadImage() const { return isPhone() ? Image() : pictureAt(cachePath(iPadImageName())); }
Image Record::bannerImage() const { return pictureAt(cachePath(bannerImageName())); }

QJsonObject Record::iTunesData() const {
  QFile file(cachePath(iTunesDataName()));
  return file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object() : QJsonObject();
}

// --- What is shown of it ---------------------------------------------------------------------------------------------

QString Record::price() const { return isFree ? tr("Get") : tr("More info"); }

int Record::rating() const {
  const QJsonObject result = iTunesData().value("results").toArray().at(0).toObject();
  const double stars =
      std::max(result["averageUserRating"].toDouble(), result["averageUserRatingForCurrentVersion"].toDouble());
  return stars > 4.5 ? 3 : stars > 4 ? 2 : stars > 3.5 ? 1 : 0;
}

bool Record::isSoldOnTheSite() const { return name.startsWith("quillora_mac") || name.startsWith("quillora_android"); }

QUrl Record::page() const {
  if (!isSoldOnTheSite()) return storePageOfApp(appId);
  return makerPage(name.startsWith("quillora_mac") ? "/quilloramac/" : "/quillora/android/");
}

bool Record::isAppInstalled() const {
  return desktop().canOpenScheme(QString(name).remove("_free").remove('_').toLower());
}

bool Record::hasAppCampaignBegun(const QDateTime& now) const { return now >= date.startOfDay(); }

bool Record::isAppCampaignActive(const QDateTime& now) const {
  if (!hasAppCampaignBegun(now)) return false;
  return enddate > date ? now < enddate.startOfDay() : date.startOfDay().secsTo(now) <= kOpenCampaign;
}

QString Record::description() const {
  QStringList advertised;
  for (const Ad& ad : ads) advertised << ad.name;
  return QString(
             "[AdMorvaneAppAds name:%1 appId:%2 appTitle:%3 appDescription:%4 isFree:%5 isNew:%6 version:%7 date:%8 "
             "ads:%9]")
      .arg(name, appId, appTitle, appDescription, QString::number(isFree), QString::number(isNew),
           QString::number(version), date.toString("MM/dd/yyyy"), advertised.join(','));
}
