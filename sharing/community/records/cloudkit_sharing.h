#pragma once
// Posts one drawing. It ends in exactly one of cloudkitSharingDidFail and cloudkitSharingDidSucceed; a warning may come
// before. Its delegate keeps it until then.

#include <QImage>

#include "services/cloud/record_database.h"

class CloudkitSharing;

struct CloudkitSharingDelegate {
  virtual ~CloudkitSharingDelegate() = default;
  virtual void cloudkitSharingDidFail(CloudkitSharing&, const QString& message) {}
  virtual void cloudkitSharingDidSucceed(CloudkitSharing&, int contestId) {}
  virtual void cloudkitSharingWarning(CloudkitSharing&, const QString& message) {}
};

class CloudkitSharing : public Object {
 public:
  Delegate<CloudkitSharingDelegate> delegate;

  // Names the drawing of the next post, and of that one only: the same drawing twice in a row is refused, unless its
  // post was deleted. When the drawing itself is deleted, another one may have its name.
  static void setFilename(const QString& name);
  static void postWasDeleted(const QString& post);
  static QString getCKErrorMessage(const Failure& failure);  // localised

  // No URL: the drawing on the canvas.
  void shareImageOnCloudkit(const QImage& image, const QString& url, const QString& email, const QString& name,
                            const QString& title);
  QImage sharedImage() const { return sharedImage_; }
  QString sharedURL() const { return sharedURL_; }

  struct Facts {  // of the drawing
    qint64 strokes = 0;
    bool usesPhoto = false;
    QString parent;
  };

 private:
  void checkPermission();
  bool isImageNewShare() const;  // remembers it as the last one shared
  void resetpreviousImageSharedAfterFailure() const;
  void iCloudUserIDWithCompletionHandler(std::function<void(const Record& user)> completion);
  void uploadImage(const Record& user);
  void describe(const Record& user);
  void removeUnconfirmed();
  void save();
  void addPhotoRecord(const Failure& failure);
  void fail(const QString& message);

  RecordDatabase& database_ = RecordDatabase::shared();
  QImage sharedImage_;
  QString sharedURL_, authEmail_, authName_, imageName_, fileName_, albumID_;
  std::optional<Facts> facts_;  // none: the package doesn't tell
  Record post_;
};
