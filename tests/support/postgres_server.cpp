#include "tests/support/postgres_server.h"

#include <signal.h>
#include <unistd.h>

#include <QDir>
#include <stdexcept>

#include "services/bundle.h"

namespace {

QString serverProgram(const QString& name) {
  const QDir versions("/usr/lib/postgresql");
  const QStringList installed = versions.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
  if (installed.isEmpty()) throw std::runtime_error("PostgreSQL isn't installed: run tools/setup test");
  return versions.filePath(installed.last() + "/bin/" + name);
}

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

  const QString tool = QFileInfo(Bundle().root()).canonicalFilePath() + "/../tools/community_server";
  must(run(tool, {"prepare", "quillora"}));
  for (const char* member : {"ada", "bob", "guarded"}) must(run(tool, {"add-member", "quillora", member}));
  must(run(tool, {"add-moderator", "quillora", "mod"}));
  must(sql("admin", QString("ALTER ROLE guarded PASSWORD $$%1$$").arg(kGuardedPassword)));
}

PostgresServer::~PostgresServer() { stop(); }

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

void PostgresServer::start() {
  server_.setWorkingDirectory(folder_.path());
  server_.setStandardErrorFile(QProcess::nullDevice());
  server_.start("setpriv", asServer("postgres", {"-D", folder_.filePath("data"), "-k", folder_.path(), "-c",
                                                 "listen_addresses=", "-F"}));
  while (!run(serverProgram("pg_isready"), {}).ok) {
    if (server_.waitForFinished(20) || server_.state() == QProcess::NotRunning)
      throw std::runtime_error("PostgreSQL didn't start");
  }
}

void PostgresServer::stop() {
  if (server_.state() == QProcess::NotRunning) return;
  kill(pid_t(server_.processId()), SIGINT);  // it cuts all connections
  server_.waitForFinished(-1);
}

PostgresServer::Outcome PostgresServer::sql(const QString& role, const QString& statements) const {
  return run(serverProgram("psql"), {"-XqAt", "-d", "quillora", "-c", statements}, role);
}

PostgresServer::Outcome PostgresServer::run(const QString& program, const QStringList& arguments,
                                            const QString& role) const {
  QProcess process;
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.insert("PGHOST", folder_.path());
  environment.insert("PGUSER", role);
  environment.insert("PATH", serverProgram({}) + ':' + environment.value("PATH"));
  environment.remove("PGPORT");
  process.setProcessEnvironment(environment);
  process.setWorkingDirectory(folder_.path());
  process.setProcessChannelMode(QProcess::MergedChannels);
  process.start(program, arguments);
  const bool ended = process.waitForFinished(-1);
  return {ended && process.exitCode() == 0, QString::fromUtf8(process.readAll()).trimmed()};
}
