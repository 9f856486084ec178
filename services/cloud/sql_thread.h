#pragma once
// Qt wants a connection to stay on one thread, and the loop's workers come and go: they hand their job to this one.

#include <future>
#include <memory>

#include "services/cloud/server_line.h"
#include "services/cloud/sql_connection.h"

class SqlThread {
 public:
  // A connection that is silent for so long makes room for others on the server, and opens again for the next job.
  explicit SqlThread(SqlAddress address, std::chrono::milliseconds longestSilence = std::chrono::minutes(1));
  ~SqlThread();

  // Waits for the job. A server that takes too long or sends too much loses its connection. The job ends soon then, but
  // later than this call: it must own all that it touches.
  [[nodiscard]] Failure perform(bool writes, std::function<void(SqlConnection&)> job, Traffic traffic = {});

 private:
  bool waitsInVain(const std::future<Failure>& result, Traffic traffic) const;
  struct Worker;
  const SqlAddress address_;
  const std::chrono::milliseconds longestSilence_;
  std::unique_ptr<Worker> worker_;
};
