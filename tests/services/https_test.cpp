#include <gtest/gtest.h>

#include <QProcess>
#include <QScopeGuard>
#include <QSslKey>
#include <QSslServer>

#include "services/network/network.h"
#include "services/regular_file.h"
#include "tests/support/stage.h"

namespace {

// Answers every request with "secret", under a certificate that it has just made for itself.
class TlsServer {
 public:
  explicit TlsServer(const QString& certifiedAddress) {
    const QTemporaryDir folder;
    const QString key = folder.filePath("key"), certificate = folder.filePath("certificate");
    QProcess openssl;
    openssl.start("openssl", {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes", "-subj",
                              "/CN=Test", "-addext", "subjectAltName=IP:" + certifiedAddress, "-keyout", key, "-out",
                              certificate});
    EXPECT_TRUE(openssl.waitForFinished(-1));

    QSslConfiguration own = QSslConfiguration::defaultConfiguration();
    own.setLocalCertificate(QSslCertificate(readRegularFile(certificate)));
    own.setPrivateKey(QSslKey(readRegularFile(key), QSsl::Ec));
    own.setPeerVerifyMode(QSslSocket::VerifyNone);
    listener_.setSslConfiguration(own);
    listener_.setHandshakeTimeout(60'000);
    EXPECT_TRUE(listener_.listen(QHostAddress::LocalHost));
    QObject::connect(&listener_, &QTcpServer::pendingConnectionAvailable, [this] {
      QTcpSocket* socket = listener_.nextPendingConnection();
      QObject::connect(socket, &QTcpSocket::readyRead, [this, socket] { answer(*socket); });
    });
  }

  QUrl address() const { return QUrl(QString("https://127.0.0.1:%1/").arg(listener_.serverPort())); }
  QSslCertificate certificate() const { return listener_.sslConfiguration().localCertificate(); }

  QByteArray heard;

 private:
  void answer(QTcpSocket& socket) {
    heard += socket.readAll();
    if (heard.endsWith("\r\n\r\n")) socket.write("HTTP/1.1 200 OK\r\nContent-Length: 6\r\n\r\nsecret");
  }

  QSslServer listener_;
};

TEST(Https, TalksOnlyToAServerThatProvesWhoItIs) {
  const struct {
    const char* certifiedAddress;
    bool issuerIsKnown, isTrusted;
  } cases[] = {{"127.0.0.1", true, true}, {"127.0.0.1", false, false}, {"127.0.0.2", true, false}};
  for (const auto& [certifiedAddress, issuerIsKnown, isTrusted] : cases) {
    SCOPED_TRACE(testing::Message() << certifiedAddress << ", issuer known: " << issuerIsKnown);
    Stage stage;
    TlsServer server(certifiedAddress);
    const QSslConfiguration usual = QSslConfiguration::defaultConfiguration();
    const auto restore = qScopeGuard([&] { QSslConfiguration::setDefaultConfiguration(usual); });
    QSslConfiguration trusting = usual;
    if (issuerIsKnown) trusting.addCaCertificate(server.certificate());
    QSslConfiguration::setDefaultConfiguration(trusting);

    HttpReply reply;
    network().send({server.address(), "GET", {{"Authorization", "hunter2"}}}, [&](const HttpReply& r) { reply = r; });
    stage.settle();
    EXPECT_EQ(reply.body, isTrusted ? "secret" : "");
    EXPECT_EQ(reply.failedWith(NetworkFailure::Untrusted), !isTrusted);
    EXPECT_EQ(server.heard.contains("hunter2"), isTrusted);
  }
}

}  // namespace
