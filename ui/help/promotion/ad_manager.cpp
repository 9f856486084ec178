#include "ui/help/promotion/ad_manager.h"

#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QUrlQuery>

#include "services/app.h"
#include "services/bundle_info.h"
#include "services/network/addresses.h"
#include "services/network/network.h"
#include "services/settings.h"
#include "ui/help/maker_pages.h"
#include "ui/help/promotion/ad_view.h"

namespace {
using Record = AdMorvaneAppAds;
const QString kVersionKey = "AdManagerVersion", kNextCheckKey = "AdManagerNextCheck", kLookupEnding = "_itunes";
constexpr qint64 kVersion = 200201018, kDay = 86400, kCatalogueLimit = 1 << 20, kFileLimit = 8 << 20;
constexpr double kCheckDelay = 10;  // seconds after the start

QString cachedCopy() { return app().files.caches + "/addata-v4.xml"; }
QUrl catalogueAddress() { return pageOfSetting("promotion/server", "/Ads/addata-v4.xml"); }

QByteArray contents(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.read(kCatalogueLimit) : QByteArray();
}

bool store(const QString& path, const QByteArray& data) {
  return QDir().mkpath(app().files.caches) && app().files.write(path, data);
}
}  // namespace

AdManager::AdManager() : portrait(!app().bundle.info("UIInterfaceOrientation").toString().contains("Landscape")) {}

AdManager& AdManager::sharedManager() { return app().shared<AdManager>(); }

void AdManager::checkAds(bool force) {
  if (state_ == State::Fetching || state_ == State::Downloading || (state_ == State::Scheduled && !force)) return;
  loop().cancel(this, "checkServer");
  state_ = State::Idle;
  if (app().defaults.integerForKey(kVersionKey) != kVersion) installDefaultFile();
  localAdDataReceived(contents(cachedCopy()));
  if (catalogueAddress().isEmpty()) return;

  const qint64 now = QDateTime::currentSecsSinceEpoch(), due = app().defaults.integerForKey(kNextCheckKey);
  if (!force && due >= now) {
    qCInfo(adLog, "Local XML is recent (#%lld > #%lld)", due, now);
    return;
  }
  storeNextCheck_ = now + kDay;
  state_ = State::Scheduled;
  if (force) return checkServer();
  qCInfo(adLog, "AdManager will check XML on server (#%lld > #%lld)", now, due);
  loop().after(kCheckDelay, this, "checkServer", [this] { checkServer(); });
}

void AdManager::installDefaultFile() {
  qCInfo(adLog, "Copying default files");
  QString file = app().device.isPhone() ? QString() : app().bundle.path("addata-v4-ipad.xml");
  if (file.isEmpty()) file = app().bundle.path("addata-v4.xml");
  qCInfo(adLog, "Found this file in resources: %s", qPrintable(file));
  if (store(cachedCopy(), contents(file))) app().defaults.set(kVersionKey, kVersion);
}

// --- The lists -------------------------------------------------------------------------------------------------------

void AdManager::localAdDataReceived(const QByteArray& xml) {
  if (!parseAdData(xml, true, places)) {
    state_ = State::Unreadable;
    return;
  }
  for (Apps* list : {&onStart_, &onBanner_, &otherApps_}) list->clear();
  for (const Record::Ad& ad : Record::morvaneAppAdsWithName("morvane_global", true).ads) {
    const Record& other = Record::morvaneAppAdsWithName(ad.name, true);
    if (ad.name == "quillora" || !other.hasAppCampaignBegun() || !other.startImageExists() || other.isAppInstalled())
      continue;
    if (other.isAppCampaignActive())
      otherApps_.prepend(&other);
    else
      otherApps_.append(&other);
  }
  if (otherApps_.isEmpty()) return;
  if (const auto found = std::ranges::find_if(otherApps_, &Record::iPadImageExists);
      !feature_ && found != otherApps_.end())
    feature_ = *found;
  onStart_ << otherApps_[qsizetype(app().random() % quint64(otherApps_.size()))];
}

const AdMorvaneAppAds& AdManager::androidApp() { return Record::morvaneAppAdsWithName("quillora_android", true); }

AdManager::Apps AdManager::appsToDisplayOnCards() const {
  return androidApp().isAppCampaignActive() ? Apps{&androidApp()} + otherApps_ : otherApps_;
}

