#include "services/secrets/secrets.h"

#include "services/replaceable.h"

void Secrets::read(const QString& service, const QString& account, Read done) {
  const Name name{service, account};
  const auto answer = [this, name, done = std::move(done)](const QString& fetched) {
    if (!fetched.isEmpty()) memory_.try_emplace(name, fetched);  // what was written meanwhile is newer
    loop().post([this, name, done] { done(known(name.service, name.account)); });
  };
  if (memory_.contains(name))
    answer({});
  else
    fetch(name, answer);
}

QString Secrets::known(const QString& service, const QString& account) const {
  const auto found = memory_.find({service, account});
  return found == memory_.end() ? QString() : found->second;
}

void Secrets::write(const QString& service, const QString& account, const QString& secret) {
  memory_[{service, account}] = secret;
  store({service, account}, secret);
}

Secrets& secrets() { return currentService<Secrets>(); }
