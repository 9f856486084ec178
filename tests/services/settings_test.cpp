#include "services/settings.h"

#include <gtest/gtest.h>

#include "tests/support/fixtures.h"
#include "tests/support/stage.h"

namespace {

const std::vector<SettingKey> kKeys{{"a/text", SettingKind::Text},
                                    {"a/address", SettingKind::Address},
                                    {"a/path", SettingKind::Path},
                                    {"a/flag", SettingKind::Flag, "false"},
                                    {"a/number", SettingKind::Number, "7"}};

TEST(Settings, TheDocumentExplainsEveryKeyAndNoOther) {
  QFile document(QString::fromStdString(sourcePath("docs/settings.md")));
  ASSERT_TRUE(document.open(QIODevice::ReadOnly));
  std::multiset<std::string> documented, known;
  const QRegularExpression row(R"(^\| `([^`]+)` \| (\w+) \| \S)", QRegularExpression::MultilineOption);
  for (const auto& match : row.globalMatch(QString::fromUtf8(document.readAll())))
    documented.insert((match.captured(1) + " " + match.captured(2)).toStdString());
  const char* kinds[] = {" text", " address", " path", " flag", " number"};
  for (const SettingKey& key : settingKeys()) known.insert(std::string(key.name) + kinds[int(key.kind)]);
  EXPECT_EQ(documented, known);
}

TEST(Settings, ABadValueIsNamedInOneLineAndIgnored) {
  const struct {
    QString key, written, read;
    bool bad = false;
  } cases[] = {{"text", "one,two", "one,two"},
               {"address", "https://example.org/x", "https://example.org/x"},
               {"address", "http://127.0.0.1:81", "http://127.0.0.1:81"},
               {"address", "http://example.org/hunter2", "", true},
               {"address", "http://127.0.0.1.example.org", "", true},
               {"path", "/a/../b/", "/b"},
               {"path", "relative", "", true},
               {"flag", "maybe", "false", true},
               {"number", "-1", "7", true},
               {"number", "", "7"}};
  for (const auto& test : cases) {
    SCOPED_TRACE(qPrintable(test.key + "=" + test.written));
    const QTemporaryDir folder;
    ASSERT_TRUE(Files::writeWhole(folder.filePath("s.ini"), ("[a]\n" + test.key + "=" + test.written).toUtf8()));
    Settings settings(folder.filePath("s.ini"), kKeys);
    testing::internal::CaptureStderr();
    EXPECT_EQ(settings.text("a/" + test.key), test.read);
    settings.text("a/text");
    const QString said = QString::fromStdString(testing::internal::GetCapturedStderr());
    EXPECT_EQ(said.count("a/" + test.key), test.bad);
    EXPECT_FALSE(said.contains("hunter2"));
  }
}

TEST(Settings, WhatIsSetIsThereAtTheNextStart) {
  Stage stage;
  const QString file = app().files.library + "/new/settings.ini";
  Settings settings(file, kKeys);
  EXPECT_FALSE(settings.set("a/path", "/with, comma; é"));
  EXPECT_TRUE(settings.set("a/path", "refused"));
  EXPECT_EQ(Settings(file, kKeys).text("a/path"), "/with, comma; é");
  EXPECT_FALSE(settings.set("a/path", ""));
  EXPECT_FALSE(Settings(file, kKeys).isSet("a/path"));

  Settings unwritable(file + "/below-a-file.ini", kKeys);
  EXPECT_TRUE(unwritable.set("a/text", "x"));
  EXPECT_FALSE(unwritable.isSet("a/text"));
}

}  // namespace
