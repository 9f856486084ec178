#pragma once
// A PostgreSQL server for one test, prepared as docs/community.md tells. It listens on a socket
// in a scratch folder, trusts everybody but "guarded", and ends with this object or with the process.

#include <QProcess>
#include <QTemporaryDir>

class PostgresServer {
 public:
  static constexpr const char* kGuardedPassword = "it's a secret";
  PostgresServer();  // with the members "ada", "bob" and "guarded", and the moderator "mod"
  ~PostgresServer();

  void prepare() const;                        // again
  QString address(const QString& role) const;  // for the setting "records/database"
  void stop();
  void start() { start({}); }

  // Starts again on a port of this machine that speaks TLS alone, under a certificate for this name.
  struct Tls {
    int port;
    QString certificate;
  };
  Tls startWithTls(const QString& certifiedName);

  struct Outcome {
    bool ok = false;
    QString text;  // rows, or the complaint
  };
  Outcome sql(const QString& role, const QString& statements) const;  // by psql; "admin" may do everything
  Outcome shell(const QString& role, const QString& commands) const;
  // tools/community_server, without a terminal, or with one on which `typed` is typed.
  Outcome manage(const QString& command, const QString& name, const QString& password = kGuardedPassword) const;
  Outcome manageByHand(const QString& command, const QString& name, const QString& typed) const;

 private:
  Outcome run(const QString& program, const QStringList& arguments, const QString& role = "admin",
              const QString& input = {}) const;
  void start(const QStringList& settings);
  QStringList asServer(const QString& program, const QStringList& arguments) const;

  QTemporaryDir folder_;
  QProcess server_;
  int port_ = 5432;  // of its socket, too
};
