#pragma once
// A copy into the folder that the user's Dropbox program keeps in step. There is no sign-in, and nothing that is there
// is ever replaced: the newcomer gets a number.

#include "sharing/upload/sharer.h"

class QuilloraSharingDropbox : public QuilloraSharing {
 public:
  QuilloraSharingDropbox();

  void uploadImage(const QByteArray& png, const QString& name, UploadDone done);  // its name gets the ending "png"
  void uploadData(const QByteArray& data, const QString& name, UploadDone done);
  // Or a whole folder. `toPath` is a folder below our own, which is "/".
  void uploadFileAtPath(const QString& path, const QString& toPath, const QString& name, UploadDone done);

 private:
  void addTask(const QString& toPath, const QString& name, std::function<bool(const QString& target)> write,
               UploadDone done);
};
