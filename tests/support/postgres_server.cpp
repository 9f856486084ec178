#include "tests/support/postgres_server.h"

#include <signal.h>
#include <unistd.h>

#include <QDir>
#include <QTcpServer>
#include <stdexcept>

#include "services/bundle.h"

namespace {

QString serverProgram(const QString& name) {
  const QDir versions("/usr/lib/postgresql");
  const QStringList installed = versions.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
  if (installed.isEmpty()) throw std::runtime_error("PostgreSQL isn't installed: run tools/setup test");
  return versions.filePath(installed.last() + "/bin/" + name);
}

QString tool() { return QFileInfo(Bundle().root()).canonicalFilePath() + "/../tools/community_server"; }

void must(const PostgresServer::Outcome& outcome) {
  if (!outcome.ok) throw std::runtime_error(outcome.text.toStdString());
}

}  // namespace

PostgresServer::PostgresServer() {
  if (geteuid() == 0) must(run("chown", {"nobody", folder_.path()}));
  must(run("setpriv", asServer("initdb", {"-D", folder_.filePath("data"), "-U", "admin", "-A", "trust", "-E", "UTF8",
                                          "--no-locale", "--no-sync"})));
  QFile rules(folder_.filePath("data/pg_hba.conf"));
  rules.open(QIODevice::WriteOnly);
  rules.write("local all guarded scram-sha-256\nlocal all all trust\n");
  rules.close();
  start();

  prepare();
  for (const char* member : {"ada", "bob", "guarded"}) must(manage("add-member", member));
  must(manage("add-moderator", "mod"));
}

PostgresServer::~PostgresServer() { stop(); }

void PostgresServer::prepare() const { must(run(tool(), {"prepare", "quillora"})); }

QString PostgresServer::address(const QString& role) const {
  return QString("postgresql://%1@localhost/quillora?host=%2").arg(role, folder_.path());
}

// The server refuses to run as root.
QStringList PostgresServer::asServer(const QString& program, const QStringList& arguments) const {
  QStringList all{"--pdeathsig", "QUIT"};
  if (geteuid() == 0)
    all << "--reuid"
        << "nobody"
        << "--regid"
        << "nogroup"
        << "--clear-groups";
  return all << serverProgram(program) << arguments;
}

void PostgresServer::start(const QStringList& settings) {
  server_.setWorkingDirectory(folder_.path());
  server_.setStandardErrorFile(QProcess::nullDevice());
  QStringList arguments{"-D", folder_.filePath("data"), "-k", folder_.path(), "-p", QString::number(port_), "-F"};
  for (const QString& setting : QStringList{"listen_addresses="} + settings) arguments << "-c" << setting;
  server_.start("setpriv", asServer("postgres", arguments));
  while (!run(serverProgram("pg_isready"), {}).ok) {
    if (server_.waitForFinished(20) || server_.state() == QProcess::NotRunning)
      throw std::runtime_error("PostgreSQL didn't start");
  }
}

PostgresServer::Tls PostgresServer::startWithTls(const QString& certifiedName) {
  stop();
  const QString key = folder_.filePath("key"), certificate = folder_.filePath("certificate");
  must(run("openssl",
           {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes", "-subj", "/CN=Test",
            "-addext", "subjectAltName=DNS:" + certifiedName, "-keyout", key, "-out", certificate}));
  if (geteuid() == 0) must(run("chown", {"nobody", key}));
  QFile rules(folder_.filePath("data/pg_hba.conf"));
  rules.open(QIODevice::Append);
  rules.write("hostssl all all 127.0.0.1/32 trust\n");
  rules.close();
  QTcpServer free;
  free.listen(QHostAddress::LocalHost);
  port_ = free.serverPort();
  free.close();
  start({"listen_addresses=127.0.0.1", "ssl=on", "ssl_cert_file=" + certificate, "ssl_key_file=" + key});
  return {port_, certificate};
}

void PostgresServer::stop() {
  if (server_.state() == QProcess::NotRunning) return;
  kill(pid_t(server_.processId()), SIGINT);  // it cuts all connections
  server_.waitForFinished(-1);
}

PostgresServer::Outcome PostgresServer::sql(const QString& role, const QString& statements) const {
  return run(serverProgram("psql"), {"-XqAt", "-d", "quillora", "-c", statements}, role);
}

PostgresServer::Outcome PostgresServer::shell(const QString& role, const QString& commands) const {
  return run("bash", {"-c", commands}, role);
}

PostgresServer::Outcome PostgresServer::manage(const QString& command, const QString& name,
                                               const QString& password) const {
  return run(tool(), {command, "quillora", name}, "admin", password);
}

PostgresServer::Outcome PostgresServer::manageByHand(const QString& command, const QString& name,
                                                     const QString& typed) const {
  const QString line = QString("'%1' %2 quillora %3").arg(tool(), command, name);
  return run("timeout", {"20", "script", "--quiet", "--return", "--command", line, "/dev/null"}, "admin", typed);
}

PostgresServer::Outcome PostgresServer::run(const QString& program, const QStringList& arguments, const QString& role,
                                            const QString& input) const {
  QProcess process;
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.insert("PGHOST", folder_.path());
  environment.insert("PGUSER", role);
  environment.insert("PATH", serverProgram({}) + ':' + environment.value("PATH"));
  environment.insert("PGPORT", QString::number(port_));
  process.setProcessEnvironment(environment);
  process.setWorkingDirectory(folder_.path());
  process.setProcessChannelMode(QProcess::MergedChannels);
  process.start(program, arguments);
  process.write(input.toUtf8());
  process.closeWriteChannel();
  const bool ended = process.waitForFinished(-1);
  return {ended && process.exitCode() == 0, QString::fromUtf8(process.readAll()).trimmed()};
}
