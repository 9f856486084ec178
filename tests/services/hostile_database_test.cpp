// A database server that keeps to the protocol, and to nothing else.

#include <gtest/gtest.h>
#include <malloc.h>

#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QtEndian>
#include <future>
#include <thread>

#include "services/app.h"
#include "services/cloud/record_database.h"
#include "services/settings.h"

namespace {

QByteArray number(qint32 value) {
  QByteArray bytes(4, 0);
  qToBigEndian(value, bytes.data());
  return bytes;
}
QByteArray message(char type, const QByteArray& body) { return type + number(qint32(body.size()) + 4) + body; }
QByteArray row(const QByteArrayList& values) {
  QByteArray body(1, 0);
  body += char(values.size());
  for (const QByteArray& value : values) body += number(qint32(value.size())) + value;
  return message('D', body);
}
QByteArray columns(const QByteArrayList& names) {
  constexpr char kText = 25;
  QByteArray body(1, 0);
  body += char(names.size());
  for (const QByteArray& name : names)
    body += name + '\0' + QByteArray(9, 0) + kText + QByteArray("\xff\xff\xff\xff\xff\xff", 6) + QByteArray(2, 0);
  return message('T', body);
}
const QByteArray kReady = message('C', QByteArray("OK", 3)) + message('Z', "I");

class HostileDatabase {
 public:
  explicit HostileDatabase(std::function<void(HostileDatabase&, const QString&)> answer) : answer_(std::move(answer)) {
    std::promise<int> port;
    auto listening = port.get_future();
    thread_ = std::jthread([this, port = std::move(port)](const std::stop_token& stop) mutable {
      QTcpServer server;
      server.listen(QHostAddress::LocalHost);
      port.set_value(server.serverPort());
      while (!stop.stop_requested())
        if (server.waitForNewConnection(50)) serve(*server.nextPendingConnection(), stop);
    });
    address = QString("postgresql://ada@127.0.0.1:%1/quillora").arg(listening.get());
  }

  bool send(const QByteArray& bytes) {  // false once the client has gone
    sent += bytes.size();
    client_->write(bytes);
    while (client_->bytesToWrite() > 0)
      if (!client_->waitForBytesWritten(5000)) return false;
    return true;
  }
  QString address;
  std::atomic<qint64> sent = 0, questions = 0;

 private:
  QByteArray read(qint64 count) {
    while (client_->bytesAvailable() < count)
      if (!client_->waitForReadyRead(50) && (client_->state() != QTcpSocket::ConnectedState || stop_.stop_requested()))
        return {};
    return client_->read(count);
  }
  QByteArray readBody() {
    const QByteArray length = read(4);
    return length.isEmpty() ? length : read(qFromBigEndian<qint32>(length.data()) - 4);
  }

  void serve(QTcpSocket& client, const std::stop_token& stop) {
    client_ = &client;
    stop_ = stop;
    constexpr qint32 kVersion3 = 3 << 16;
    while (true) {
      const QByteArray greeting = readBody();
      if (greeting.isEmpty()) return;
      if (qFromBigEndian<qint32>(greeting.data()) == kVersion3) break;
      send("N");  // no encryption on this machine
    }
    send(message('R', number(0)) +
         message('S', QByteArray("server_version\0"
                                 "16.0\0",
                                 20)) +
         message('S', QByteArray("client_encoding\0"
                                 "UTF8\0",
                                 21)) +
         message('Z', "I"));
    while (true) {
      const QByteArray type = read(1), question = readBody();
      if (type != "Q") return;
      answer(QString::fromUtf8(question.chopped(1)));
    }
  }

  void answer(QString question) {
    if (question.startsWith("PREPARE")) prepared_ = question;
    if (question.startsWith("EXECUTE")) question = prepared_ + question;
    if (!question.contains("SELECT") || question == prepared_) return void(send(kReady));
    if (question.contains("version()")) return void(send(columns({"v"}) + row({"PostgreSQL 16.0"}) + kReady));
    if (question.contains("session_user")) return void(send(columns({"u"}) + row({"ada"}) + kReady));
    if (question.contains("column_name"))
      return void(send(columns({"c"}) + row({"id"}) + row({"creator"}) + row({"created"}) + row({"tag"}) + kReady));
    if (!prepared_.contains("FROM")) return void(send(columns({"x"}) + row({"\\"}) + kReady));
    ++questions;
    answer_(*this, question);
  }

