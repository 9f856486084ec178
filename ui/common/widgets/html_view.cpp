#include "ui/common/widgets/html_view.h"

#include <QAbstractTextDocumentLayout>
#include <QRegularExpression>
#include <QTextDocument>

#include "kit/paint/text.h"

namespace {

class SealedDocument : public QTextDocument {
  // A picture, because Qt would look for the file by itself if it got none.
  QVariant loadResource(int, const QUrl&) override {
    QImage nothing(1, 1, QImage::Format_ARGB32_Premultiplied);
    nothing.fill(Qt::transparent);
    return nothing;
  }
};

}  // namespace

HtmlView::HtmlView(QRectF frame) : View(frame), document_(std::make_unique<SealedDocument>()) {
  setUserInteractionEnabled(false);
  document_->setDocumentMargin(0);
  document_->setDefaultFont(systemFont(15));
}

HtmlView::~HtmlView() = default;

void HtmlView::loadHTMLString(const QString& html) {
  static const QRegularExpression family(R"(font-family:[^;"'<>]*;)");
  static const QRegularExpression bodyAlignment(R"(<body[^>]*text-align:\s*(\w+))");
  // The font has no heavier face than this; one that Qt makes up is smeared.
  QString style = "b, strong, h1, h2, h3, h4 { font-weight: 600; }";
  // Qt's blocks don't inherit their alignment.
  if (const auto body = bodyAlignment.match(html); body.hasMatch())
    style += "div, p { text-align: " + body.captured(1) + "; }";
  document_->setDefaultStyleSheet(style);
  document_->setHtml(QString(html).remove(family));
  setNeedsDisplay();
}

QString HtmlView::linkAt(QPointF point) const {
  return document_->documentLayout()->anchorAt(point - QPointF(contentInsets.left(), contentInsets.top()));
}

QSizeF HtmlView::sizeThatFits(QSizeF limit) const {
  document_->setTextWidth(limit.shrunkBy(contentInsets).width());
  return document_->size().grownBy(contentInsets);
}

void HtmlView::drawRect(QPainter& painter) {
  const QRectF inside = bounds().marginsRemoved(contentInsets);
  document_->setTextWidth(inside.width());
  painter.translate(inside.topLeft());
  document_->drawContents(&painter);
}
