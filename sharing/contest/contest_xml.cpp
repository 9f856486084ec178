#include "sharing/contest/contest_xml.h"

#include <QXmlStreamReader>

namespace {

constexpr int kDeepest = 32;

ContestNode readElement(QXmlStreamReader& reader, int depth) {
  ContestNode node{.name = reader.name().toString()};
  if (depth > kDeepest) reader.raiseError("Too deeply nested.");
  for (const QXmlStreamAttribute& attribute : reader.attributes())
    node.attributes[attribute.name().toString()] = attribute.value().toString();
  while (!reader.atEnd() && reader.readNext() != QXmlStreamReader::EndElement) {
    if (reader.isStartElement()) node.children << readElement(reader, depth + 1);
    if (reader.isCharacters() && node.children.isEmpty()) node.text += reader.text();
  }
  return node;
}

}  // namespace

const ContestNode* ContestNode::answer(const QString& named) const {
  return isResult() && !children.isEmpty() && children.first().name == named ? &children.first() : nullptr;
}

ContestNode resultForXML(const QByteArray& xml) {
  QXmlStreamReader reader(xml);
  ContestNode root = reader.readNextStartElement() ? readElement(reader, 0) : ContestNode();
  if (!reader.hasError()) return root;
  qWarning("The contest server's reply can't be read: %s", qPrintable(reader.errorString()));
  return {};
}
