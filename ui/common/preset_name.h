#pragma once
// A brush preset has one name and three spellings: "marker.01", "marker.01.xml" in the tips table,
// "xmls/marker.01.xml" for the engine. This type keeps them apart.

#include <QString>

struct PresetName {
  QString bare;  // "marker.01"

  static PresetName fromFile(const QString& file) {  // also from a path
    QString name = file.section('/', -1);
    return {name.endsWith(".xml") ? name.chopped(4) : name};
  }
  QString file() const { return bare + ".xml"; }
  QString path() const { return "xmls/" + file(); }
  QString family() const { return bare.section('.', 0, 0); }  // "marker"
  bool isEmpty() const { return bare.isEmpty(); }
  bool operator==(const PresetName&) const = default;
};
