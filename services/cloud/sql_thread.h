#pragma once
// Qt wants a connection to stay on one thread, and the loop's workers come and go: they hand their job to this one.

#include <memory>

#include "services/cloud/sql_connection.h"

class SqlThread {
 public:
  explicit SqlThread(SqlAddress address);
  ~SqlThread();

  // Waits for the job. A server that stays silent too long loses its connection, and the job may still be running:
  // it must own all that it touches. `bytes` are what it sends: a picture takes its time on a slow line.
  [[nodiscard]] Failure perform(bool writes, std::function<void(SqlConnection&)> job, qint64 bytes = 0);

 private:
  struct Worker;
  SqlAddress address_;
  std::unique_ptr<Worker> worker_;
};
