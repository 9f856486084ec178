#include <gtest/gtest.h>

#include <QJsonDocument>

#include "services/analytics/log_config.h"
#include "services/bundle_info.h"
#include "services/settings.h"
#include "tests/support/loopback_server.h"
#include "tests/support/stage.h"

namespace {

struct LogTest : testing::Test {
  Stage stage;
  LoopbackServer server;
  LogTest() { EXPECT_FALSE(settings().set("logging/webhookURL", server.address("/services/A/B/secret").toString())); }
  ~LogTest() override { KWLogConfig::configure(KWSlackType::Logs, "UNK"); }

  QString printedBy(const std::function<void()>& write) {
    testing::internal::CaptureStdout();
    write();
    stage.settle();
    return QString::fromStdString(testing::internal::GetCapturedStdout());
  }
};

TEST_F(LogTest, TheModeDecidesWhatIsPrintedAndPosted) {
  const struct {
    const char* mode;
    int printed, posted;
  } cases[] = {{"silent", 0, 0},
               {"logs", 0, 0},
               {"SlackVerbose", 0, 0},
               {"slackVerbose", 4, 4},
               {"slackErrors", 4, 1},
               {"slackWarningsErrors", 4, 2},
               {"slackAnalyticsEvents", 4, 1}};
  for (const auto& [mode, printed, posted] : cases) {
    server.requests.clear();
    KWLogConfig::configure(slackTypeFromRemoteValue(mode), "id");
    const QString output = printedBy([] {
      KWLogConfig::log("a", "f()");
      KWLogConfig::warning("b", "f()");
      KWLogConfig::error("c", Error{"Test", 1, "Broken"}, "f()");
      KWLogConfig::analyticsEvent("d", "f()");
    });
    EXPECT_EQ(output.count("### "), printed) << mode;
    EXPECT_EQ(server.requests.size(), posted) << mode;
  }
}

TEST_F(LogTest, APostNamesTheApplicationAndNoSecret) {
  server.on("*", {.status = 500});
  KWLogConfig::configure(KWSlackType::SlackErrors, "id7");
  const QString line = "### 🔴 - Can't open https://example.org/a - in open() at 12";
  EXPECT_EQ(printedBy([] { KWLogConfig::error("Can't open https://example.org/a?token=1", "open()", 12); }),
            line + "\n## Slack response code: 500\n");
  ASSERT_EQ(server.requests.size(), 1);
  EXPECT_EQ(QJsonDocument::fromJson(server.requests[0].body)["text"].toString(),
            "*" + line + "*\n\n_App: Quillora " + versionAndBuild(app().bundle) +
                "_ \n_Device: imagined_\n_KeychainID: id7_");
}

}  // namespace
