#include "services/cloud/sql_thread.h"

#include <condition_variable>
#include <future>
#include <thread>

namespace {

constexpr std::chrono::seconds kPatience(30);
constexpr qint64 kSlowestLine = 16 << 10;  // bytes a second

struct Mailbox {
  std::mutex mutex;
  std::condition_variable filled;
  std::packaged_task<Failure(SqlConnection&)> job;
  bool closed = false;

  void serve(SqlAddress address) {
    SqlConnection connection(std::move(address));
    for (;;) {
      std::unique_lock lock(mutex);
      filled.wait(lock, [this] { return closed || job.valid(); });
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
  explicit Worker(const SqlAddress& address) : thread(&Mailbox::serve, mailbox, address) {}
  ~Worker() { mailbox->close(); }
  std::shared_ptr<Mailbox> mailbox = std::make_shared<Mailbox>();
  std::jthread thread;
};

SqlThread::SqlThread(SqlAddress address) : address_(std::move(address)) {}
SqlThread::~SqlThread() = default;

Failure SqlThread::perform(bool writes, std::function<void(SqlConnection&)> job, qint64 bytes) {
  if (!worker_) worker_ = std::make_unique<Worker>(address_);
  std::packaged_task<Failure(SqlConnection&)> task([writes, job = std::move(job)](SqlConnection& connection) {
    return connection.perform(writes, [&] { job(connection); });
  });
  auto result = task.get_future();
  {
    std::scoped_lock lock(worker_->mailbox->mutex);
    worker_->mailbox->job = std::move(task);
    worker_->mailbox->filled.notify_one();
  }
  const auto patience = kPatience + std::chrono::seconds(bytes / kSlowestLine);
  if (result.wait_for(patience) == std::future_status::ready) return result.get();
  worker_->thread.detach();
  worker_.reset();
  return recordError(RecordError::NetworkFailure, "The database doesn't answer.");
}
