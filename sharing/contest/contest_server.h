#pragma once
// The contest: a web gallery with which posts are registered, if the setting "contest/server" names one. Without it
// nothing is asked: posting is allowed, and a registration counts as done.
// Each call answers once, in a later turn, unless its owner is dead by then.

#include <QImage>
#include <QUrl>
#include <optional>

#include "services/base.h"
#include "sharing/contest/contest_xml.h"

namespace contest {

template <class Value>
using Answer = std::function<void(Value)>;
using Parameters = QList<std::pair<QString, QString>>;  // as they are: they are escaped on their way

bool hasServer();
QUrl webPage(const QString& path, const Parameters& parameters = {});  // empty without a server
QUrl baseURL();                                                        // of the endpoints
QString deviceID();

// None: no answer, or the answer "Error".
void callAPI(const QString& endpoint, const Parameters& parameters, Object* owner,
             Answer<std::optional<QByteArray>> answer);
void dictionaryFromCallAPI(const QString& endpoint, const Parameters& parameters, Object* owner,
                           Answer<ContestNode> answer);  // nameless without a readable reply
void integerFromCallAPI(const QString& endpoint, const Parameters& parameters, Object* owner,
                        Answer<int> answer);  // 0 without a number

void password(Object* owner, Answer<QString> answer);  // as the server gives it; empty without a reply
void canPost(Object* owner, Answer<bool> answer);      // true unless the server says otherwise
void canHide(Object* owner, Answer<bool> answer);
void albumName(Object* owner, Answer<QString> answer);

struct Post {
  QString albumID, photoID, contentURL, title;
  bool landscape = false;
};
struct CloudDetails {
  QString userID, email, name;
  QSize size;
};
// Both answer the post's id in the contest, or −1.
void postWithAlbumID(const Post& post, Object* owner, Answer<int> answer);
void cloudPostWithAlbumID(const Post& post, const CloudDetails& details, Object* owner, Answer<int> answer);

// An address of a thumbnail, asked for in another size. Null if it can't be had.
void downloadImage(QString contentURL, int pixels, Object* owner, Answer<QImage> answer);
void randomImageWithSize(int pixels, Object* owner, Answer<QImage> answer);  // or one of our own

// A list of drawings, kept in a file for a day. None: it can't be had.
void fetchList(const QString& endpoint, Object* owner, Answer<std::optional<QList<ContestNode>>> answer);
qint64 emptyCache();  // answers when the lists expire, in seconds since 1970

}  // namespace contest
