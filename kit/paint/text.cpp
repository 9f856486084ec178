#include "kit/paint/text.h"

#include <QFile>
#include <QFontDatabase>
#include <QFontMetricsF>
#include <QHash>
#include <QTextLayout>
#include <cmath>
#include <memory>

#include "services/app.h"

namespace {

constexpr double kLeastShrinking = 0.05;  // step when a text shrinks to fit

struct Face {
  QString family;
  int weight = 400;
};

// The fonts that ship, by the names of assets/fonts/fonts.tsv. The toolkit keeps a loaded font for the whole process.
Face faceNamed(const QString& name) {
  static QHash<QString, Face> faces;
  if (auto known = faces.find(name); known != faces.end()) return *known;
  Face face{name};
  QFile table(app().bundle.path("fonts/fonts.tsv"));
  if (table.open(QIODevice::ReadOnly))
    for (const QString& line : QString::fromUtf8(table.readAll()).split('\n')) {
      const QStringList row = line.split('\t');
      if (row.size() != 3 || row[0] != name) continue;
      const int id = QFontDatabase::addApplicationFont(app().bundle.path("fonts/" + row[1]));
      if (QStringList families = QFontDatabase::applicationFontFamilies(id); !families.isEmpty())
        face = {families[0], row[2].toInt()};
    }
  return *faces.insert(name, face);
}

double lineHeightOf(const TextLook& look, const QFontMetricsF& metrics) {
  if (look.lineHeight > 0) return look.lineHeight;
  constexpr std::pair<int, double> lines[] = {{22, 28}, {17, 22}, {15, 20}, {13, 17}, {11, 14}};
  for (auto [size, height] : lines)
    if (look.font.pixelSize() == size) return height;
  return std::ceil(metrics.height());
}

// A text broken into lines.
class Setting {
 public:
  Setting(const StyledText& text, const TextLook& look, double width) : look_(look) {
    fill(text.plain(), text);
    breakLines(width);
    if (look.lines == 0 || (layout_->lineCount() <= look.lines && !tooWide(width))) return;
    // Too long: the last line that may show ends with an ellipsis.
    isCut = true;
    QString plain = text.plain();
    int lastLine = std::min(look.lines, layout_->lineCount()) - 1;
    int fits = layout_->lineAt(lastLine).textStart(), tooLong = int(plain.size()) + 1;
    while (tooLong - fits > 1) {
      int middle = (fits + tooLong) / 2;
      fill(shortened(plain, middle), text);
      breakLines(width);
      (layout_->lineCount() <= look.lines && !tooWide(width) ? fits : tooLong) = middle;
    }
    fill(shortened(plain, fits), text);
    breakLines(width);
  }

  QSizeF size() const {
    double width = 0;
    for (int i = 0; i < layout_->lineCount(); ++i) width = std::max(width, layout_->lineAt(i).naturalTextWidth());
    return {std::ceil(width), topOf(layout_->lineCount())};
  }

  void draw(QPainter& painter, const QRectF& into) const {
    double height = size().height(), top = into.top();
    if (look_.alignment & Qt::AlignBottom) top = into.bottom() - height;
    if (look_.alignment & Qt::AlignVCenter) top = into.center().y() - height / 2;
    for (int i = 0; i < layout_->lineCount(); ++i) {
      QTextLine line = layout_->lineAt(i);
      double left = into.left(), free = into.width() - line.naturalTextWidth();
      if (look_.alignment & Qt::AlignRight) left += free;
      if (look_.alignment & Qt::AlignHCenter) left += free / 2;
      line.draw(&painter, QPointF(left, top + topOf(i) + (lineHeight_ - line.height()) / 2 - line.y()));
    }
  }

  // Lines of like length: no last word stands alone. As narrow as the words can get without one more line.
  void balance(double width) {
    const int lines = layout_->lineCount();
    if (lines < 2 || isCut) return;
    setWrapMode(QTextOption::WordWrap);
    double fits = width, tooNarrow = width / 2;
    while (fits - tooNarrow > 2) {
      const double middle = (fits + tooNarrow) / 2;
      breakLines(middle);
      (layout_->lineCount() == lines && size().width() <= std::ceil(middle) ? fits : tooNarrow) = middle;
    }
    if (fits == width) setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    breakLines(fits);
  }

  bool isTallerThan(double height) const { return layout_->lineCount() > 1 && size().height() > height; }
  bool isCut = false;

 private:
  static QString shortened(const QString& plain, int length) {
    QString start = plain.left(length);
    while (!start.isEmpty() && start.back().isSpace()) start.chop(1);
    return start + QChar(0x2026);
  }

