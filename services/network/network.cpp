#include "services/network/network.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>

#include "services/app.h"
#include "services/network/addresses.h"

namespace {

constexpr int kMostRedirects = 5;
constexpr double kLongestAnswer = 600;  // seconds

const char* sentenceFor(NetworkFailure failure) {
  switch (failure) {
    case NetworkFailure::UnsafeAddress:
      return "The server's address must begin with https://.";
    case NetworkFailure::TimedOut:
      return "The server took too long to answer.";
    case NetworkFailure::TooLarge:
      return "The server's answer is too large.";
    case NetworkFailure::Cancelled:
      return "The request was cancelled.";
    case NetworkFailure::BadRedirect:
      return "The server sent the request on to a place where it may not go.";
    case NetworkFailure::Untrusted:
      return "The server can't prove who it is.";
    default:
      return "The server can't be reached. Check your connection.";
  }
}

QNetworkRequest wireRequest(const HttpRequest& request) {
  QNetworkRequest wire(request.address);
  wire.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
  for (auto kept : {QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::CookieSaveControlAttribute,
                    QNetworkRequest::AuthenticationReuseAttribute})
    wire.setAttribute(kept, QNetworkRequest::Manual);
  wire.setHeader(QNetworkRequest::UserAgentHeader, "Quillora");
  for (auto [name, value] : request.headers.asKeyValueRange()) wire.setRawHeader(name, value);
  return wire;
}

// The toolkit's codes from 201 on stand for a status of a whole answer; lower ones for the connection.
bool connectionFailed(const QNetworkReply& wire) {
  return wire.error() != QNetworkReply::NoError && wire.error() < QNetworkReply::ContentAccessDenied;
}

bool isRedirect(int status) {
  return status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
}

// The toolkit repeats a request, whatever its method, if the connection ends before the answer begins. For that it has
// to rewind the body, which this one refuses once it has been read to its end.
class OneWayBody : public QIODevice {
 public:
  explicit OneWayBody(QByteArray bytes) : bytes_(std::move(bytes)) { open(ReadOnly | Unbuffered); }
  qint64 size() const override { return bytes_.size(); }
  bool reset() override { return !atEnd() && QIODevice::reset(); }

 private:
  qint64 readData(char* into, qint64 room) override {
    const qint64 count = std::min(room, size() - pos());
    std::copy_n(bytes_.constData() + pos(), count, into);
    return count;
  }
  qint64 writeData(const char*, qint64) override { return -1; }

  const QByteArray bytes_;
};

QNetworkReply* sendWithBody(QNetworkAccessManager& manager, const QNetworkRequest& wire, const HttpRequest& request) {
  if (!request.isSentOnce || request.body.isEmpty())
    return manager.sendCustomRequest(wire, request.method, request.body);
  auto body = std::make_unique<OneWayBody>(request.body);
  QNetworkReply* reply = manager.sendCustomRequest(wire, request.method, body.get());
  body.release()->setParent(reply);
  return reply;
}

}  // namespace

Transfer::Transfer(Network& network, HttpRequest request, Done done)
    : network_(network), request_(std::move(request)), done_(std::move(done)) {}

Transfer::~Transfer() { hangUp(); }

void Transfer::start() {
  if (!isSafeAddress(request_.address)) return fail(NetworkFailure::UnsafeAddress);
  QNetworkAccessManager& manager = network_.manager();
  const QNetworkRequest request = wireRequest(request_);
  received_.clear();
  bodyHasLeft_ = false;
  if (request_.method == "HEAD")
    wire_ = manager.head(request);
  else if (request_.method == "GET")
    wire_ = manager.get(request);
  else
    wire_ = sendWithBody(manager, request, request_);

  QObject::connect(wire_, &QNetworkReply::readyRead, [this] { receive(); });
  QObject::connect(wire_, &QNetworkReply::finished, [this] { ended(); });
  QObject::connect(wire_, &QNetworkReply::uploadProgress, [this](qint64 sent, qint64 total) {
    if (total > 0) bodyHasLeft_ = sent == total;
    restartTimeout();
    restartPatience();
    if (request_.progress && total > 0)
      network_.loop_.post([progress = request_.progress, sent, total] { progress(sent, total); });
  });
  restartTimeout();
  restartPatience();
}

