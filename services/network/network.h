#pragma once
// HTTP requests. Each has a time-out and a size limit, and answers exactly once, on the main thread, in a later turn of
// the loop. An answer that isn't whole ten minutes after the request has left counts as none. Off loopback only https
// is spoken, and the peer is verified. No cookies are kept, nothing is cached. Main thread only. When the app goes,
// what is under way is dropped without an answer.

#include <QByteArray>
#include <QMap>
#include <QUrl>
#include <optional>

#include "services/base.h"

class App;
class Loop;
class Network;
class QNetworkAccessManager;
class QNetworkReply;

using HttpHeaders = QMap<QByteArray, QByteArray>;

struct HttpRequest {
  QUrl address;
  QByteArray method = "GET";
  HttpHeaders headers;
  QByteArray body;
  double timeout = 30;                                      // seconds in which nothing is sent or received
  qint64 sizeLimit = 16 << 20;                              // bytes of the answer
  std::function<void(qint64 sent, qint64 total)> progress;  // of the body
  // For what must not happen twice or only seem to: a body that has left isn't sent again when the server hangs up
  // without a word, and a redirect is the answer.
  bool isSentOnce = false;
};

// The codes of errors in the domain "Network".
enum class NetworkFailure { UnsafeAddress = 1, Unreachable, TimedOut, TooLarge, Cancelled, BadRedirect, Untrusted };

struct HttpReply {
  std::optional<Error> error;  // no whole answer came. A status such as 404 is an answer
  bool bodyHasLeft = false;    // all of it: without an answer nobody knows whether it arrived
  int status = 0;
  HttpHeaders headers;  // names in lower case
  QByteArray body;

  bool ok() const { return !error && status >= 200 && status < 300; }
  bool failedWith(NetworkFailure failure) const { return error && error->code == int(failure); }
};

// One request under way. The network owns it.
class Transfer : public Object {
 public:
  using Done = std::function<void(const HttpReply&)>;
  Transfer(Network& network, HttpRequest request, Done done);
  ~Transfer() override;

  QUrl address() const { return request_.address; }
  void cancel();  // answers with NetworkFailure::Cancelled, unless the answer has come already

 private:
  friend class Network;
  void start();
  void restartTimeout();
  void restartPatience();
  void receive();
  void ended();
  void follow(int status, const QUrl& target);
  void fail(NetworkFailure failure);
  void answer(HttpReply reply);
  void hangUp();

  Network& network_;
  HttpRequest request_;
  Done done_;
  QNetworkReply* wire_ = nullptr;  // the manager's child
  QByteArray received_;
  bool bodyHasLeft_ = false;
  int redirects_ = 0;
};

class Network {
 public:
  explicit Network(App& app);
  ~Network();

  // Redirects are followed; to another origin only by a GET or HEAD, which leaves its headers behind.
  Weak<Transfer> send(HttpRequest request, Transfer::Done done);
  Weak<Transfer> get(const QUrl& address, Transfer::Done done) { return send({.address = address}, std::move(done)); }

  const std::vector<Ref<Transfer>>& underWay() const { return underWay_; }
  int requestCount() const { return requestCount_; }  // since the start

 private:
  friend class Transfer;
  QNetworkAccessManager& manager();

  Loop& loop_;
  std::unique_ptr<QNetworkAccessManager> manager_;
  std::vector<Ref<Transfer>> underWay_;
  int requestCount_ = 0;
};

Network& network();  // of the current app
