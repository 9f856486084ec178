#include "ui/common/helpers/colors.h"

#include <QRegularExpression>
#include <cmath>

namespace {

QString withoutNumberSign(const QString& text) { return text.startsWith('#') ? text.sliced(1) : text; }

float unit(double value) { return float(std::clamp(value, 0., 1.)); }

}  // namespace

double hexByteValue(const QString& text) {
  return double(std::min(std::strtoul(text.left(2).toLatin1().constData(), nullptr, 16), 255ul)) / 255;
}

QColor svgColorFromHex(const QString& text) {
  static const QRegularExpression form("^#([[:xdigit:]]{2}){3,4}$");
  if (!form.match(text).hasMatch()) return {};
  const auto at = [&](int position) { return float(hexByteValue(text.mid(position))); };
  return QColor::fromRgbF(at(1), at(3), at(5), text.size() == 9 ? at(7) : 1);
}

QColor colorWithHexString(const QString& text) {
  bool isNumber = false;
  const uint value = withoutNumberSign(text).toUInt(&isNumber, 16);
  return isNumber ? QColor::fromRgb(value) : QColor();
}

QColor colorFromHex(const QString& text) {
  QString digits = withoutNumberSign(text);
  if (digits.size() == 3) digits = QString(2, digits[0]) + QString(2, digits[1]) + QString(2, digits[2]);
  if (digits.size() == 6) digits.prepend("FF");
  if (digits.size() != 8) return QColor(0, 0, 0, 0);
  const auto at = [&](int position) { return float(hexByteValue(digits.mid(position))); };
  return QColor::fromRgbF(at(2), at(4), at(6), at(0));
}

QString hexString(const QColor& color) {
  const auto digits = [](float part) { return QString::asprintf("%02lX", std::lround(part * 255)); };
  const QString opaque = "#" + digits(color.redF()) + digits(color.greenF()) + digits(color.blueF());
  return color.alphaF() < 1 ? opaque + digits(color.alphaF()) : opaque;
}

QColor colorFromRgb(double red, double green, double blue, double alpha) {
  return QColor::fromRgbF(unit(red / 255), unit(green / 255), unit(blue / 255), unit(alpha));
}

QColor colorFromHsb(double hue, double saturation, double brightness, double alpha) {
  const double turns = hue / 360;
  return QColor::fromHsvF(unit(turns - std::floor(turns)), unit(saturation / 100), unit(brightness / 100), unit(alpha))
      .toRgb();
}

QColor adjusted(const QColor& color, double hue, double saturation, double brightness, double alpha) {
  if (!color.isValid()) return color;
  // A colour keeps 16 bits of each part: 80 % may read as a hair less, which must not be cut to 79.
  const auto whole = [](double value) { return std::trunc(value + std::copysign(0.01, value)); };
  return colorFromHsb(whole(std::max(0.f, color.hsvHueF()) * 360 + hue),
                      whole(color.hsvSaturationF() * 100 + saturation), whole(color.valueF() * 100 + brightness),
                      color.alphaF() + alpha);
}

LumaChroma getLuma(const QColor& color) {
  const double luma = 0.299 * color.redF() + 0.587 * color.greenF() + 0.114 * color.blueF();
  return {luma, 0.492 * (color.blueF() - luma), 0.877 * (color.redF() - luma), color.alphaF()};
}

QColor suggestedTextColor(const QColor& background) { return getLuma(background).luma > 0.75 ? Qt::black : Qt::white; }

QBrush colorWithPatternImage(const Image& image, const QTransform& patternMatrix) {
  if (image.isNull()) return {};
  const QImage cell = maskOf(image.upright());
  const QSize step = (cell.size() - QSize(1, 1)).expandedTo({1, 1});
  QBrush pattern(cell.copy({{}, step}).convertToFormat(QImage::Format_ARGB32_Premultiplied));
  pattern.setTransform(patternMatrix);
  return pattern;
}
