#include "services/cloud/sql_thread.h"

#include <condition_variable>
#include <future>
#include <thread>

namespace {

constexpr std::chrono::seconds kPatience(30);
constexpr std::chrono::milliseconds kBetweenLooks(5);  // a server nearby sends 10 MB in that time
constexpr qint64 kSlowestLine = 16 << 10;              // bytes a second
constexpr qint64 kMostReceivedOnALine = 16 << 20;      // bytes

struct Mailbox {
  std::mutex mutex;
  std::condition_variable filled;
  std::packaged_task<Failure(SqlConnection&)> job;
  bool closed = false;

  void serve(SqlAddress address, std::stop_token stop, std::chrono::milliseconds longestSilence) {
    SqlConnection connection(std::move(address), std::move(stop));
    const auto isCalled = [this] { return closed || job.valid(); };
    for (;;) {
      std::unique_lock lock(mutex);
      if (!filled.wait_for(lock, longestSilence, isCalled)) {
        lock.unlock();
        connection.leaveServer();
        lock.lock();
        filled.wait(lock, isCalled);
      }
      if (closed) return;
      auto next = std::move(job);
      lock.unlock();
      next(connection);
    }
  }

  void close() {
    std::scoped_lock lock(mutex);
    closed = true;
    filled.notify_one();
  }
};

}  // namespace

struct SqlThread::Worker {
  Worker(const SqlAddress& address, std::chrono::milliseconds longestSilence)
      : thread([mailbox = mailbox, address, longestSilence](std::stop_token stop) {
          mailbox->serve(address, std::move(stop), longestSilence);
        }) {}
  ~Worker() { mailbox->close(); }
  std::shared_ptr<Mailbox> mailbox = std::make_shared<Mailbox>();
  std::jthread thread;
};

bool SqlThread::waitsInVain(const std::future<Failure>& result, Traffic traffic) const {
  const QDeadlineTimer patience(kPatience + std::chrono::seconds(traffic.sent / kSlowestLine));
  const ServerLine line(address_.port());
  const qint64 before = address_.isServer() ? line.bytesReceived() : 0;
  while (result.wait_for(kBetweenLooks) != std::future_status::ready) {
    if (patience.hasExpired()) return true;
    if (address_.isServer() && line.bytesReceived() - before > traffic.mostReceived) return true;
  }
  return false;
}

SqlThread::SqlThread(SqlAddress address, std::chrono::milliseconds longestSilence)
    : address_(std::move(address)), longestSilence_(longestSilence) {}
SqlThread::~SqlThread() = default;

Failure SqlThread::perform(bool writes, std::function<void(SqlConnection&)> job, Traffic traffic) {
  if (!worker_) worker_ = std::make_unique<Worker>(address_, longestSilence_);
  std::packaged_task<Failure(SqlConnection&)> task([writes, job = std::move(job)](SqlConnection& connection) {
    return connection.perform(writes, [&] { job(connection); });
  });
  auto result = task.get_future();
  {
    std::scoped_lock lock(worker_->mailbox->mutex);
    worker_->mailbox->job = std::move(task);
    worker_->mailbox->filled.notify_one();
  }
  if (waitsInVain(result, traffic)) {
    worker_->thread.request_stop();
    // It may just be trying another of the server's addresses.
    for (int looks = 0;
         looks < 200 && address_.isServer() && result.wait_for(kBetweenLooks) == std::future_status::timeout; ++looks)
      ServerLine(address_.port()).cut();
    worker_->thread.detach();
    worker_.reset();
    return recordError(RecordError::NetworkFailure, "The database doesn't answer, or answers without end.");
  }
  const Failure failure = result.get();
  // As long as a connection lasts, the driver keeps the room that its largest answer took.
  if (address_.isServer() && ServerLine(address_.port()).bytesReceived() > kMostReceivedOnALine) worker_.reset();
  return failure;
}
