#pragma once
// One connection to SQLite or PostgreSQL, opened when it is needed. It belongs to the thread that made it.
// Failures are thrown as Error; they end in perform().

#include <QDeadlineTimer>
#include <QHash>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <functional>
#include <stop_token>

#include "services/cloud/record.h"

struct SqlAddress {
  QString address;      // "postgresql://…" or the path of a file
  QString password;     // for a server
  QString certificate;  // the file of the authority that vouches for a server; empty: the system's authorities
  QString fileUser;     // a file has no roles: who we are there
  QString schema;       // the statements that make the tables of a file

  bool isServer() const { return address.startsWith("postgresql://") || address.startsWith("postgres://"); }
  QString host() const;          // of a server; also the folder of its socket
  int port() const;              // of a server
  bool isOnThisMachine() const;  // a file, too
};

class SqlConnection {
 public:
  // No further statement runs after a stop was asked for.
  explicit SqlConnection(SqlAddress address, std::stop_token stop = {});
  ~SqlConnection();
  SqlConnection(const SqlConnection&) = delete;

  // A job that writes is one transaction. If the server was restarted since the last one, it runs again.
  [[nodiscard]] Failure perform(bool writes, const std::function<void()>& job);
  void leaveServer();  // until the next job

  QSqlQuery run(const QString& statement, const QVariantList& values = {});
  bool isServer() const { return address_.isServer(); }
  QString user() const { return user_; }

  // Names are quoted for a statement only if the database has them.
  QString table(const QString& type);
  QString column(const QString& type, const QString& key);
  const QStringList& columns(const QString& type);

 private:
  void open();
  void openFile();
  void openServer();
  void execute(const QString& statement);
  Error errorOf(const QSqlError& error) const;

  SqlAddress address_;
  std::stop_token stop_;
  QString name_, user_;
  QSqlDatabase database_;
  QDeadlineTimer silence_;  // after a server has let us wait in vain, those who stand in line needn't wait, too
  QHash<QString, QStringList> columns_;
};
