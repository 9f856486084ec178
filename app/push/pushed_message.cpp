#include "app/push/pushed_message.h"

#include <QRegularExpression>

#include "kit/controller.h"
#include "kit/input/gesture.h"
#include "services/app.h"
#include "services/settings.h"
#include "ui/common/look.h"
#include "ui/common/widgets/html_view.h"
#include "ui/help/maker_pages.h"

namespace {

constexpr double kButton = 50, kMostHeight = 400;
constexpr qsizetype kLongestText = 4096;

QString withBreaks(QString html) { return html.remove('\r').replace('\n', "<br/>"); }

QString withLinks(const QString& text, const QStringList& linkHosts) {
  static const QRegularExpression wordOrGap(R"([^ \r\n]+|[ \r\n]+)");
  const QStringList beginnings = QStringList{"http://", "https://", "www."} + linkHosts;
  QString html;
  for (const auto& match : wordOrGap.globalMatch(text)) {
    const QString word = match.captured().toHtmlEscaped();
    const bool isLink = std::ranges::any_of(beginnings, [&](const QString& start) { return word.startsWith(start); });
    html += isLink ? QString("<a href=\"%1\" style=\"color: #1f1f1f; text-decoration: underline;\">%1</a>").arg(word)
                   : word;
  }
  return html;
}

class MessageCard : public Controller {
 public:
  explicit MessageCard(const QString& html) {
    const double width = app().device.isPhone() ? 272 : 300;
    page_->contentInsets = {10, 20, 10, 20};
    page_->loadHTMLString(html);
    page_->setFrame({0, 0, width, std::ceil(page_->sizeThatFits({width, 1e6}).height())});
    auto scroller = make<ScrollView>(QRectF(0, 0, width, std::min(page_->height(), kMostHeight)));
    scroller->setContentSize(page_->bounds().size());
    scroller->addSubview(page_);
    auto tap = make<Tap>();
    tap->on(this, "link", [this](Gesture& gesture) { follow(page_->linkAt(gesture.locationInView(page_.get()))); });
    scroller->addGestureRecognizer(tap);
    auto ok = makeTextButton(tr("OK"), {0, scroller->height(), width, kButton}, Qt::AlignHCenter, true);
    ok->on(Control::UpInside, this, "ok", [this] { dismiss(true); });

    setView(make<View>(QRectF(0, 0, width, scroller->height() + kButton)));
    view().setBackgroundColor(colorNamed("panel"));
    view().addSubview(scroller);
    view().addSubview(makeHairline({0, scroller->height(), width, 1}));
    view().addSubview(ok);
  }
  void returnPressed() override { dismiss(true); }

 private:
  void follow(const QString& link) {
    if (link.isEmpty()) return;
    dismiss(true);
    openPage(QUrl(link.startsWith("http://") || link.startsWith("https://") ? link : "http://" + link));
  }

  const Ref<HtmlView> page_ = make<HtmlView>();
};

}  // namespace

QString textOfPayload(const QVariantMap& payload) {
  QVariant alert = payload["aps"].toMap()["alert"];
  if (alert.typeId() == QMetaType::QVariantMap) alert = alert.toMap()["body"];
  return alert.typeId() == QMetaType::QString ? alert.toString().left(kLongestText) : QString();
}

QString HTMLWithTitle(const QString& title, const QString& text, const QStringList& linkHosts) {
  return QString(
             "<html><body style=\"background-color: transparent; font-size: 16px; line-height: 20px; "
             "text-align: center; margin: 20px 10px;\">"
             "<div style=\"font-family: HelveticaNeue-Bold; font-weight: 600; color: black;\">%1</div>"
             "<div style=\"font-family: HelveticaNeue; color: black;\">%2</div></body></html>")
      .arg(withBreaks(title.toHtmlEscaped()), withBreaks(withLinks(text, linkHosts)));
}

void showAlertViewWithTitle(const QString& title, const QString& message) {
  const QStringList linkHosts = settings().text("push/link_hosts").split(' ', Qt::SkipEmptyParts);
  presentOnTop(make<MessageCard>(HTMLWithTitle(title, message, linkHosts)), Presentation::FormSheet, true);
}