int AdManager::indexForOtherAppName(const QString& name) const {
  return int(otherApps_.indexOf(&Record::morvaneAppAdsWithName(name, true)));
}

// --- The server ------------------------------------------------------------------------------------------------------

// A request without an answer ends the check for this run; the next start tries again.
void AdManager::fetch(const QUrl& address, qint64 sizeLimit, void (AdManager::*received)(const QByteArray&)) {
  qCInfo(adLog, "URL: %s", qPrintable(addressForLog(address)));
  network().send({.address = address, .sizeLimit = sizeLimit},
                 [self = Weak<AdManager>(this), received](const HttpReply& reply) {
                   if (reply.error && !reply.failedWith(NetworkFailure::TooLarge)) return;
                   if (self) (self.get()->*received)(reply.ok() ? reply.body : QByteArray());
                 });
}

void AdManager::checkServer() {
  qCInfo(adLog, "Checking server");
  state_ = State::Fetching;
  fetch(catalogueAddress(), kCatalogueLimit, &AdManager::currentAdDataReceived);
}

void AdManager::currentAdDataReceived(const QByteArray& xml) {
  if (!parseAdData(xml, false, places)) {
    state_ = State::Unreadable;
    return;
  }
  adData_ = xml;
  const QString own = app().device.isPhone() ? "quillora" : "quillora_ipad";
  for (const Record::Ad& ad : Record::morvaneAppAdsWithName(own, false).ads)
    filesToDownload_ << Record::morvaneAppAdsWithName(ad.name, false).filesToDownloadFrom(own);
  filesToDownload_.removeIf([this](const QString& file) { return !isSafeAddress(addressOf(file)); });
  state_ = State::Downloading;
  delegate->managerDidStartDownloadingImages(*this);
  downloadLastFile();
}

QUrl AdManager::addressOf(const QString& file) const {
  if (!file.endsWith(kLookupEnding)) {
    const bool inFolder = file.contains("_start") || file.endsWith("_banner");
    const QString folder = !inFolder ? QString() : portrait ? places.portraitFolder : places.landscapeFolder;
    return QUrl(places.imagesURL + folder + file + Record::endingOf(file));
  }
  const QString name = file.chopped(kLookupEnding.size());
  QString identifier = Record::morvaneAppAdsWithName(name, true).appId;
  if (identifier.isEmpty()) identifier = Record::morvaneAppAdsWithName(name, false).appId;  // new in the catalogue
  QUrl lookup = pageOfSetting("store/lookup", "/lookup");
  if (lookup.isEmpty() || identifier.isEmpty()) return {};
  lookup.setQuery(QUrlQuery{{"id", identifier}, {"country", app().device.country}});
  return lookup;
}

void AdManager::downloadLastFile() {
  if (!filesToDownload_.isEmpty())
    return fetch(addressOf(filesToDownload_.last()), kFileLimit, &AdManager::fileReceived);
  delegate->managerDidFinishDownloadingImages(*this);
  qCInfo(adLog, "Up to date");
  state_ = State::UpToDate;
  if (store(cachedCopy(), std::exchange(adData_, {}))) app().defaults.set(kNextCheckKey, storeNextCheck_);
}

void AdManager::fileReceived(const QByteArray& data) {
  const QString file = filesToDownload_.takeLast();
  const bool isJson = file.endsWith(kLookupEnding);
  const bool isSound = isJson ? !QJsonDocument::fromJson(data).isNull()
                              : !QImage::fromData(data, "PNG").isNull() || !QImage::fromData(data, "JPEG").isNull();
  if (!isSound)
    qCInfo(adLog, "Downloading error: Bad %s format!", isJson ? "json" : "image");
  else if (!store(Record::cachePath(file), data))
    qCWarning(adLog, "%s can't be cached.", qPrintable(file));
  downloadLastFile();
}

// --- Rating ----------------------------------------------------------------------------------------------------------

void AdManager::rateThisAppWithDialogView(View& host) { VeskAdView::showOnBoardingOnView(host, "Basic", 0, {}, true); }

void AdManager::rateQuestionWasAnswered(RateAnswer answer) {
  if (answer == RateAnswer::Rate) openPage(storePageOfApp(settings().text("store/app_id")));
  if (answer != RateAnswer::Later) app().defaults.set("AdManagerRated", buildNumber(app().bundle));
}
