#pragma once
// The user's passwords and tokens, by service and account. This base class keeps them in memory only; the application
// has the desktop's keyring behind it. They are never written to a file of ours. Main thread only.

#include <QString>
#include <map>

#include "services/base.h"

class Secrets {
 public:
  using Read = std::function<void(const QString& secret)>;  // empty: there is none
  virtual ~Secrets() = default;

  // Answers once, in a later turn of the loop: a keyring may first ask the user to unlock it.
  void read(const QString& service, const QString& account, Read done);
  // What was read or written in this run, at once.
  QString known(const QString& service, const QString& account) const;
  // Holds at once. If the keyring refuses, the secret lasts until the application ends.
  void write(const QString& service, const QString& account, const QString& secret);
  void remove(const QString& service, const QString& account) { write(service, account, {}); }
  Signal<> notKept;  // a secret that was written will be asked for again at the next start

 protected:
  struct Name {
    QString service, account;
    bool operator<(const Name& other) const {
      return std::tie(service, account) < std::tie(other.service, other.account);
    }
  };
  virtual void fetch(const Name& name, Read done) { done({}); }
  virtual void store(const Name& name, const QString& secret) {}  // empty: takes it out

 private:
  std::map<Name, QString> memory_;
};

Secrets& secrets();  // of the current app
