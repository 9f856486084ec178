#include "sharing/upload/tumblr.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "services/app.h"

namespace {

constexpr const char *kUserInfoKey = "kSHKTumblrUserInfo", *kApiHost = "tumblr/api_host";
constexpr int kDeepest = 16;

// The user defaults have no null, and can't be read again if they are nested too deeply.
QVariant withoutNulls(const QVariant& value, int depth = 0) {
  const auto each = [depth](auto container) {
    for (QVariant& element : container) element = withoutNulls(element, depth + 1);
    return QVariant(container);
  };
  if (value.isNull() || depth > kDeepest) return QString("");
  if (value.typeId() == QMetaType::QVariantMap) return each(value.toMap());
  if (value.typeId() == QMetaType::QVariantList) return each(value.toList());
  return value;
}

}  // namespace

QuilloraSharingTumblr::QuilloraSharingTumblr()
    : OAuthSharer({.network = "Tumblr", .secondHost = kApiHost, .oauthPath = "/oauth"}) {}

void QuilloraSharingTumblr::logout() {
  OAuthSharer::logout();
  app().defaults.remove(kUserInfoKey);
}

QStringList QuilloraSharingTumblr::blogs() const {
  QVariant found = app().defaults.value(kUserInfoKey);
  for (const char* key : {"response", "user", "blogs"}) found = found.toMap().value(key);
  QStringList hosts;
  for (const QVariant& blog : found.toList()) hosts << QUrl(blog.toMap().value("url").toString()).host();
  hosts.removeAll(QString());
  return hosts;
}

void QuilloraSharingTumblr::retrieveBlogs(std::function<void(std::optional<QStringList>)> done) {
  sendSigned({addressAt(kApiHost, "/v2/user/info")}, {}, [this, done](const HttpReply& reply) {
    const QJsonDocument info = QJsonDocument::fromJson(reply.body);
    if (!reply.ok() || !info.isObject()) return done({});
    app().defaults.set(kUserInfoKey, withoutNulls(info.object().toVariantMap()));
    done(blogs());
  });
}

void QuilloraSharingTumblr::postImage(const Post& post, UploadDone done) {
  const QString state = QStringList{"published", "draft", "queue", "private"}[int(post.state)];
  auto parts = textParts({{"type", "photo"}, {"caption", post.caption}, {"tags", post.tags}, {"state", state}});
  parts.append({"data", post.png, "image/png", "Image.png"});
  const QUrl address = addressAt(kApiHost, "/v2/blog/" + post.blog + "/post");
  sendSigned(multipartPost(address, parts), {}, [this, done](const HttpReply& reply) { done(failureOf(reply)); });
}
