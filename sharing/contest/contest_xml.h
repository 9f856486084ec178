#pragma once
// A reply of the contest server as a tree.

#include <QList>
#include <QMap>
#include <QString>

struct ContestNode {
  QString name, text;  // the text before its first child
  QMap<QString, QString> attributes;
  QList<ContestNode> children;

  bool isResult() const { return name == "result"; }
  const ContestNode* answer(const QString& named) const;  // the first child of a result, if it has this name
};

ContestNode resultForXML(const QByteArray& xml);  // nameless if it can't be read
