#include "services/secrets/keyring.h"

#include <qt6keychain/keychain.h>

#include "services/app.h"

namespace {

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

void Keyring::store(const Name& name, const QString& secret) {
  QKeychain::Job* job = nullptr;
  if (secret.isEmpty()) {
    job = &makeJob<QKeychain::DeletePasswordJob>(name.service, name.account);
  } else {
    auto& writing = makeJob<QKeychain::WritePasswordJob>(name.service, name.account);
    writing.setTextData(secret);
    job = &writing;
  }
  QObject::connect(job, &QKeychain::Job::finished, &listener_, [job, task = app().beginBackgroundTask()] {
    if (job->error() && job->error() != QKeychain::EntryNotFound)
      qWarning("The keyring didn't take the change to \"%s\"; it holds until the application ends. %s",
               qPrintable(job->service()), qPrintable(job->errorString()));
    app().endBackgroundTask(task);
  });
  job->start();
}
