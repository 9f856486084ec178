#include "ui/common/widgets/svg_paths.h"

#include <QLoggingCategory>
#include <QPaintEngine>
#include <QSvgRenderer>
#include <QXmlStreamReader>

#include "ui/common/helpers/colors.h"
#include "ui/common/helpers/path_drawing.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.svg", QtInfoMsg)

constexpr QPointF kShadowOffset{1, 1};  // points
constexpr QColor kShadowColor{128, 128, 128};

// Qt reads path data only in order to draw them, so it is given a device that keeps the path instead.
class PathRecorder : public QPaintDevice, public QPaintEngine {
 public:
  PathRecorder() : QPaintEngine(AllFeatures) {}
  QPainterPath path;

 private:
  QPaintEngine* paintEngine() const override { return const_cast<PathRecorder*>(this); }
  int metric(PaintDeviceMetric metric) const override {
    return metric == PdmDevicePixelRatioScaled ? int(devicePixelRatioFScale()) : 1;
  }
  bool begin(QPaintDevice*) override { return true; }
  bool end() override { return true; }
  void updateState(const QPaintEngineState&) override {}
  void drawPath(const QPainterPath& drawn) override { path = drawn; }
  void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}
  Type type() const override { return User; }
};

Path pathFromData(const QString& data) {
  QSvgRenderer renderer(QString(R"(<svg viewBox="0 0 1 1"><path d="%1"/></svg>)").arg(data.toHtmlEscaped()).toUtf8());
  PathRecorder recorder;
  QPainter painter(&recorder);
  renderer.render(&painter);
  Path path(recorder.path);
  if (data.trimmed().endsWith('z', Qt::CaseInsensitive)) path.close();  // for a corner where the ends meet
  return path;
}

QRectF viewBoxOf(const QString& text) {
  const QStringList numbers = text.split(' ');
  const auto at = [&](int index) { return numbers.value(index).toDouble(); };
  return {at(0), at(1), at(2), at(3)};
}

QColor shadowOf(const QColor& color) {
  QColor shadow = kShadowColor;
  shadow.setAlphaF(color.alphaF());
  return shadow;
}

}  // namespace

SvgPaths parseSvg(const QByteArray& xml, const QString& fileName) {
  SvgPaths svg;
  QXmlStreamReader reader(xml);
  while (!reader.atEnd()) {
    if (reader.readNext() != QXmlStreamReader::StartElement) continue;
    const auto attribute = [&](const char* name) { return reader.attributes().value(QLatin1String(name)).toString(); };
    if (reader.name() == u"svg") svg.frame = viewBoxOf(attribute("viewBox"));
    if (reader.name() == u"path")
      svg.paths.append({pathFromData(attribute("d")), svgColorFromHex(attribute("fill")),
                        svgColorFromHex(attribute("stroke")), attribute("stroke-width").toDouble()});
  }
  if (reader.hasError())
    qCWarning(log, "Error while parsing SVG: %s", qPrintable(reader.errorString()));
  else
    qCDebug(log, "Parsing finished with %s svg file", qPrintable(fileName));
  return svg;
}

QRectF SvgPaths::bounds() const {
  QRectF box;
  for (const SvgPath& each : paths)
    if (!each.path.isEmpty()) box |= pathBoundsWithLineWidth(each.path);
  return box;
}

void SvgPaths::draw(QPainter& painter, QRectF part, QRectF into, const QColor& tint) const {
  if (part.isEmpty()) return;
  const auto placed = [&](QPointF offset, const std::function<void()>& draw) {
    drawInSavedGraphicsState(painter, [&] {
      painter.translate(into.topLeft() + offset);
      painter.scale(into.width() / part.width(), into.height() / part.height());
      painter.translate(-part.topLeft());
      draw();
    });
  };
  for (const SvgPath& each : paths) {
    if (const QColor color = tint.isValid() ? tint : each.fill; color.isValid()) {
      placed(kShadowOffset, [&] { fill(painter, each.path, shadowOf(color)); });
      placed({}, [&] { fill(painter, each.path, color); });
    }
    if (each.stroke.isValid() && each.strokeWidth > 0) {
      placed(kShadowOffset, [&] { stroke(painter, each.path, each.strokeWidth, shadowOf(each.stroke)); });
      placed({}, [&] { stroke(painter, each.path, each.strokeWidth, each.stroke); });
    }
  }
}
