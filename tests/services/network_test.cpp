#include "services/network/network.h"

#include <gtest/gtest.h>

#include <QDeadlineTimer>

#include "tests/support/loopback_server.h"
#include "tests/support/stage.h"

namespace {

struct Requests : testing::Test {
  Weak<Transfer> send(HttpRequest request) {
    replies.clear();
    const auto transfer = network().send(std::move(request), [this](const HttpReply& reply) { replies.append(reply); });
    EXPECT_TRUE(replies.isEmpty()) << "never in the same turn";
    stage.settle();
    return transfer;
  }

  QList<HttpReply> replies;
  Stage stage;
  LoopbackServer server;
};

TEST_F(Requests, CarryHeadersAndBodiesBothWays) {
  server.handle("/echo", [](const ServedRequest& request) {
    return ServedReply{201, request.body, {{"X-Seen", request.headers["x-token"] + request.query("q").toUtf8()}}};
  });
  const QByteArray body(300'000, 'x');
  qint64 sent = 0;
  send({.address = server.address("/echo?q=b"),
        .method = "POST",
        .headers = {{"X-Token", "a"}, {"Content-Type", "text/plain"}},
        .body = body,
        .progress = [&](qint64 count, qint64) { sent = count; }});
  ASSERT_EQ(replies.size(), 1);
  EXPECT_TRUE(replies[0].ok());
  EXPECT_EQ(replies[0].body, body);
  EXPECT_EQ(replies[0].headers["x-seen"], "ab");
  EXPECT_EQ(sent, body.size());
}

TEST_F(Requests, ARefusalIsAnAnswer) {
  for (int status : {400, 401, 404, 500}) {
    server.on("/", {status, "why"});
    send({server.address("/")});
    ASSERT_EQ(replies.size(), 1);
    EXPECT_FALSE(replies[0].error) << status;
    EXPECT_FALSE(replies[0].ok());
    EXPECT_EQ(replies[0].status, status);
    EXPECT_EQ(replies[0].body, "why");
  }
}

TEST_F(Requests, EveryFailureIsAnsweredOnceAndLogsNoToken) {
  server.on("/large", {.body = QByteArray(1001, 'x')});
  server.on("/cut", {.body = "half", .manner = ServedReply::Cut});
  server.on("/silent", {.manner = ServedReply::Held});
  server.on("/circle", {302, {}, {{"Location", "/circle"}}});
  server.on("/clear", {302, {}, {{"Location", "http://example.invalid/"}}});
  const QUrl closed = LoopbackServer().address("/");
  const std::pair<QUrl, NetworkFailure> cases[] = {{QUrl("http://example.invalid/"), NetworkFailure::UnsafeAddress},
                                                   {QUrl("file:///etc/passwd"), NetworkFailure::UnsafeAddress},
                                                   {closed, NetworkFailure::Unreachable},
                                                   {server.address("/cut"), NetworkFailure::Unreachable},
                                                   {server.address("/large"), NetworkFailure::TooLarge},
                                                   {server.address("/silent"), NetworkFailure::TimedOut},
                                                   {server.address("/circle"), NetworkFailure::BadRedirect},
                                                   {server.address("/clear"), NetworkFailure::BadRedirect}};
  for (auto [address, failure] : cases) {
    SCOPED_TRACE(qPrintable(address.toString()));
    address.setQuery("token=hunter2");
    testing::internal::CaptureStderr();
    send({.address = address, .timeout = 1, .sizeLimit = 1000});
    stage.wait(3);
    EXPECT_EQ(testing::internal::GetCapturedStderr().find("hunter2"), std::string::npos);
    ASSERT_EQ(replies.size(), 1);
    EXPECT_TRUE(replies[0].failedWith(failure)) << (replies[0].error ? replies[0].error->text : "no error");
  }
}

TEST_F(Requests, AnAnswerThatTricklesEnds) {
  QTcpServer trickling;
  ASSERT_TRUE(trickling.listen(QHostAddress::LocalHost));
  replies.clear();
  network().send({.address = QUrl("http://127.0.0.1:" + QString::number(trickling.serverPort())), .timeout = 200},
                 [this](const HttpReply& reply) { replies.append(reply); });
  ASSERT_TRUE(awaitOutside([&] { return trickling.hasPendingConnections(); }));
  QTcpSocket* const socket = trickling.nextPendingConnection();
  socket->write("HTTP/1.1 200 Fine\r\n\r\n");
  for (int i = 0; i < 4 && replies.isEmpty(); ++i) {
    socket->write("x");
    const QDeadlineTimer soon(200);
    ASSERT_TRUE(awaitOutside([&] { return soon.hasExpired(); }));
    loop().step(190);
  }
  ASSERT_EQ(replies.size(), 1);
  EXPECT_TRUE(replies[0].failedWith(NetworkFailure::TimedOut));
}

TEST_F(Requests, WithoutAnAnswerTellWhetherTheWholeBodyHasLeft) {
  const QUrl closed = LoopbackServer().address("/");
  QTcpServer deaf;  // takes only what fits into the buffers
  ASSERT_TRUE(deaf.listen(QHostAddress::LocalHost));
  server.on("/silent", {.manner = ServedReply::Held});
  const std::pair<QUrl, bool> cases[] = {{closed, false},
                                         {QUrl("http://127.0.0.1:" + QString::number(deaf.serverPort())), false},
                                         {server.address("/silent"), true}};
  for (const auto& [address, hasLeft] : cases) {
    replies.clear();
    bool isSent = false;
    network().send({.address = address,
                    .method = "POST",
                    .body = QByteArray(16 << 20, 'x'),
                    .progress = [&](qint64 sent, qint64 total) { isSent = sent == total; },
                    .isSentOnce = true},
                   [this](const HttpReply& reply) { replies.append(reply); });
    ASSERT_TRUE(awaitOutside([&] { return isSent || deaf.hasPendingConnections() || !replies.isEmpty(); }));
    loop().step(31);
    ASSERT_TRUE(awaitOutside([&] { return !replies.isEmpty(); }));
    EXPECT_TRUE(replies[0].error);
    EXPECT_EQ(replies[0].bodyHasLeft, hasLeft) << qPrintable(address.toString());
    while (deaf.hasPendingConnections()) deaf.nextPendingConnection()->abort();
  }
}

TEST_F(Requests, ACancelledOneIgnoresItsLateAnswer) {
  server.on("/", {.manner = ServedReply::Held});
  const Weak<Transfer> transfer = send({server.address("/")});
  ASSERT_TRUE(transfer);
  transfer->cancel();
  server.release();
  stage.wait(31);
  ASSERT_EQ(replies.size(), 1);
  EXPECT_TRUE(replies[0].failedWith(NetworkFailure::Cancelled));
}

TEST_F(Requests, CredentialsStayWithTheirOrigin) {
  LoopbackServer other;
  other.on("*", {.body = "there"});
  server.on("/first", {307, {}, {{"Location", "/second"}}});
  server.on("/second", {307, {}, {{"Location", other.address("/third").toEncoded()}}});
  const HttpHeaders headers{{"Authorization", "secret"}, {"Content-Type", "text/plain"}};

  send({server.address("/first"), "GET", headers});
  EXPECT_EQ(replies.value(0).body, "there");
  EXPECT_EQ(server.requests.value(1).headers["authorization"], "secret");
  EXPECT_FALSE(other.requests.value(0).headers.contains("authorization"));

  send({server.address("/first"), "POST", headers, "password"});
  EXPECT_TRUE(replies.value(0).failedWith(NetworkFailure::BadRedirect));
  EXPECT_EQ(other.requests.size(), 1);
}

}  // namespace
