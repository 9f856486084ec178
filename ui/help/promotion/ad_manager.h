#pragma once
// The catalogue of the maker's other applications. The lists come from the cached copy; the server's copy and its
// pictures are fetched once a day at most, and show at the next start. The copy that ships lists nothing, and without
// the setting "promotion/server" no server is asked.

#include <QUrl>

#include "services/base.h"
#include "ui/help/promotion/ad_parser.h"
#include "ui/help/promotion/app_ads.h"

class AdManager;
class View;

struct AdManagerDelegate {
  virtual ~AdManagerDelegate() = default;
  virtual void managerDidStartDownloadingImages(AdManager&) {}
  virtual void managerDidFinishDownloadingImages(AdManager&) {}
};

class AdManager : public Object {
 public:
  using Apps = QList<const AdMorvaneAppAds*>;  // records live as long as the application
  enum class State { Idle, Scheduled, Fetching, Downloading, UpToDate, Unreadable };

  AdManager();
  static AdManager& sharedManager();

  Delegate<AdManagerDelegate> delegate;
  AdPlaces places;
  bool portrait = true;

  void checkAds(bool force = false);
  State state() const { return state_; }

  const Apps& appsToDisplayOnStart() const { return onStart_; }    // one at most
  const Apps& appsToDisplayOnBanner() const { return onBanner_; }  // no catalogue fills it yet
  const Apps& appsToDisplayOnOtherApps() const { return otherApps_; }
  Apps appsToDisplayOnCards() const;  // the same, behind our version for Android while that has a campaign
  const AdMorvaneAppAds* appToDisplayForIPad() const { return feature_; }
  static const AdMorvaneAppAds& androidApp();
  int indexForOtherAppName(const QString& name) const;  // −1: none
  bool isCampaignAvailable() const { return !otherApps_.isEmpty() && otherApps_.first()->isAppCampaignActive(); }

  void rateThisAppWithDialogView(View& host);
  enum class RateAnswer { Rate, Later, Never };
  void rateQuestionWasAnswered(RateAnswer answer);

 private:
  void installDefaultFile();
  void localAdDataReceived(const QByteArray& xml);
  void checkServer();
  void currentAdDataReceived(const QByteArray& xml);
  void downloadLastFile();
  QUrl addressOf(const QString& file) const;
  void fileReceived(const QByteArray& data);
  void fetch(const QUrl& address, qint64 sizeLimit, void (AdManager::*received)(const QByteArray&));

  State state_ = State::Idle;
  Apps onStart_, onBanner_, otherApps_;
  const AdMorvaneAppAds* feature_ = nullptr;
  QByteArray adData_;  // the server's copy, until its files are here
  QStringList filesToDownload_;
  qint64 storeNextCheck_ = 0;
};
