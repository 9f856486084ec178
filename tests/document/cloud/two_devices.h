#pragma once
// Two cloud roots and drawings that tell who saved them: every file of a save carries its number.

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "document/cloud/cloud_listing.h"
#include "document/cloud/cloud_transfer.h"
#include "services/app.h"

inline DrawingPackage numberedDrawing(int number) {
  const QSize size(8, 6);
  const auto pixels = [&](int layer) {
    std::vector<std::uint8_t> rgba(size_t(size.width() * size.height() * 4), 255);
    rgba[0] = std::uint8_t(number);
    rgba[1] = std::uint8_t(layer);
    return makeBytes(std::move(rgba));
  };
  return encodePackage(
      {.properties = {{"Version", "2.0"}, {"Number", number}, {"Layers", QVariantList(2, QVariantMap())}},
       .size = size,
       .layers = {pixels(0), pixels(1)},
       .preview = {size, pixels(2)}});
}

struct CloudDevice {
  QString root;
  QString at(const QString& name) const { return root + "/Tablet|Folder/" + name + ".qlk"; }
  Lineage head(const QString& name) const { return readVersions(at(name)).heads.value(0).lineage; }
  void save(const QString& name, int number) const {
    ASSERT_TRUE(saveInCloud(at(name), numberedDrawing(number), head(name)));
  }
  void choose(const QString& name, int color) const {
    ASSERT_TRUE(saveToolsInCloud(at(name), {{"Color0", color}}, head(name)));
  }

  // Looks as the application does, and opens whatever it would open.
  std::multiset<int> drawings(const QString& only = {}) const {
    std::multiset<int> numbers;
    const CloudListing listing = tidyAndReadCloud(root, {});
    for (const auto& [path, folder] : listing.folders.asKeyValueRange()) {
      if (!only.isEmpty() && !path.endsWith('/' + only)) continue;
      for (const QString& name : folder.drawings.keys()) {
        const auto read = readPackage(path + '/' + name);
        const auto* opened = std::get_if<OpenedPackage>(&read);
        if (!opened) continue;
        const int number = opened->package.properties.value("Number").toInt();
        EXPECT_EQ(opened->package.layers, numberedDrawing(number).layers) << "layers of two saves, or missing ones";
        numbers.insert(number);
      }
    }
    return numbers;
  }
};

struct TwoDevices {
  QTemporaryDir scratch;
  App app{{.home = scratch.filePath("home")}};
  Scope scope{app};
  const CloudDevice a{scratch.filePath("a/Documents")}, b{scratch.filePath("b/Documents")};
  TwoDevices() {
    for (const char* name : {"a", "b"}) QDir(scratch.path()).mkdir(name);
    EXPECT_TRUE(markCloudRoot(a.root) && markCloudRoot(b.root));
  }
};
