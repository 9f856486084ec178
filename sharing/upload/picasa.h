#pragma once
// The user's web albums, by account name and password. Its sign-in and its entries in the keyring are called
// "CloudKit".

#include "sharing/upload/sharer.h"

class QuilloraSharingCloudkit : public QuilloraSharing {
 public:
  QuilloraSharingCloudkit();

  void storeLogin(const QString& login, const QString& pass);
  void uploadImage(const QByteArray& png, const QString& name, UploadDone done);

 private:
  void beginSignIn() override;
  void transfer(const QByteArray& png, const QString& name, UploadDone done);
};
