#include "tests/support/loopback_server.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QTcpSocket>
#include <QTimer>

#include "services/loop.h"

using namespace std::chrono_literals;

namespace {

QList<const LoopbackServer*>& servers() {
  static QList<const LoopbackServer*> all;
  return all;
}

// Nothing until all of it has arrived.
std::optional<ServedRequest> parse(const QByteArray& bytes, const QUrl& server) {
  const qsizetype headEnd = bytes.indexOf("\r\n\r\n");
  if (headEnd < 0) return {};
  QByteArrayList lines = bytes.first(headEnd).split('\n');
  const QByteArrayList words = lines.takeFirst().split(' ');
  ServedRequest request{.method = words[0], .address = QUrl::fromEncoded(server.toEncoded() + words.value(1))};
  for (const QByteArray& line : lines) {
    const qsizetype colon = line.indexOf(':');
    request.headers.insert(line.left(colon).toLower(), line.mid(colon + 1).trimmed());
  }
  const qsizetype bodyStart = headEnd + 4;
  if (bytes.size() - bodyStart < request.headers.value("content-length").toLongLong()) return {};
  request.body = bytes.sliced(bodyStart);
  return request;
}

void send(QTcpSocket& socket, const ServedReply& reply) {
  if (reply.manner == ServedReply::HungUp) return socket.disconnectFromHost();
  const qsizetype promised = reply.body.size() + (reply.manner == ServedReply::Cut ? 1 : 0);
  QByteArray head = "HTTP/1.1 " + QByteArray::number(reply.status) + " Status\r\nConnection: close\r\n";
  head += "Content-Length: " + QByteArray::number(promised) + "\r\n";
  for (auto [name, value] : reply.headers.asKeyValueRange()) head += name + ": " + value + "\r\n";
  socket.write(head + "\r\n" + reply.body);
  socket.disconnectFromHost();
}

Weak<Transfer> senderOf(const ServedRequest& request) {
  for (const Ref<Transfer>& transfer : network().underWay()) {
    const QUrl address = transfer->address();
    if (address.port() == request.address.port() && address.path() == request.path() &&
        !LoopbackServer::holds(*transfer))
      return transfer;
  }
  return {};
}

bool wireIsQuiet() {
  return std::ranges::all_of(network().underWay(), [](auto& transfer) { return LoopbackServer::holds(*transfer); });
}

}  // namespace

LoopbackServer::LoopbackServer() {
  if (!listener_.listen(QHostAddress::LocalHost)) qFatal("No port is free: %s", qPrintable(listener_.errorString()));
  servers().append(this);
  QObject::connect(&listener_, &QTcpServer::newConnection, [this] {
    while (QTcpSocket* socket = listener_.nextPendingConnection())  // the listener owns it
      QObject::connect(socket, &QTcpSocket::readyRead, [this, socket, bytes = QByteArray()]() mutable {
        bytes += socket->readAll();
        if (const auto request = parse(bytes, address())) serve(*socket, *request);
      });
  });
}

LoopbackServer::~LoopbackServer() { servers().removeOne(this); }

QUrl LoopbackServer::address(const QString& pathAndQuery) const {
  return QUrl("http://127.0.0.1:" + QString::number(listener_.serverPort()) + pathAndQuery);
}

void LoopbackServer::on(const QString& path, const ServedReply& reply) {
  handle(path, [reply](const ServedRequest&) { return reply; });
}

void LoopbackServer::handle(const QString& path, Handler handler) { handlers_[path] = std::move(handler); }

void LoopbackServer::serve(QTcpSocket& socket, const ServedRequest& request) {
  requests.append(request);
  const Handler handler = handlers_.value(request.path(), handlers_.value("*"));
  const ServedReply reply = handler ? handler(request) : ServedReply{.status = 404};
  if (reply.manner == ServedReply::Held)
    held_.append({&socket, reply, senderOf(request)});
  else
    send(socket, reply);
}

void LoopbackServer::release() {
  for (const Held& held : std::exchange(held_, {}))
    if (held.socket) send(*held.socket, held.reply);
}

bool LoopbackServer::holds(const Transfer& transfer) {
  for (const LoopbackServer* server : servers())
    for (const Held& held : server->held_)
      if (held.transfer == &transfer) return true;
  return false;
}

bool awaitOutside(const std::function<bool()>& done) {
  const QDeadlineTimer deadline(1min);
  QTimer heartbeat;  // `done` may come about without an event
  heartbeat.start(10ms);
  for (loop().settle(); !done(); loop().settle()) {
    if (deadline.hasExpired()) return false;
    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  return true;
}

void settleWithNetwork() {
  loop().settle();
  if (!wireIsQuiet() && !awaitOutside(wireIsQuiet)) qFatal("A request is neither answered nor held by a test server.");
}
