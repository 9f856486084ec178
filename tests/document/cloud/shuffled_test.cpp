// Two devices whose files reach each other one by one, in any order.

#include <QDirIterator>
#include <random>

#include "tests/document/cloud/two_devices.h"

namespace {

using Contents = QMap<QString, QByteArray>;

Contents filesIn(const QString& root) {
  Contents files;
  for (QDirIterator all(root, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); all.hasNext();)
    if (QFile file(all.next()); file.open(QIODevice::ReadOnly))
      files[file.fileName().mid(root.size())] = file.readAll();
  return files;
}

// What a sync program does: a file that has come or gone on one side does so on the other.
struct Shuffled : TwoDevices {
  explicit Shuffled(unsigned seed) : random(seed) {}
  std::mt19937 random;
  Contents agreed;

  void sync(int steps = 1000) {
    for (; steps > 0; --steps) {
      const Contents inA = filesIn(a.root), inB = filesIn(b.root);
      QStringList differing;
      for (const QString& name : inA.keys() + inB.keys() + agreed.keys()) {
        if (inA.contains(name) != inB.contains(name)) {
          differing << name;
        } else if (inA.contains(name)) {
          ASSERT_EQ(inA[name], inB[name]) << "a file was written twice";
          agreed[name] = inA[name];
        } else {
          agreed.remove(name);
        }
      }
      if (differing.isEmpty()) return;
      const QString name = differing[int(random() % unsigned(differing.size()))];
      const CloudDevice &has = inA.contains(name) ? a : b, &lacks = inA.contains(name) ? b : a;
      if (agreed.remove(name)) {
        QFile::remove(has.root + name);
        has.drawings();
      } else {
        QDir().mkpath(QFileInfo(lacks.root + name).path());
        QFile::copy(has.root + name, lacks.root + name);
        agreed[name] = inA.value(name, inB.value(name));
        lacks.drawings();
      }
    }
  }
};

TEST(CloudDevices, LoseNothingAndMixNothing) {
  struct Case {
    const char* name;
    std::function<void(Shuffled&)> apart;  // both have drawing 1 as "One"
    std::multiset<int> afterwards;
  };
  const Case cases[] = {{"an edit", [](Shuffled& s) { s.a.save("One", 2); }, {2}},
                        {"edit against edit", [](Shuffled& s) { s.a.save("One", 2), s.b.save("One", 3); }, {2, 3}},
                        {"edit against delete",
                         [](Shuffled& s) {
                           s.a.save("One", 2);
                           ASSERT_TRUE(retireVersion(s.b.at("One"), s.b.head("One")));
                         },
                         {2}},
                        {"edit against rename",
                         [](Shuffled& s) {
                           s.a.save("One", 2);
                           ASSERT_TRUE(renameCloudFolder(s.b.root + "/Tablet|Folder", s.b.root + "/Tablet|Renamed"));
                         },
                         {1, 2}},
                        {"one name made twice", [](Shuffled& s) { s.a.save("Two", 2), s.b.save("Two", 3); }, {1, 2, 3}},
                        {"a save while a transfer is cut off",
                         [](Shuffled& s) {
                           const Lineage opened = s.b.head("One");
                           s.a.save("One", 2);
                           s.sync(5);
                           ASSERT_TRUE(saveInCloud(s.b.at("One"), numberedDrawing(3), opened));
                         },
                         {2, 3}},
                        {"two saves overtake each other",
                         [](Shuffled& s) {
                           s.a.save("One", 2);
                           s.sync(4);
                           s.a.save("One", 3);
                         },
                         {3}}};
  for (const Case& c : cases)
    for (unsigned seed = 0; seed < 3; ++seed) {
      SCOPED_TRACE(testing::Message() << c.name << ", seed " << seed);
      Shuffled s(seed);
      s.a.save("One", 1);
      s.sync();
      c.apart(s);
      s.sync();
      EXPECT_EQ(s.a.drawings(), c.afterwards);
      EXPECT_EQ(s.b.drawings(), c.afterwards);
    }
}

TEST(CloudDevices, WhatHasNotArrivedIsNeitherOpenedNorMoved) {
  TwoDevices s;
  s.a.save("One", 1);
  const QString layer = readVersions(s.a.at("One")).heads[0].directory + "/Layer~1.png";
  ASSERT_TRUE(QFile::resize(layer, 10));
  const Contents before = filesIn(s.a.root);
  EXPECT_EQ(std::get<PackageFault>(readPackage(s.a.at("One"))), PackageFault::NotArrived);
  EXPECT_FALSE(transferDrawing({s.a.at("One"), s.app.files.documents + "/One.qlk"}));
  EXPECT_FALSE(renameCloudFolder(s.a.root + "/Tablet|Folder", s.a.root + "/Tablet|Renamed"));
  EXPECT_FALSE(removeEmptyCloudFolder(s.a.root + "/Tablet|Folder"));
  EXPECT_FALSE(transferFolder({s.a.root + "/Tablet|Folder", s.app.files.documents + "/Home"}, {}).isComplete);
  EXPECT_EQ(filesIn(s.a.root), before);
}

TEST(CloudDevices, ADriveThatGoesInTheMiddleOfAMoveLeavesTheRestAtHome) {
  TwoDevices s;
  const QString home = s.app.files.documents + "/Tablet|Folder", away = s.scratch.filePath("away");
  QDir().mkpath(home);
  for (int number : {1, 2, 3})
    ASSERT_FALSE(writePackage(home + QString("/%1.qlk").arg(number), numberedDrawing(number), Place::MustBeFree));
  const auto unmount = [&](float) {
    if (QDir().rename(s.a.root, away)) QDir().mkdir(s.a.root);  // its mount point stays
  };
  EXPECT_FALSE(transferFolder({home, s.a.root + "/Tablet|Folder", true}, unmount).isComplete);
  EXPECT_EQ(QDir(home).entryList({"*.qlk"}), QStringList({"2.qlk", "3.qlk"}));
  EXPECT_EQ(CloudDevice{away}.drawings(), std::multiset{1});
  EXPECT_TRUE(QDir(s.a.root).isEmpty()) << "nothing is written into the mount point";
}

}  // namespace
