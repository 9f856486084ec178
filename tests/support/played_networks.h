#pragma once
// One loopback server that plays all the networks, and a browser for their sign-ins. What it gets is judged by
// judge_request.py: a request with a bad signature is refused.

#include "tests/support/loopback_server.h"
#include "tests/support/stage.h"

class PlayedNetworks {
 public:
  explicit PlayedNetworks(Stage& stage);  // writes the settings

  static constexpr const char *kTumblrPost = "/v2/blog/garden.example/post", *kFlickrUpload = "/services/upload/";
  LoopbackServer server;
  QStringList judged;    // what the judge said of each request
  ServedReply uploaded;  // the answer to every upload
  QByteArray blogs = R"([{"url": "https://garden.example/", "title": null}])";

  void setOnline(bool online);
  int visit(const QString& path, const QString& query);  // the browser comes back to us; answers the status
  void consent(const QString& network) { visit('/' + network, "oauth_token=asked&oauth_verifier=v%2F1"); }
  QUrl callback(const QString& path) const;
  static QString nameOf(const QByteArray& png);  // as the judge calls it

 private:
  void play(const QString& path, std::function<ServedReply()> reply);

  Stage& stage_;
  quint16 callbackPort_;
};
