#pragma once
// What every outside network has: a name, credentials in the keyring, a sign-in. Sharers live as long as the app
// (sharers.h), on the main thread. Each upload calls its completion exactly once, in a later turn of the loop.

#include <QStringList>
#include <optional>

#include "sharing/upload/forms.h"

class QuilloraAlertView;

using UploadDone = std::function<void(std::optional<Error>)>;  // nothing: it has arrived

class QuilloraSharing : public Object {
 public:
  using Failed = std::function<void(std::optional<Error>)>;  // nothing: the user has cancelled
  struct Description {
    QString title;         // as the user knows the network
    QString sharerName;    // of its entries in the keyring
    QStringList settings;  // all that it needs
    QStringList required;  // the entries that make a sign-in
    QStringList optional;
  };
  explicit QuilloraSharing(Description description) : description_(std::move(description)) {}

  QString title() const { return description_.title; }
  QString sharerName() const { return description_.sharerName; }
  bool isSetUp() const;

  // The keyring may first have to be unlocked: what is stored counts once this has answered.
  void readCredentials(std::function<void()> done);
  bool authentIsNeeded() const;
  // A second call takes over the sign-in that is under way; the first caller hears that it was cancelled.
  void authentWithSuccess(std::function<void()> success, Failed failure);
  virtual void logout();

  QString getAuthValueForKey(const QString& key) const;  // empty: there is none
  void setAuthValue(const QString& value, const QString& key);
  void removeAuthValueForKey(const QString& key) { setAuthValue({}, key); }

 protected:
  virtual void beginSignIn() { warnOfAuthentSuccess(); }  // ends in one of the two below
  void warnOfAuthentSuccess();
  void warnOfAuthentFailureWithError(std::optional<Error> error);

  Error error(const QString& text) const;
  Error wrongPassword() const;
  Error signInFailed() const;  // in the browser, or with a token
  Error uploadFailed() const;
  std::optional<Error> failureOf(const HttpReply& upload) const;  // or that nobody knows whether it has arrived
  static QUrl addressAt(const QString& hostSetting, const QString& path, const FormValues& query = {});
  Weak<Transfer> send(HttpRequest request, Transfer::Done done);  // a 401 signs out
  // A step of the sign-in, which the user sees and can cancel; then the sign-in ends, and `done` doesn't run.
  void sendForSignIn(HttpRequest request, Transfer::Done done);
  void displayActivity(const QString& text);
  void hideActivityIndicator();

 private:
  QString service() const { return "Quillora_auth_" + sharerName(); }
  void read(QStringList keys, std::function<void()> done);

  const Description description_;
  std::function<void()> authentSuccessBlock_;
  Failed authentFailureBlock_;
  Ref<QuilloraAlertView> activity_;
};
