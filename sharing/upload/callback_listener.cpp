#include "sharing/upload/callback_listener.h"

#include <QTcpSocket>

#include "services/app.h"
#include "services/network/addresses.h"

namespace {

constexpr qint64 kLongestHead = 64 << 10;

void answer(QTcpSocket& browser, const QByteArray& status, const QString& text) {
  const QByteArray body = text.toUtf8();
  browser.write("HTTP/1.1 " + status + "\r\nContent-Type: text/plain; charset=utf-8\r\nCache-Control: no-store\r\n" +
                "Connection: close\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body);
  browser.flush();  // the listener may be gone before the toolkit's next turn
  browser.disconnectFromHost();
}

}  // namespace

CallbackValues callbackValues(const QString& query) {
  CallbackValues values;
  for (const QString& piece : query.split('&'))
    if (const QStringList parts = piece.split('='); parts.size() == 2) values[parts[0]] = parts[1];
  return values;
}

bool CallbackListener::listen(const QUrl& callback, Reached reached) {
  if (callback.scheme() != "http" || !isLoopback(callback) || callback.port() <= 0) return false;
  path_ = callback.path().isEmpty() ? "/" : callback.path();
  reached_ = std::move(reached);
  QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
    while (QTcpSocket* browser = server_.nextPendingConnection()) {
      QObject::connect(browser, &QTcpSocket::readyRead, &server_, [this, browser] { read(*browser); });
      QObject::connect(browser, &QTcpSocket::disconnected, browser, &QObject::deleteLater);
    }
  });
  const QHostAddress host(callback.host());
  return server_.listen(host.isLoopback() ? host : QHostAddress(QHostAddress::LocalHost), quint16(callback.port()));
}

void CallbackListener::close() {
  reached_ = {};
  server_.close();
}

void CallbackListener::read(QTcpSocket& browser) {
  if (browser.bytesAvailable() > kLongestHead) return browser.abort();
  if (!browser.peek(kLongestHead).contains("\r\n\r\n")) return;
  const QByteArrayList words = browser.readAll().split(' ');
  const QUrl target = QUrl::fromEncoded(words.value(1));
  if (!reached_ || words[0] != "GET" || target.path().compare(path_, Qt::CaseInsensitive) != 0)
    return answer(browser, "404 Not Found", {});
  answer(browser, "200 OK", tr("You can close this page and go back to Quillora."));
  loop().post([reached = std::exchange(reached_, {}), query = target.query(QUrl::FullyEncoded)] { reached(query); });
}
