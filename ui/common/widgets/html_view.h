#pragma once
// Shows simple markup in the application's font. It runs no script, follows no link and loads nothing.

#include "kit/view.h"

class QTextDocument;

class HtmlView : public View {
 public:
  explicit HtmlView(QRectF frame = {});
  ~HtmlView() override;
  void loadHTMLString(const QString& html);
  QString linkAt(QPointF point) const;  // for an owner that wants to follow them; empty: there is none
  QMarginsF contentInsets;

  QSizeF sizeThatFits(QSizeF limit) const override;
  void drawRect(QPainter& painter) override;

 private:
  std::unique_ptr<QTextDocument> document_;
};
