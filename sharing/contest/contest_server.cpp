#include "sharing/contest/contest_server.h"

#include <QFile>

#include "services/app.h"
#include "services/network/addresses.h"
#include "services/network/network.h"
#include "services/settings.h"
#include "sharing/community/records/pictures.h"

namespace contest {
namespace {

constexpr const char* kBasePath = "/quillora/iOS/v2.0";
constexpr const char* kExpiryKey = "DrawingPimmContestCacheExpirationDate";
constexpr qint64 kDay = 86400;
constexpr qint64 kLargestReply = 2 << 20;

using Reply = std::optional<QByteArray>;

QString cacheFile(const QString& list) { return app().files.caches + '/' + list + ".xml"; }

void request(const QUrl& address, Object* owner, Answer<Reply> answer) {
  if (!hasServer()) return loop().after(0, owner, nullptr, [answer] { answer({}); });
  network().send({.address = address, .timeout = 15, .sizeLimit = kLargestReply},
                 [alive = Weak<Object>(owner), answer](const HttpReply& reply) {
                   if (alive) answer(reply.ok() && reply.body.trimmed() != "Error" ? Reply(reply.body) : std::nullopt);
                 });
}

Answer<Reply> parsed(Answer<ContestNode> answer) {
  return [answer](Reply reply) { answer(reply ? resultForXML(*reply) : ContestNode()); };
}

void askPermission(const QString& what, Object* owner, Answer<bool> answer) {
  dictionaryFromCallAPI(what, {{"deviceID", deviceID()}}, owner, [what, answer](ContestNode result) {
    const ContestNode* verdict = result.answer(what);
    answer(!verdict || verdict->text == "true");
  });
}

void post(const QString& endpoint, const Post& post, Parameters parameters, Object* owner, Answer<int> answer) {
  parameters += {{"deviceID", deviceID()},       {"albumID", post.albumID},
                 {"photoID", post.photoID},      {"appID", "2"},
                 {"title", post.title},          {"landscape", post.landscape ? "1" : "0"},
                 {"contentURL", post.contentURL}};
  dictionaryFromCallAPI(endpoint, parameters, owner, [answer](ContestNode result) {
    if (!hasServer()) return answer(0);
    const ContestNode* stored = result.answer("post");
    bool isNumber = false;
    const int id = stored ? stored->attributes.value("id").toInt(&isNumber) : -1;
    if (!isNumber || id < 0) return answer(-1);
    emptyCache();
    answer(id);
  });
}

}  // namespace

bool hasServer() { return settings().isSet("contest/server"); }

QUrl webPage(const QString& path, const Parameters& parameters) {
  if (!hasServer()) return {};
  QByteArrayList pairs;
  for (const auto& [name, value] : parameters) pairs << name.toUtf8() + '=' + QUrl::toPercentEncoding(value);
  QByteArray base = settings().address("contest/server").toEncoded(QUrl::StripTrailingSlash);
  if (base.endsWith('/')) base.chop(1);
  return QUrl::fromEncoded(base + path.toUtf8() + (pairs.isEmpty() ? QByteArray() : '?' + pairs.join('&')));
}

QUrl baseURL() { return webPage(kBasePath); }

QString deviceID() {
  return app().device.vendorId.isEmpty() ? "00000000-0000-0000-0000-000000000000" : app().device.vendorId;
}

void callAPI(const QString& endpoint, const Parameters& parameters, Object* owner, Answer<Reply> answer) {
  request(webPage(kBasePath + ('/' + endpoint) + ".php", parameters), owner, std::move(answer));
}

void dictionaryFromCallAPI(const QString& endpoint, const Parameters& parameters, Object* owner,
                           Answer<ContestNode> answer) {
  callAPI(endpoint, parameters, owner, parsed(std::move(answer)));
}

void integerFromCallAPI(const QString& endpoint, const Parameters& parameters, Object* owner, Answer<int> answer) {
  callAPI(endpoint, parameters, owner, [answer](Reply reply) { answer(reply ? reply->trimmed().toInt() : 0); });
}

void password(Object* owner, Answer<QString> answer) {
  callAPI("password", {}, owner, [answer](Reply reply) { answer(QString::fromUtf8(reply.value_or(QByteArray()))); });
}

void canPost(Object* owner, Answer<bool> answer) { askPermission("canPost", owner, std::move(answer)); }

void canHide(Object* owner, Answer<bool> answer) { askPermission("canHide", owner, std::move(answer)); }

void albumName(Object* owner, Answer<QString> answer) {
  request(webPage("/quillora/iOS/lastPosted/albumName.php"), owner, parsed([answer](ContestNode result) {
            const ContestNode* album = result.answer("albumName");
            answer(album ? album->text : QString());
          }));
}

void postWithAlbumID(const Post& what, Object* owner, Answer<int> answer) {
  post("post", what, {}, owner, std::move(answer));
}

void cloudPostWithAlbumID(const Post& what, const CloudDetails& details, Object* owner, Answer<int> answer) {
  post("postCK", what,
       {{"userCloudID", details.userID},
        {"email", details.email},
        {"name", details.name},
        {"width", QString::number(details.size.width())},
        {"height", QString::number(details.size.height())},
        {"icloud", "1"}},
       owner, std::move(answer));
}

void downloadImage(QString contentURL, int pixels, Object* owner, Answer<QImage> answer) {
  QUrl address(contentURL.replace("/s72/", QString("/s%1/").arg(pixels)));
  // A server elsewhere has no business with the programs on this computer.
  if (isLoopback(address) && !isLoopback(settings().address("contest/server"))) address.clear();
  network().get(address, [alive = Weak<Object>(owner), answer, pixels](const HttpReply& reply) {
    auto image = std::make_shared<QImage>();
    community::pictureQueue().add(
        [image, pixels, file = reply.ok() ? reply.body : QByteArray()] {
          *image = community::decodePicture(file, {.reducedTo = pixels});
        },
        [alive, answer, image] {
          if (alive) answer(*image);
        });
  });
}

void randomImageWithSize(int pixels, Object* owner, Answer<QImage> answer) {
  auto orOurOwn = [answer](QImage image) {
    answer(image.isNull() ? QImage(app().bundle.path("ContestDefault.jpg")) : image);
  };
  dictionaryFromCallAPI("random", {{"appID", "2"}}, owner, [=](ContestNode result) {
    const ContestNode* image = result.answer("image");
    if (image)
      downloadImage(image->attributes.value("contentURL"), pixels, owner, orOurOwn);
    else
      orOurOwn({});
  });
}

void fetchList(const QString& endpoint, Object* owner, Answer<std::optional<QList<ContestNode>>> answer) {
  qint64 expiry = app().defaults.integerForKey(kExpiryKey);
  if (expiry <= QDateTime::currentSecsSinceEpoch()) expiry = emptyCache();
  if (QFile file(cacheFile(endpoint)); file.open(QIODevice::ReadOnly)) {
    if (ContestNode kept = resultForXML(file.readAll()); kept.isResult())
      return loop().after(0, owner, nullptr, [answer, kept] { answer(kept.children); });
  }
  Parameters parameters{{"appID", "2"}, {"deviceID", deviceID()}};
  if (endpoint == "hallOfFame") parameters.append({"rand_seed", QString::number(expiry)});  // one order for the day
  callAPI(endpoint, parameters, owner, [endpoint, answer](Reply reply) {
    const ContestNode result = reply ? resultForXML(*reply) : ContestNode();
    if (!result.isResult()) return answer({});
    app().files.write(cacheFile(endpoint), *reply);
    answer(result.children);
  });
}

qint64 emptyCache() {
  for (const char* list : {"lastPosted", "bestOfTheWeek", "hallOfFame", "myDrawings"}) QFile::remove(cacheFile(list));
  const qint64 now = QDateTime::currentSecsSinceEpoch();
  if (app().defaults.integerForKey(kExpiryKey) <= now) app().defaults.set(kExpiryKey, now + kDay);
  return app().defaults.integerForKey(kExpiryKey);
}

}  // namespace contest
