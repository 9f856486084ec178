#pragma once
// A catalogue of other applications, as a check of the server would have left it in the cache.

#include <QDir>

#include "services/app.h"
#include "ui/help/promotion/ad_manager.h"

// `apps`: the elements of the applications. All that `names` lists are promoted, and downloaded by both devices.
inline QByteArray catalogueOf(const QStringList& names, const QString& apps, const QString& images = {}) {
  const QString ads = "<regular-ad>" + names.join("</regular-ad><regular-ad>") + "</regular-ad>";
  return QString(
             "<ad-manager><settings><images-url>%1</images-url><portrait-folder>tall/</portrait-folder></settings>"
             "<ads><morvane_global>%2</morvane_global><quillora>%2</quillora><quillora_ipad>%2</quillora_ipad>%3</ads>"
             "</ad-manager>")
      .arg(images, ads, apps)
      .toUtf8();
}

inline void installCatalogue(const QStringList& names, const QString& apps) {
  QDir().mkpath(app().files.caches);
  AdManager::sharedManager().checkAds();
  app().files.write(app().files.caches + "/addata-v4.xml", catalogueOf(names, apps));
  int number = 0;
  for (const QString& name : names)
    QImage(app().bundle.path(QString("quillora.folders.drawing.%1.jpg").arg(number++ % 6 + 1)))
        .scaledToWidth(400, Qt::SmoothTransformation)
        .save(AdMorvaneAppAds::cachePath(AdMorvaneAppAds::morvaneAppAdsWithName(name, true).startImageName()));
  AdManager::sharedManager().checkAds();
}

inline void installSampleCatalogue() {
  installCatalogue({"first", "second"},
                   "<first><id>11</id><title>First sample</title><description>What it does, in a sentence."
                   "</description><free>true</free><date>01/01/2001</date><end-date>01/01/2999</end-date></first>"
                   "<second><id>22</id><title>Second sample</title><new>true</new></second>");
}