void Transfer::restartTimeout() {
  network_.loop_.after(request_.timeout, this, "timeout", [this] { fail(NetworkFailure::TimedOut); });
}

// Otherwise a server that sends a byte now and then would hold up whoever waits for the answer.
void Transfer::restartPatience() {
  network_.loop_.after(kLongestAnswer, this, "patience", [this] { fail(NetworkFailure::TimedOut); });
}

void Transfer::receive() {
  if (received_.size() + wire_->bytesAvailable() > request_.sizeLimit) return fail(NetworkFailure::TooLarge);
  received_ += wire_->readAll();
  restartTimeout();
}

void Transfer::ended() {
  if (wire_->bytesAvailable() > 0) receive();
  if (!wire_) return;  // too large
  const int status = wire_->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
  if (wire_->error() == QNetworkReply::SslHandshakeFailedError) return fail(NetworkFailure::Untrusted);
  if (status == 0 || connectionFailed(*wire_)) return fail(NetworkFailure::Unreachable);
  if (isRedirect(status) && !request_.isSentOnce && wire_->hasRawHeader("Location"))
    return follow(status, request_.address.resolved(QUrl::fromEncoded(wire_->rawHeader("Location"))));

  HttpReply reply{.status = status, .body = std::move(received_)};
  for (const auto& [name, value] : wire_->rawHeaderPairs()) reply.headers.insert(name.toLower(), value);
  answer(std::move(reply));
}

void Transfer::follow(int status, const QUrl& target) {
  const bool onlyReads = request_.method == "GET" || request_.method == "HEAD";
  const bool leaves = !isSameOrigin(request_.address, target);
  const bool comesInside = isLoopback(target) && !isLoopback(request_.address);
  if (++redirects_ > kMostRedirects || !isSafeAddress(target) || comesInside || (leaves && !onlyReads))
    return fail(NetworkFailure::BadRedirect);

  if (leaves) request_.headers.clear();  // any of them may be a credential
  if (!onlyReads && status != 307 && status != 308) {
    request_.method = "GET";
    request_.body.clear();
  }
  request_.address = target;
  hangUp();
  start();
}

void Transfer::cancel() { fail(NetworkFailure::Cancelled); }

void Transfer::fail(NetworkFailure failure) {
  if (!done_) return;
  // The host alone: some services have their secret in the path.
  if (failure != NetworkFailure::Cancelled)
    qWarning("%s %s: %s", request_.method.constData(), qPrintable(request_.address.host()), sentenceFor(failure));
  answer({.error = Error{"Network", int(failure), tr(sentenceFor(failure)).toStdString()}});
}

void Transfer::answer(HttpReply reply) {
  reply.bodyHasLeft = bodyHasLeft_;
  hangUp();
  network_.loop_.cancel(this);
  network_.loop_.post([done = std::exchange(done_, {}), reply = std::move(reply)] { done(reply); });
  std::erase_if(network_.underWay_, [this](const Ref<Transfer>& transfer) { return transfer.get() == this; });
}

void Transfer::hangUp() {
  QNetworkReply* wire = std::exchange(wire_, nullptr);
  if (!wire) return;
  QObject::disconnect(wire, &QNetworkReply::readyRead, nullptr, nullptr);
  QObject::disconnect(wire, &QNetworkReply::uploadProgress, nullptr, nullptr);
  QObject::disconnect(wire, &QNetworkReply::finished, nullptr, nullptr);
  wire->abort();
  wire->deleteLater();  // this may be called from one of its signals
}

Network::Network(App& app) : loop_(app.loop) {}

Network::~Network() {
  for (const Ref<Transfer>& transfer : underWay_) transfer->hangUp();  // they outlive the manager by a turn
}

QNetworkAccessManager& Network::manager() {
  if (!manager_) manager_ = std::make_unique<QNetworkAccessManager>();
  return *manager_;
}

Weak<Transfer> Network::send(HttpRequest request, Transfer::Done done) {
  if (!done) done = [](const HttpReply&) {};
  const auto transfer = make<Transfer>(*this, std::move(request), std::move(done));
  ++requestCount_;
  underWay_.push_back(transfer);
  transfer->start();
  return transfer;
}

Network& network() { return app().shared<Network>(); }
