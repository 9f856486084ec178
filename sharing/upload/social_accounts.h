#pragma once
// Twitter and Facebook. A desktop keeps no accounts for them: the user gives the access token of theirs once, and it
// lies in the keyring until the service refuses it.

#include "sharing/upload/sharer.h"

class SocialAccount : public QuilloraSharing {
 public:
  virtual void post(const QByteArray& png, const QString& message, UploadDone done) = 0;

 protected:
  struct Field {
    QString key, placeholder;
  };
  using QuilloraSharing::QuilloraSharing;
  void askFor(const QList<Field>& fields);
  Transfer::Done reporting(const UploadDone& done) const;
};

class TwitterAccount : public SocialAccount {
 public:
  TwitterAccount();
  void post(const QByteArray& png, const QString& message, UploadDone done) override;

 private:
  void beginSignIn() override;
};

class FacebookAccount : public SocialAccount {
 public:
  FacebookAccount();
  void post(const QByteArray& png, const QString& message, UploadDone done) override;

 private:
  void beginSignIn() override;
};
