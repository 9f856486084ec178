#include "tests/support/played_networks.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>

#include "services/network/reachability.h"
#include "services/replaceable.h"

namespace {

constexpr const char* kConsumerSecret = "c&s ü";

template <bool online>
class FixedReachability : public Reachability {
  bool hasNetwork() const override { return online; }
};

quint16 freePort() {
  QTcpServer probe;
  probe.listen(QHostAddress::LocalHost);
  return probe.serverPort();
}

QString judge(const ServedRequest& request, const QUrl& address) {
  QJsonObject headers;
  for (auto [name, value] : request.headers.asKeyValueRange()) headers[QString(name)] = QString(value);
  const QJsonObject given{{"method", QString(request.method)},
                          {"address", address.toString()},
                          {"headers", headers},
                          {"body", QString(request.body.toBase64())},
                          {"consumerSecret", kConsumerSecret},
                          {"tokenSecrets", QJsonObject{{"asked", "first secret"}, {"granted", "second+secret"}}},
                          {"signsTexts", request.path() == PlayedNetworks::kFlickrUpload}};
  const QString project = QFileInfo(app().bundle.root()).canonicalFilePath() + "/..";
  QProcess python;
  python.start("/usr/bin/python3", {project + "/tests/support/judge_request.py"});
  python.write(QJsonDocument(given).toJson());
  python.closeWriteChannel();
  python.waitForFinished(-1);
  return QString::fromUtf8(python.readAllStandardOutput() + python.readAllStandardError());
}

}  // namespace

PlayedNetworks::PlayedNetworks(Stage& stage) : stage_(stage), callbackPort_(freePort()) {
  setOnline(true);
  for (const char* host : {"tumblr/host", "tumblr/api_host", "flickr/host", "flickr/upload_host", "behance/host",
                           "picasa/host", "twitter/upload_host", "facebook/graph_host"})
    stage.set(host, server.address().toString());
  for (const QString network : {"tumblr", "flickr", "twitter"}) {
    stage.set(network + "/consumer_key", "quillora");
    stage.set(network + "/consumer_secret", kConsumerSecret);
  }
  for (const QString network : {"tumblr", "flickr", "behance"})
    stage.set(network + "/callback", callback('/' + network).toString());
  stage.set("behance/client_id", "quillora");
  stage.set("behance/client_secret", "hush");

  for (const QString oauth : {"/oauth", "/services/oauth"}) {
    play(oauth + "/request_token",
         [] { return ServedReply{.body = "oauth_token=asked&oauth_token_secret=first+secret"}; });
    play(oauth + "/access_token",
         [] { return ServedReply{.body = "oauth_token=granted&oauth_token_secret=second%2Bsecret"}; });
  }
  play("/v2/user/info", [this] { return ServedReply{.body = R"({"response": {"user": {"blogs": )" + blogs + "}}}"}; });
  server.on("/v2/oauth/token", {.body = R"({"access_token": "bearer"})"});
  play("*", [this] { return uploaded; });
}

void PlayedNetworks::play(const QString& path, std::function<ServedReply()> reply) {
  server.handle(path, [this, reply](const ServedRequest& request) {
    judged << judge(request, server.address(request.path()));
    return judged.last().startsWith("forged") ? ServedReply{.status = 401} : reply();
  });
}

void PlayedNetworks::setOnline(bool online) {
  if (online)
    replaceService<Reachability, FixedReachability<true>>();
  else
    replaceService<Reachability, FixedReachability<false>>();
}

QUrl PlayedNetworks::callback(const QString& path) const {
  return QUrl("http://127.0.0.1:" + QString::number(callbackPort_) + path);
}

int PlayedNetworks::visit(const QString& path, const QString& query) {
  int status = 0;
  network().get(callback(query.isEmpty() ? path : path + '?' + query),
                [&](const HttpReply& reply) { status = reply.status; });
  stage_.wait(1.5);
  return status;
}

QString PlayedNetworks::nameOf(const QByteArray& png) {
  return QCryptographicHash::hash(png, QCryptographicHash::Sha1).toHex();
}
