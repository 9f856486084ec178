#pragma once
// Daily activities: prompts to draw over, which arrive as ready-made drawings in a folder of their own. Four come with
// the application, more from the record database. An edition without them ("TollenEdition") leaves the store idle.

#include <QUrl>
#include <QVariantMap>

#include "document/drawing_host.h"
#include "services/cloud/record_database.h"
#include "sharing/community/activities/activity_package.h"

class Queue;

class QuilloraCKActivity : public Object, public DailyActivities {
 public:
  static constexpr const char* kOpenedKey = "QuilloraDailyActivitiesOpened";  // user default: the folder was seen
  QuilloraCKActivity();
  static QuilloraCKActivity& sharedInstance();
  bool idle;  // as the edition says

  void prepare() override;  // writes those of our own that were never written
  void fetch();             // and a page of those that are new in the database

  bool isRecordAvailable(const QString& name) const override;
  QString titleOfRecord(const QString& name) const { return valueOf(name, "title"); }
  QString localizedTitleOfRecord(const QString& name) const;
  QString authorOfRecord(const QString& name) const { return valueOf(name, "author"); }
  QUrl linkOfRecord(const QString& name) const;  // a web address, or empty
  static QString activityRecordId(const QString& package);

  // Copies for the user defaults: without null values, and all others as texts.
  static QVariantMap toPropertyObject(const QVariantMap& object);
  static QVariantList toPropertyList(const QVariantList& list);

 private:
  QString valueOf(const QString& name, const char* key) const { return info_[name].toMap()[key].toString(); }
  QString packageOf(const QString& name) const { return path_ + '/' + name + ".qlk"; }
  void remember(const QString& name, const QVariantMap& entry);
  void saveRecord(const Record& record);
  void write(const QString& name, std::function<QImage()> picture);

  QString path_;
  ActivityPaper paper_;
  QVariantMap info_;
  Ref<Queue> writes_;
};
