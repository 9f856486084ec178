#include "ui/common/helpers/placeholder_text.h"

#include "services/loop.h"
#include "services/network/network.h"
#include "services/settings.h"
#include "ui/common/helpers/texts.h"

namespace {

constexpr double kTimeout = 5;  // seconds
constexpr int kMostWords = 10;

}  // namespace

void ipsum(int paragraphs, TextAnswer answer) {
  QUrl address = settings().address("placeholder/address");
  if (address.isEmpty()) return loop().post([answer] { answer({}); });
  address.setPath(QString("/api/%1/short/prude/plaintext").arg(paragraphs));
  network().send({.address = address, .timeout = kTimeout}, [answer](const HttpReply& reply) {
    if (reply.ok()) return answer(QString::fromUtf8(reply.body));
    qWarning("Error: %s", (reply.error ? reply.error->text : "status " + std::to_string(reply.status)).c_str());
    answer({});
  });
}

void loremWords(int count, TextAnswer answer) {
  lorem(3, [count, answer](const std::optional<QString>& text) {
    answer(text ? wordRange(*text, 0, std::min(count, kMostWords)) : std::nullopt);
  });
}
