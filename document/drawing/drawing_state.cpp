#include "document/drawing/drawing_state.h"

#include <algorithm>

namespace {

constexpr int kStrokesOfOldDrawings = 16;  // they weren't counted

QVariantList numbersOfColor(const QColor& c) {
  return {double(c.redF()), double(c.greenF()), double(c.blueF()), double(c.alphaF())};
}

std::optional<QColor> colorFromNumbers(const QVariant& value) {
  const QVariantList numbers = value.toList();
  if (numbers.size() < 4) return {};
  const auto component = [&](int i) { return std::clamp(numbers[i].toFloat(), 0.f, 1.f); };
  return QColor::fromRgbF(component(0), component(1), component(2), component(3));
}

}  // namespace

void DrawingState::read(const QVariantMap& properties) {
  layers = layersOfProperties(properties);
  const int top = int(layers.size()) - 1;
  if (layers.isEmpty()) layers.emplace_back();
  paper = PaperChoice::fromProperties(properties);
  documentOrientation = orientationFromNumber(properties.value("Orientation").toInt());

  currentLayerIndex = std::clamp(properties.value("LayerIndex", top).toInt(), 0, std::max(0, top));
  if (properties.contains("Colors")) {
    colors.emplace();
    for (const QVariant& color : properties.value("Colors").toList().mid(0, kMostColors))
      colors->append(colorFromBytes(color.toList()));
  }
  if (const auto color = colorFromNumbers(properties.value("Color0"))) color0 = color;
  if (const auto color = colorFromNumbers(properties.value("Color1"))) color1 = color;

  strockCount = std::max(0LL, properties.value("DocumentStrokeCounter", kStrokesOfOldDrawings).toLongLong());
  stackedEvents = 0;
  isUsingImportedPhoto = properties.contains("QuilloraDocumentIsUsingPhotoImport");
  const QVariantMap parent = properties.value("CommunityParent").toMap();
  communityParentUserID = parent.value("CommunityParentUserId").toString();
  communityParentImageID = parent.value("CommunityParentImageID").toString();
  isParentPreviewVisible = parent.value("CommunityParentViewVisible").toBool();
}

void DrawingState::takeToolsOf(const DrawingState& other) {
  currentLayerIndex = std::min(other.currentLayerIndex, int(layers.size()) - 1);
  colors = other.colors;
  color0 = other.color0;
  color1 = other.color1;
  isParentPreviewVisible = other.isParentPreviewVisible;
}

QVariantMap DrawingState::tools() const {
  QVariantList palette;
  for (const QColor& color : colors.value_or(Colors())) palette.append(QVariant(bytesOfColor(color)));
  QVariantMap properties{{"LayerIndex", currentLayerIndex}, {"Colors", palette}};
  if (color0) properties["Color0"] = numbersOfColor(*color0);
  if (color1) properties["Color1"] = numbersOfColor(*color1);
  if (communityParentImageID.isEmpty() && communityParentUserID.isEmpty()) return properties;
  QVariantMap parent{{"CommunityParentFile", "Parent.jpg"}, {"CommunityParentViewVisible", isParentPreviewVisible}};
  if (!communityParentUserID.isEmpty()) parent["CommunityParentUserId"] = communityParentUserID;
  if (!communityParentImageID.isEmpty()) parent["CommunityParentImageID"] = communityParentImageID;
  properties["CommunityParent"] = parent;
  return properties;
}

void DrawingState::writeTo(QVariantMap& properties) const {
  QVariantList infos;
  for (const LayerSettings& layer : layers) infos.append(layer.properties());
  properties["Version"] = "2.0";
  properties["Layers"] = infos;
  properties["Orientation"] = int(documentOrientation);
  properties.insert(paper.properties());
  properties.insert(tools());

  properties["DocumentStrokeCounter"] = strockCount + stackedEvents;
  if (isUsingImportedPhoto) properties["QuilloraDocumentIsUsingPhotoImport"] = true;
}
