#include "services/secrets/keyring.h"

#include <qt6keychain/keychain.h>

#include <QElapsedTimer>

#include "services/app.h"

namespace {

// The first time a desktop may ask for a wallet's password, or for a new wallet. The bus gives up after 25 seconds, the
// question stays.
constexpr int kBusPatience = 20'000;  // milliseconds
constexpr int kMoreTries = 24;        // ten minutes

// A job deletes itself when it has ended. Jobs run in the order in which they were started.
template <class Job>
Job& makeJob(const QString& service, const QString& account) {
  Job& job = *std::make_unique<Job>(service).release();
  job.setKey(account);
  job.setInsecureFallback(false);  // that would be a clear file
  return job;
}

}  // namespace

void Keyring::fetch(const Name& name, Read done) {
  auto& job = makeJob<QKeychain::ReadPasswordJob>(name.service, name.account);
  QObject::connect(&job, &QKeychain::Job::finished, &listener_,
                   [&job, done = std::move(done)] { done(job.error() ? QString() : job.textData()); });
  job.start();
}

void Keyring::store(const Name& name, const QString&) {
  const auto task = std::make_shared<int>();
  const auto letGo = [task] { app().endBackgroundTask(*task); };
  *task = app().beginBackgroundTask(letGo);
  storeWhatIsKnown(name, kMoreTries, letGo);
}

void Keyring::storeWhatIsKnown(const Name& name, int moreTries, const std::function<void()>& ended) {
  const QString secret = known(name.service, name.account);  // by the next try it may be another one
  QKeychain::Job* job = nullptr;
  if (secret.isEmpty()) {
    job = &makeJob<QKeychain::DeletePasswordJob>(name.service, name.account);
  } else {
    auto& writing = makeJob<QKeychain::WritePasswordJob>(name.service, name.account);
    writing.setTextData(secret);
    job = &writing;
  }
  QElapsedTimer clock;
  clock.start();
  QObject::connect(job, &QKeychain::Job::finished, &listener_, [=, this] {
    const bool stillAsks = job->error() == QKeychain::OtherError && clock.elapsed() > kBusPatience;
    if (stillAsks && moreTries > 0) return storeWhatIsKnown(name, moreTries - 1, ended);
    if (job->error() && job->error() != QKeychain::EntryNotFound) {
      qWarning("The keyring didn't take the change to \"%s\"; it holds until the application ends. %s",
               qPrintable(job->service()), qPrintable(job->errorString()));
      if (!secret.isEmpty() && job->error() != QKeychain::AccessDeniedByUser) notKept();
    }
    ended();
  });
  job->start();
}