  std::function<void(HostileDatabase&, const QString&)> answer_;
  QTcpSocket* client_ = nullptr;
  std::stop_token stop_;
  QString prepared_;
  std::jthread thread_;
};

struct HostileDatabaseTest : testing::Test {
  QTemporaryDir home;
  App theApp{{home.path(), {}}};
  Scope scope{theApp};
  RecordDatabase& connect(const HostileDatabase& server) {
    EXPECT_FALSE(settings().set("records/database", server.address));
    return RecordDatabase::shared();
  }
};

}  // namespace

TEST_F(HostileDatabaseTest, RowsWithoutEndAreCutOff) {
  HostileDatabase server([](HostileDatabase& to, const QString&) {
    QByteArray rows;
    for (int i = 0; i < 1000; ++i) rows += row({QByteArray::number(i), "eve", "1", "1"});
    to.send(columns({"id", "creator", "created", "tag"}));
    while (to.send(rows) && to.sent < (1LL << 30)) {
    }
  });
  Failure outcome;
  connect(server).queryAll(nullptr, {.type = "Images"}, [&](const Records&, Failure failure) { outcome = failure; });
  loop().settle();
  EXPECT_TRUE(is(outcome, RecordError::NetworkFailure));
  EXPECT_LT(server.sent, 200 << 20);
}

TEST_F(HostileDatabaseTest, APictureThatNeverArrivesIsGivenUp) {
  HostileDatabase server([](HostileDatabase& to, const QString&) {
    to.send(columns({"substr", "length"}) + row({"\\x", "30000000"}) + kReady);
  });
  Failure outcome;
  connect(server).fetchAsset(nullptr, "a", [&](const QByteArray&, Failure failure) { outcome = failure; });
  loop().settle();
  EXPECT_TRUE(outcome);
  EXPECT_EQ(server.questions, 1);
}

TEST_F(HostileDatabaseTest, ItsNoticesAreNotWritten) {
  HostileDatabase server([](HostileDatabase& to, const QString&) {
    const QByteArray notice = message('N', QByteArray("SNOTICE\0C00000\0Mhello\0\0", 23));
    to.send(columns({"substr", "length"}) + row({"\\x00", "1"}) + notice.repeated(1000) + kReady + row({"late", "1"}));
  });
  testing::internal::CaptureStderr();
  connect(server).fetchAsset(nullptr, "a", [](const QByteArray&, Failure) {});
  loop().settle();
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  EXPECT_GT(server.questions, 0);
}

TEST_F(HostileDatabaseTest, ARecordIsNoLongerThanItsServerMayTake) {
  HostileDatabase server([](HostileDatabase& to, const QString&) {
    const QByteArray text(1 << 20, 'x');
    to.send(columns({"id", "creator", "created", "tag", "title", "name"}) + row({"a", "eve", "1", "1", text, text}) +
            kReady);
  });
  Record post;
  connect(server).fetch(nullptr, "Images", "a", {}, [&](const Record& found, Failure) { post = found; });
  loop().settle();
  EXPECT_EQ(post.id, "a");
  EXPECT_LT(post.text("title").size() + post.text("name").size(), 5000);
}

TEST_F(HostileDatabaseTest, ALargeAnswerLeavesNothingBehind) {
  HostileDatabase server([](HostileDatabase& to, const QString&) {
    to.send(columns({"id", "data"}) + row({"a", "\\x" + QByteArray(30 << 20, '0')}) + kReady);
  });
  const auto held = [] {
    const struct mallinfo2 facts = mallinfo2();
    return facts.uordblks + facts.hblkhd;
  };
  const size_t before = held();
  std::optional<qsizetype> found;
  connect(server).fetchAssets(
      nullptr, {"a"}, [&](const QMap<QString, QByteArray>& assets, Failure) { found = assets.size(); }, 1 << 20);
  loop().settle();
  EXPECT_EQ(found, 0) << "it is larger than was asked for";
  EXPECT_LT(held(), before + (8 << 20));
}
