#include "sharing/upload/flickr.h"

#include <QXmlStreamReader>

namespace {

constexpr const char* kUploadHost = "flickr/upload_host";
constexpr int kInvalidToken = 98;

// Refusals come with status 200: <rsp stat="fail"><err code="98" …/></rsp>
std::optional<int> refusalIn(const QByteArray& body) {
  QXmlStreamReader xml(body);
  if (!xml.readNextStartElement() || xml.attributes().value("stat") != u"fail") return {};
  return xml.readNextStartElement() ? xml.attributes().value("code").toInt() : 0;
}

}  // namespace

QuilloraSharingFlickr::QuilloraSharingFlickr()
    : OAuthSharer({.network = "Flickr",
                   .secondHost = kUploadHost,
                   .oauthPath = "/services/oauth",
                   .consent = {{"perms", "write"}}}) {}

void QuilloraSharingFlickr::postImage(const Post& post, UploadDone done) {
  FormValues values{{"title", post.title}};
  if (!post.description.isEmpty()) values.append({"description", post.description});
  if (!post.tags.isEmpty()) values.append({"tags", post.tags});
  values += FormValues{{"is_public", QString::number(post.isPublic)},
                       {"is_friend", QString::number(post.isFriend)},
                       {"is_family", QString::number(post.isFamily)}};
  auto parts = textParts(values);
  parts.append({"photo", post.png, "image/png", "Image.png"});
  const HttpRequest request = multipartPost(addressAt(kUploadHost, "/services/upload/"), parts);
  sendSigned(request, values, [this, done](const HttpReply& reply) {
    const auto refusal = refusalIn(reply.body);
    if (refusal == kInvalidToken) logout();
    done(refusal ? uploadFailed() : failureOf(reply));
  });
}
