// Small files that would stop every start.

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QtEndian>

#include "services/plist.h"
#include "services/regular_file.h"

namespace {

// Each array holds the next one twice.
QByteArray doublingList(char arrays) {
  QByteArray data = "bplist00", offsets;
  for (char i = 0; i <= arrays; ++i) {
    offsets += char(data.size());
    data += i < arrays ? QByteArray(1, '\xa2') + char(i + 1) + char(i + 1) : QByteArray(1, '\x09');
  }
  QByteArray trailer(32, 0);
  trailer[6] = trailer[7] = 1;
  trailer[15] = char(arrays + 1);
  trailer[31] = char(data.size());
  return data + offsets + trailer;
}

TEST(HostileFiles, PropertyListsAreBoundedInTrueDepthAndSize) {
  const auto many = [](const char* text) { return QByteArray(text).repeated(200000); };
  const QByteArray head = R"(<plist version="1.0">)", tail = many("</array>") + "</plist>";
  const QByteArray hostile[] = {head + "<!--" + many("</array>") + "-->" + many("<array>") + tail,
                                head + many("<array><!--></array>-->") + tail,
                                head + many("<array><string><![CDATA[></array>]]></string>") + tail,
                                head + many(R"(<array a="/>">)") + tail,
                                head + many("<array><?a ></array>?>") + tail,
                                doublingList(40)};
  for (const QByteArray& data : hostile) EXPECT_FALSE(readPlist(data).isValid()) << data.left(60).toStdString();
  EXPECT_EQ(readPlist(doublingList(3)).toList().size(), 2);
  EXPECT_EQ(readPlist(head + "<!-- a note --><array><true/></array></plist>").toList(), QVariantList{true});
  EXPECT_EQ(readPlist(writePlist(QVariantList(20000, QVariantList{1}))).toList().size(), 20000) << "long isn't deep";
}

TEST(HostileFiles, OnlyRegularFilesOfASaneSizeAreRead) {
  QTemporaryDir folder;
  const QString pipe = folder.filePath("pipe"), device = folder.filePath("device"), plain = folder.filePath("plain"),
                link = folder.filePath("link");
  ASSERT_EQ(::mkfifo(QFile::encodeName(pipe).constData(), 0600), 0);
  ASSERT_TRUE(QFile::link("/dev/zero", device) && QFile::link(plain, link));
  QFile file(plain);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("four") == 4 && file.flush());

  for (const QString& path : {pipe, device, folder.path()}) {
    EXPECT_FALSE(readPlistFile(path).isValid());
    EXPECT_TRUE(readImageFile(path).isNull());
  }
  EXPECT_EQ(readRegularFile(link, 4), "four");
  EXPECT_EQ(readRegularFile(link, 3), "");
  EXPECT_EQ(readRegularFile(link, 4, Links::Refuse), "");
}

}  // namespace
