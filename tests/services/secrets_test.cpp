#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDirIterator>
#include <QProcess>

#include "services/secrets/keyring.h"
#include "tests/support/loopback_server.h"
#include "tests/support/stage.h"

namespace {

QString read(Secrets& from) {
  std::optional<QString> secret;
  from.read("service", "account", [&](const QString& found) { secret = found; });
  EXPECT_TRUE(awaitOutside([&] { return secret && !app().hasBackgroundTasks(); }));
  return secret.value_or("no answer");
}

// Run by the test below, in a session of its own: never on the user's keyring.
TEST(KeyringSession, DISABLED_WriteReadAndRemove) {
  const QByteArray session = qgetenv("KEYRING_SESSION");
  if (session.isEmpty()) GTEST_SKIP();
  Stage stage;
  Keyring first, second, third;  // three runs of the application
  int toldOf = 0;
  const auto user = make<Object>();
  first.notKept.connect(user.get(), "", [&] { ++toldOf; });
  first.write("service", "account", "hunter2");
  EXPECT_EQ(read(first), "hunter2");
  EXPECT_EQ(toldOf, session == "keyring" ? 0 : 1);
  EXPECT_EQ(read(second), session == "keyring" ? "hunter2" : "");
  second.remove("service", "account");
  EXPECT_EQ(read(second), "");
  EXPECT_EQ(read(third), "");
  third.write("service", "account", "hunter2");
  EXPECT_EQ(read(third), "hunter2");
}

TEST(Keyring, KeepsSecretsOverARestartOrInMemoryButNeverInAClearFile) {
  const QString test = R"("$0" --gtest_also_run_disabled_tests --gtest_filter='KeyringSession.*')";
  const QString withKeyring =
      "printf pw | gnome-keyring-daemon --foreground --unlock --components=secrets & "
      "gdbus wait --session -t 60 org.freedesktop.secrets; " +
      test + "; r=$?; kill $!; exit $r";
  const QString self = QCoreApplication::applicationFilePath();
  const std::pair<QString, QStringList> sessions[] = {{"keyring", {"dbus-run-session", "sh", "-c", withKeyring, self}},
                                                      {"none", {"sh", "-c", test, self}}};
  for (const auto& [name, command] : sessions) {
    const QTemporaryDir home;
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start("env", QStringList{"-i", "PATH=" + qEnvironmentVariable("PATH"), "HOME=" + home.path(),
                                     "XDG_RUNTIME_DIR=" + home.path(), "KEYRING_SESSION=" + name,
                                     "DBUS_SESSION_BUS_ADDRESS=unix:path=" + home.filePath("no-bus"),
                                     "ASAN_OPTIONS=detect_leaks=0"} +
                             command);
    ASSERT_TRUE(process.waitForFinished(140'000));
    const QByteArray output = process.readAll();
    EXPECT_TRUE(process.exitCode() == 0 && output.contains("PASSED  ] 1 test")) << output.constData();
    for (QDirIterator files(home.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); files.hasNext();) {
      QFile file(files.next());
      EXPECT_FALSE(file.open(QIODevice::ReadOnly) && file.readAll().contains("hunter2")) << qPrintable(file.fileName());
    }
  }
}

}  // namespace
