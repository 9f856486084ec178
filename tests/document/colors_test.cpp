#include <QFileInfo>

#include "services/plist.h"
#include "tests/document/store_fixture.h"

TEST(Palettes, SortColorsFirstThenGreys) {
  Colors colors{QColor(255, 0, 0),     QColor(255, 0, 10), QColor(255, 0, 20),
                QColor(128, 128, 128), QColor(20, 20, 20), QColor(250, 250, 250)};
  ColorPalettes::sortColors(colors);
  EXPECT_EQ(colors, (Colors{QColor(255, 0, 10), QColor(255, 0, 0), QColor(255, 0, 20), QColor(250, 250, 250),
                            QColor(128, 128, 128), QColor(20, 20, 20)}));
  // 30 is chromatic, 29 isn't; a byte must not slip below its own value.
  EXPECT_EQ(ColorPalettes::classificationForChroma(chromaOfColor(QColor(130, 100, 100)), 115), ColorClass::Chromatic);
  EXPECT_EQ(ColorPalettes::classificationForChroma(chromaOfColor(QColor(129, 100, 100)), 114), ColorClass::DarkOrGrey);
  for (int byte = 0; byte < 256; ++byte) EXPECT_EQ(byteOfComponent(QColor(byte, 0, 0).redF()), byte);
  EXPECT_EQ(byteOfComponent(0.5), 127);
}

TEST(Palettes, ReadEveryFormOfTheirFile) {
  QVariantList red{QVariant(QVariantList{255, 0, 0})}, blue{QVariant(QVariantList{0, 0, 255})};
  QVariantList both{QVariant(red), QVariant(blue)};
  struct Case {
    const char* name;
    QVariant file;
    int palettes, index;
    QColor first;
  } cases[] = {{"present", QVariantMap{{"colors", both}, {"index", 1}}, 2, 1, Qt::blue},
               {"index beyond the last", QVariantMap{{"colors", both}, {"index", 7}}, 2, 0, Qt::red},
               {"current colours apart", QVariantMap{{"colors", both}, {"currentColors", blue}}, 3, 0, Qt::blue},
               {"neither index nor current colours", QVariantMap{{"colors", both}}, 2, 0, Qt::red},
               {"one palette alone", red, 15, 0, Qt::red}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    StoreFixture s;
    Files::writeWhole(s.app.files.documents + "/colors.plist", writePlist(c.file));
    ColorPalettes& palettes = ColorPalettes::shared();
    EXPECT_EQ(palettes.colors().size(), size_t(c.palettes));
    EXPECT_EQ(palettes.index(), c.index);
    EXPECT_EQ(palettes.currentColors().value(0), c.first);
  }
}

TEST(Palettes, ADamagedFileIsPutAside) {
  for (const QByteArray& content : {QByteArray("<plist>cut o"), QByteArray(), writePlist("nonsense"),
                                    writePlist(QVariantMap{{"colors", "nonsense"}})}) {
    SCOPED_TRACE(content.toStdString());
    StoreFixture s;
    const QString file = s.app.files.documents + "/colors.plist";
    Files::writeWhole(file, content);
    EXPECT_EQ(ColorPalettes::shared().currentColors(), ColorPalettes::defaultColors());
    ColorPalettes::shared().write();
    QFile aside(file + ".damaged");
    ASSERT_TRUE(aside.open(QIODevice::ReadOnly)) << "the user's colours may still be rescued from it";
    EXPECT_EQ(aside.readAll(), content);
  }
}

TEST(Palettes, AnEmptyListInADrawingIsNoPalette) {
  StoreFixture s;
  ASSERT_TRUE(s.startNew());
  QuilloraDocument::currentDocument()->state.colors = Colors();
  EXPECT_FALSE(ColorPalettes::shared().currentColors().isEmpty());
}

TEST(Palettes, AWrittenPaletteBelongsToTheDrawing) {
  StoreFixture s;
  ASSERT_TRUE(s.startNew());
  auto document = QuilloraDocument::currentDocument();
  document->state.colors.reset();
  ColorPalettes::shared().setIndex(2);
  Colors chosen = ColorPalettes::shared().currentColors();
  ColorPalettes::shared().write();
  EXPECT_EQ(document->state.colors, chosen);
  QVariantMap file = readPlistFile(s.app.files.documents + "/colors.plist").toMap();
  EXPECT_EQ(file.value("index"), 2);
  EXPECT_EQ(file.value("colors").toList().size(), 14);
}