  void fill(const QString& shown, const StyledText& text) {
    layout_ = std::make_unique<QTextLayout>(shown, look_.font);
    setWrapMode(look_.lines == 1 ? QTextOption::ManualWrap : QTextOption::WrapAtWordBoundaryOrAnywhere);
    QList<QTextLayout::FormatRange> formats;
    int at = 0;
    for (const TextRun& run : text.runs) {
      QTextCharFormat format;
      format.setForeground(run.color.value_or(look_.color));
      if (run.font) format.setFont(*run.font);
      if (run.underline) format.setFontUnderline(true);
      if (run.spacing != 0) {
        format.setFontLetterSpacingType(QFont::AbsoluteSpacing);
        format.setFontLetterSpacing(run.spacing);
      }
      int length = std::min(int(run.text.size()), int(shown.size()) - at);
      if (&run == &text.runs.back()) length = int(shown.size()) - at;  // the ellipsis, too
      if (length > 0) formats.append({at, length, format});
      at += int(run.text.size());
    }
    layout_->setFormats(formats);
  }

  void setWrapMode(QTextOption::WrapMode mode) {
    QTextOption option;
    option.setWrapMode(mode);
    option.setUseDesignMetrics(true);
    layout_->setTextOption(option);
  }

  void breakLines(double width) {
    layout_->beginLayout();
    double top = 0;
    for (QTextLine line = layout_->createLine(); line.isValid(); line = layout_->createLine()) {
      line.setLineWidth(width);
      line.setPosition({0, top});
      top += line.height();
    }
    layout_->endLayout();
    lineHeight_ = lineHeightOf(look_, QFontMetricsF(look_.font));
    for (int i = 0; i < layout_->lineCount(); ++i)
      lineHeight_ = std::max(lineHeight_, std::floor(layout_->lineAt(i).height()));
  }

  double topOf(int line) const {
    const QString text = layout_->text();
    const qsizetype start = line < layout_->lineCount() ? layout_->lineAt(line).textStart() : text.size();
    return line * lineHeight_ + look_.paragraphSpacing * double(text.left(start).count(QChar::LineSeparator));
  }

  bool tooWide(double width) const { return look_.lines == 1 && layout_->lineAt(0).naturalTextWidth() > width + 0.5; }

  TextLook look_;
  std::unique_ptr<QTextLayout> layout_;
  double lineHeight_ = 0;
};

StyledText scaled(StyledText text, double scale) {
  for (TextRun& run : text.runs)
    if (run.font) run.font->setPixelSize(int(run.font->pixelSize() * scale));
  return text;
}

// The text as it is shown: smaller, if it may be and doesn't fit otherwise.
Setting fitted(StyledText text, TextLook look, QSizeF limit) {
  if (app().bundle.hasOldTexts()) {  // other words may need more room than there is
    text = renewed(text);
    look.minimumScale = std::min(look.minimumScale, 0.6);
  }
  Setting setting(text, look, limit.width());
  TextLook smaller = look;
  for (double scale = 1 - kLeastShrinking; scale >= look.minimumScale; scale -= kLeastShrinking) {
    if (!setting.isCut && !setting.isTallerThan(limit.height())) break;
    smaller.font.setPixelSize(std::max(1, int(look.font.pixelSize() * scale)));
    setting = Setting(scaled(text, scale), smaller, limit.width());
  }
  return setting;
}

}  // namespace

QString StyledText::plain() const {
  QString text;
  for (const TextRun& run : runs) text += run.text;
  return text.replace('\n', QChar::LineSeparator);
}

QFont font(const QString& name, double size) {
  const Face face = faceNamed(name);
  QFont font(QStringList{face.family, tr("Noto Sans CJK SC")});  // the same signs are written differently elsewhere
  font.setPixelSize(std::max(1, int(std::round(size))));
  font.setWeight(QFont::Weight(face.weight));
  font.setHintingPreference(QFont::PreferNoHinting);  // the window scales the text
  return font;
}

QFont systemFont(double size, int weight) {
  return font(weight >= 600 ? "systemFont-SemiBold" : weight >= 500 ? "systemFont-Medium" : "systemFont", size);
}

StyledText renewed(StyledText text) {
  for (TextRun& run : text.runs) run.text = app().bundle.renewed(run.text);
  return text;
}

QSizeF measure(const StyledText& text, const TextLook& look, QSizeF limit) {
  if (text.isEmpty()) return {0, 0};
  return fitted(text, look, limit).size();
}

void drawText(QPainter& painter, const StyledText& text, const TextLook& look, QRectF into) {
  if (text.isEmpty()) return;
  Setting setting = fitted(text, look, into.size());
  if (look.alignment & Qt::AlignHCenter) setting.balance(into.width());
  setting.draw(painter, into);
}
