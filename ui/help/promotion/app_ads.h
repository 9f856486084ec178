#pragma once
// One application of the maker's catalogue, and the files that are cached for it.

#include <QDateTime>
#include <QJsonObject>

#include "kit/paint/image.h"

class AdMorvaneAppAds {
 public:
  // There is one record for a name in the cached copy of the catalogue (`local`), and one in the server's.
  static AdMorvaneAppAds& morvaneAppAdsWithName(const QString& name, bool local);
  static bool isKeyName(const QString& name);  // names become file names

  enum class AdType { Fullscreen, Regular };
  struct Ad {
    QString name;
    AdType type;
  };

  QString name, appId, appTitle, appDescription;
  bool isLocal = true, isFree = false, isNew = false, isIPad = false, isIPhone5Ready = false;
  int version = -1;  // while no catalogue describes it
  QDate date{1970, 1, 1}, enddate{1970, 1, 1};
  QList<Ad> ads;  // whom it advertises

  void setIPadAppId(const QString& identifier);
  void addAd(const QString& app, AdType type);
  int indexOfAd(const QString& app) const;  // −1: none
  bool isFullscreen(const QString& app) const;
  bool isRegular(const QString& app) const { return indexOfAd(app) >= 0 && !isFullscreen(app); }
  bool isBanner(const QString& app) const { return isFree && isFullscreen(app); }

  // Files are named without their ending.
  static QString endingOf(const QString& file);
  static QString cachePath(const QString& file);
  QString startImageName() const;
  QString inAppImageName() const;
  QString iPadImageName() const { return name + "_ipad"; }
  QString bannerImageName() const { return name + "_banner"; }
  QString iTunesDataName() const { return name + "_itunes"; }
  QStringList filesToDownloadFrom(const QString& listOwner) const;  // of a record of the server's

  bool startImageExists() const;
  bool iPadImageExists() const;
  Image startImage() const;
  Image inAppImage() const;
  Image iPadImage() const;
  Image bannerImage() const;
  QJsonObject iTunesData() const;

  QString price() const;  // the title of its button
  int rating() const;     // 0 none, 1 four stars, 2 four and a half, 3 five
  QUrl page() const;      // where to get it; none while the settings don't tell
  bool isSoldOnTheSite() const;
  bool isAppInstalled() const;
  bool hasAppCampaignBegun(const QDateTime& now = QDateTime::currentDateTime()) const;
  bool isAppCampaignActive(const QDateTime& now = QDateTime::currentDateTime()) const;
  QString description() const;
};
