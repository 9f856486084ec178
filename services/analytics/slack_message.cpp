#include "services/analytics/slack_message.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <cstdio>

#include "services/app.h"
#include "services/bundle_info.h"
#include "services/network/network.h"
#include "services/settings.h"

namespace {

constexpr double kTimeout = 60;  // seconds

void printOutcome(const HttpReply& reply) {
  if (reply.error)
    std::printf("## Error posting to slack: %s\n", reply.error->text.c_str());
  else
    std::printf("## Slack response code: %d\n", reply.status);
}

}  // namespace

SlackMessage& SlackMessage::shared() { return app().shared<SlackMessage>(); }

void SlackMessage::send(const QString& text, const QString& identifier) const {
  const QUrl webhook = settings().address("logging/webhookURL");
  if (!shouldSend || webhook.isEmpty()) return;
  const QString message =
      QString("*%1*\n\n_App: %2 %3_ \n_Device: %4_\n_KeychainID: %5_")
          .arg(text, appName(app().bundle), versionAndBuild(app().bundle), app().device.model, identifier);
  network().send({.address = webhook,
                  .method = "POST",
                  .headers = {{"Content-Type", "application/json"}},
                  .body = QJsonDocument(QJsonObject{{"text", message}}).toJson(QJsonDocument::Compact),
                  .timeout = kTimeout},
                 printOutcome);
}
