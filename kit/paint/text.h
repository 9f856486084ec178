#pragma once
// Fonts and styled text. Fonts ship with the application; assets/fonts/fonts.tsv maps the names that are asked for.

#include <QColor>
#include <QFont>
#include <QList>
#include <QPainter>
#include <QString>
#include <optional>

struct TextRun {
  QString text;
  std::optional<QFont> font;  // else the label's
  std::optional<QColor> color;
  bool underline = false;
  double spacing = 0;
};

struct StyledText {
  QList<TextRun> runs;
  StyledText() = default;
  StyledText(const QString& text) {
    if (!text.isEmpty()) runs.append({text});
  }
  StyledText(const char* text) : StyledText(QString::fromUtf8(text)) {}
  QString plain() const;
  bool isEmpty() const { return runs.isEmpty(); }
};

QFont font(const QString& name, double size);
QFont systemFont(double size, int weight = 400);  // 400 regular, 500 medium, 600 semibold

struct TextLook {
  QFont font = systemFont(15);
  QColor color{0x1f, 0x1f, 0x1f};
  Qt::Alignment alignment = Qt::AlignLeft | Qt::AlignVCenter;
  int lines = 1;            // 0: as many as needed; too long text ends with an ellipsis
  double minimumScale = 1;  // below 1: shrinks to fit before it is cut
  double lineHeight = 0;    // 0: the style's for its sizes, else the font's own
  double paragraphSpacing = 0;
};
// In the language of today, which may have been changed since the text was looked up.
StyledText renewed(StyledText text);
QSizeF measure(const StyledText& text, const TextLook& look, QSizeF limit = {1e6, 1e6});
void drawText(QPainter& painter, const StyledText& text, const TextLook& look, QRectF into);
