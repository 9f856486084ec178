#pragma once
// The HTTP server of all tests: real sockets on 127.0.0.1, served on the test's own thread.
//
//   LoopbackServer server;
//   server.on("/v2/user/info", {.body = "{}"});
//   network().get(server.address("/v2/user/info"), …);
//   stage.settle();  // the answer has been delivered
//
// The clock stands still while a request is on the wire, so a slow machine never causes a time-out. A request that the
// server holds isn't waited for: stage.wait(30) then lets its time-out pass.

#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUrlQuery>

#include "services/network/network.h"

struct ServedRequest {
  QByteArray method;
  QUrl address;         // whole, with the query
  HttpHeaders headers;  // names in lower case
  QByteArray body;

  QString path() const { return address.path(); }
  QString query(const QString& name) const { return QUrlQuery(address).queryItemValue(name, QUrl::FullyDecoded); }
};

struct ServedReply {
  // Sent; not sent before release(); the connection ends in the middle of it; or before its first byte.
  enum Manner { Whole, Held, Cut, HungUp };
  int status = 200;
  QByteArray body;
  HttpHeaders headers;
  Manner manner = Whole;
};

class LoopbackServer {
 public:
  using Handler = std::function<ServedReply(const ServedRequest&)>;
  LoopbackServer();
  ~LoopbackServer();

  QUrl address(const QString& pathAndQuery = {}) const;
  // The path "*" stands for all that have no answer of their own; without it they get 404.
  void on(const QString& path, const ServedReply& reply);
  void handle(const QString& path, Handler handler);
  void release();  // sends what was held

  QList<ServedRequest> requests;  // in the order of arrival

  static bool holds(const Transfer& transfer);  // any server

 private:
  struct Held {
    QPointer<QTcpSocket> socket;
    ServedReply reply;
    Weak<Transfer> transfer;
  };
  void serve(QTcpSocket& socket, const ServedRequest& request);

  QMap<QString, Handler> handlers_;
  QList<Held> held_;
  QTcpServer listener_;
};

// Lets the toolkit deliver what real sockets, processes and file watchers have to say, and the loop run what is due,
// until `done`. The loop's clock stands still. False: that didn't come about in a minute of real time.
[[nodiscard]] bool awaitOutside(const std::function<bool()>& done);

// Until workers are idle and every request of the current app has been answered or is held. Stage::settle() does this.
void settleWithNetwork();
