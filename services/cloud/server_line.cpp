#include "services/cloud/server_line.h"

#include <fcntl.h>
#include <linux/tcp.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <QByteArray>
#include <filesystem>

namespace {

bool leadsTo(int port, int socket) {
  union {
    sockaddr any;
    sockaddr_in ip4;
    sockaddr_in6 ip6;
    sockaddr_un file;
  } peer{};
  socklen_t length = sizeof(peer);
  if (::getpeername(socket, &peer.any, &length) != 0) return false;
  if (peer.any.sa_family == AF_INET) return ntohs(peer.ip4.sin_port) == port;
  if (peer.any.sa_family == AF_INET6) return ntohs(peer.ip6.sin6_port) == port;
  return peer.any.sa_family == AF_UNIX &&
         QByteArray(peer.file.sun_path).endsWith(".s.PGSQL." + QByteArray::number(port));
}

template <class Use>
void forEachSocketTo(int port, Use use) {
  std::error_code ignored;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd", ignored)) {
    // A copy of our own: the driver may close its socket meanwhile, and somebody else get the number.
    const int socket = ::fcntl(std::stoi(entry.path().filename()), F_DUPFD_CLOEXEC, 0);
    if (socket < 0) continue;
    if (leadsTo(port, socket)) use(socket);
    ::close(socket);
  }
}

}  // namespace

qint64 ServerLine::bytesReceived() const {
  qint64 sum = 0;
  forEachSocketTo(port_, [&sum](int socket) {
    tcp_info facts{};
    socklen_t length = sizeof(facts);
    if (::getsockopt(socket, IPPROTO_TCP, TCP_INFO, &facts, &length) == 0) sum += qint64(facts.tcpi_bytes_received);
  });
  return sum;
}

void ServerLine::cut() const {
  forEachSocketTo(port_, [](int socket) { ::shutdown(socket, SHUT_RDWR); });
}
