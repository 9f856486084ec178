// Two devices and two real sync programs, which talk to each other on loopback and to nobody else.

#include <QDeadlineTimer>
#include <QProcess>
#include <QStandardPaths>
#include <QTcpServer>
#include <QThread>

#include "tests/document/cloud/two_devices.h"

namespace {

class Syncthing {
 public:
  Syncthing(const QString& home, const QString& folder) : home_(home), folder_(folder) {
    QTcpServer free;
    free.listen(QHostAddress::LocalHost);
    address_ = QString("tcp://127.0.0.1:%1").arg(free.serverPort());
    run({"generate", "--home", home_, "--no-default-folder"});  // makes its keys, and connects to nothing
    id_ = run({"serve", "--home", home_, "--device-id"}).trimmed();
  }
  ~Syncthing() { stop(); }

  void knows(const Syncthing& other) const {
    const QString configuration = R"(<configuration version="35">
  <folder id="cloud" path="%1" type="sendreceive" rescanIntervalS="1" fsWatcherEnabled="false">
    <device id="%2"/><device id="%3"/><minDiskFree unit="%">0</minDiskFree>
  </folder>
  <device id="%2"/><device id="%3"><address>%4</address></device>
  <gui enabled="false"/>
  <options>
    <listenAddress>%5</listenAddress><reconnectionIntervalS>5</reconnectionIntervalS>
    <globalAnnounceEnabled>false</globalAnnounceEnabled><localAnnounceEnabled>false</localAnnounceEnabled>
    <relaysEnabled>false</relaysEnabled><natEnabled>false</natEnabled><stunKeepaliveStartS>0</stunKeepaliveStartS>
    <urAccepted>-1</urAccepted><crashReportingEnabled>false</crashReportingEnabled>
    <autoUpgradeIntervalH>0</autoUpgradeIntervalH><startBrowser>false</startBrowser>
    <minHomeDiskFree unit="%">0</minHomeDiskFree><setLowPriority>false</setLowPriority>
  </options>
</configuration>)";
    QDir(folder_).mkdir(".stfolder");
    ASSERT_TRUE(Files::writeWhole(home_ + "/config.xml",
                                  configuration.arg(folder_, id_, other.id_, other.address_, address_).toUtf8()));
  }
  void start() {
    process_.setStandardOutputFile(QProcess::nullDevice());
    process_.start("syncthing", {"serve", "--home", home_, "--no-browser", "--no-restart", "--no-upgrade"});
  }
  void stop() {
    process_.terminate();
    process_.waitForFinished();
  }

 private:
  static QString run(const QStringList& arguments) {
    QProcess process;
    process.start("syncthing", arguments);
    process.waitForFinished(-1);
    return process.readAllStandardOutput();
  }
  const QString home_, folder_;
  QString address_, id_;
  QProcess process_;
};

TEST(CloudDevices, KeepBothEditsOverSyncthing) {
  if (QStandardPaths::findExecutable("syncthing").isEmpty()) GTEST_SKIP() << "tools/setup test installs syncthing";
  TwoDevices s;
  const auto bothHave = [&](const std::multiset<int>& numbers) {
    for (QDeadlineTimer patience(120'000); !patience.hasExpired(); QThread::msleep(100))
      if (s.a.drawings() == numbers && s.b.drawings() == numbers) return true;
    return false;
  };
  Syncthing first(s.scratch.filePath("first"), s.scratch.filePath("a"));
  Syncthing second(s.scratch.filePath("second"), s.scratch.filePath("b"));
  first.knows(second);
  second.knows(first);
  s.a.save("One", 1);
  first.start();
  second.start();
  ASSERT_TRUE(bothHave({1}));

  second.stop();
  s.a.save("One", 2);
  s.b.save("One", 3);
  s.a.save("Two", 4);
  s.b.save("Two", 5);
  second.start();
  EXPECT_TRUE(bothHave({2, 3, 4, 5}));
}

}  // namespace
