#include "services/cloud/sql_connection.h"

#include <QDir>
#include <QFileInfo>
#include <QHostAddress>
#include <QLibrary>
#include <QSqlDriver>
#include <QSqlError>
#include <QSqlRecord>
#include <QUrl>
#include <QUrlQuery>
#include <QUuid>
#include <clocale>
#include <span>

namespace {

constexpr std::chrono::seconds kSlowRefusal(4);
constexpr const char* kSystemAuthorities = "/etc/ssl/certs/ca-certificates.crt";

QString quotedOption(QString value) { return '\'' + value.replace('\\', "\\\\").replace('\'', "\\'") + '\''; }

// A null text would be bound as NULL, and PostgreSQL refuses NUL in a text.
QVariant bindable(const QVariant& value) {
  if (value.typeId() != QMetaType::QString) return value;
  QString text = value.toString().remove(QChar(0));
  return text.isNull() ? QString("") : text;
}

// The driver's library speaks the user's language, and only its words tell why a connection failed.
class InEnglish {
 public:
  InEnglish() = default;
  ~InEnglish() {
    uselocale(before_);
    freelocale(english_);
  }
  InEnglish(const InEnglish&) = delete;

 private:
  const locale_t english_ = newlocale(LC_MESSAGES_MASK, "C", duplocale(LC_GLOBAL_LOCALE));
  const locale_t before_ = uselocale(english_);  // of this thread
};

struct Reason {
  const char* words;
  RecordError code;
};
constexpr Reason kReasonsOfLibrary[] = {{"no password supplied", RecordError::NotAuthenticated},
                                        {"Temporary failure in name resolution", RecordError::NetworkUnavailable},
                                        {"could not translate host name", RecordError::UnknownServer},
                                        {"does not match host name", RecordError::UnknownServer},
                                        {"root certificate file", RecordError::NoCertificate},
                                        {"certificate verify failed", RecordError::UnknownAuthority},
                                        {"server does not support SSL", RecordError::UnknownAuthority},
                                        {"", RecordError::NetworkUnavailable}};
// tools/community_server lets a server speak English.
constexpr Reason kReasonsOfServer[] = {{"password authentication failed", RecordError::NotAuthenticated},
                                       {"is not permitted to log in", RecordError::ShutOut},
                                       {"permission denied for database", RecordError::ShutOut},
                                       {"no pg_hba.conf entry", RecordError::UnknownMember},
                                       {"does not exist", RecordError::UnknownMember},
                                       {"too many", RecordError::ServerFull},
                                       {"connection slots", RecordError::ServerFull},
                                       {"the database system is", RecordError::NetworkUnavailable},
                                       {"", RecordError::Refused}};

RecordError codeOf(const QString& text, std::span<const Reason> reasons) {
  return std::ranges::find_if(reasons, [&](const Reason& reason) { return text.contains(reason.words); })->code;
}

// A failed connection has no code.
Error refusal(const QString& text) {
  constexpr qsizetype kLongestAnswer = 300;
  const qsizetype severity = text.indexOf(":  ");  // in any language, and only in a server's answer
  if (severity < 0) return recordError(codeOf(text, kReasonsOfLibrary), text.trimmed());
  const QString answer = text.mid(severity + 3).section('\n', 0, 0).left(kLongestAnswer);
  return recordError(codeOf(answer, kReasonsOfServer), answer);
}

// A server may send any number of notices, and the driver's library writes them all to the error output. Qt has no
// call to change that, so the library is asked itself; it is loaded already.
void ignoreNotices(const QSqlDriver& driver) {
  using Processor = void (*)(void*, const char*);
  using Set = Processor (*)(void* connection, Processor, void*);
  const auto set = reinterpret_cast<Set>(QLibrary::resolve("pq", 5, "PQsetNoticeProcessor"));
  const QVariant connection = driver.handle();  // holds a PGconn*
  if (set && connection.isValid())
    set(
        *static_cast<void* const*>(connection.constData()), [](void*, const char*) {}, nullptr);
}

}  // namespace

QString SqlAddress::host() const {
  const QUrl url(address);
  const QUrlQuery parameters(url);
  return parameters.hasQueryItem("host") ? parameters.queryItemValue("host", QUrl::FullyDecoded) : url.host();
}

int SqlAddress::port() const { return QUrl(address).port(5432); }

bool SqlAddress::isOnThisMachine() const {
  const QString where = host();
  return !isServer() || where.isEmpty() || where.startsWith('/') || where == "localhost" ||
         QHostAddress(where).isLoopback();
}

SqlConnection::SqlConnection(SqlAddress address, std::stop_token stop)
    : address_(std::move(address)),
      stop_(std::move(stop)),
      name_(QUuid::createUuid().toString()),
      database_(QSqlDatabase::addDatabase(isServer() ? "QPSQL" : "QSQLITE", name_)) {}

SqlConnection::~SqlConnection() {
  database_ = {};
  QSqlDatabase::removeDatabase(name_);
}

Failure SqlConnection::perform(bool writes, const std::function<void()>& job) {
  bool wasOpen = database_.isOpen(), committing = false;
  try {
    if (!wasOpen) open();
    if (writes) execute(isServer() ? "BEGIN" : "BEGIN IMMEDIATE");
    job();
    committing = writes;
    if (writes) execute("COMMIT");
    return {};
  } catch (const Error& error) {
    if (!is(error, RecordError::NetworkFailure)) {
      if (writes && database_.isOpen()) QSqlQuery(database_).exec("ROLLBACK");
      return error;
    }
    database_.close();
    if (committing || stop_.stop_requested()) return error;
    if (wasOpen) return perform(writes, job);
    return recordError(RecordError::NetworkUnavailable, QString::fromStdString(error.text));
  }
}

void SqlConnection::leaveServer() {
  if (isServer()) database_.close();
}

void SqlConnection::open() {
  columns_.clear();
  try {
    if (isServer())
      openServer();
    else
      openFile();
  } catch (const Error&) {
    database_.close();
    throw;
  }
}

void SqlConnection::openFile() {
  if (!QDir::isAbsolutePath(address_.address))
    throw recordError(RecordError::ServiceUnavailable, "The database is neither a server nor the path of a file.");
  QDir().mkpath(QFileInfo(address_.address).path());
  database_.setDatabaseName(address_.address);
  database_.setConnectOptions("QSQLITE_BUSY_TIMEOUT=5000");
  if (!database_.open()) throw recordError(RecordError::ServiceUnavailable, database_.lastError().text());
  execute("PRAGMA journal_mode = WAL");
  execute("PRAGMA synchronous = NORMAL");
  execute("BEGIN IMMEDIATE");
  for (const QString& statement : address_.schema.split(";\n"))
    if (!statement.trimmed().isEmpty()) execute(statement);
  execute("COMMIT");
  user_ = address_.fileUser;
}

void SqlConnection::openServer() {
  if (!silence_.hasExpired()) throw recordError(RecordError::NetworkUnavailable, "The server doesn't answer.");
  QUrl url(address_.address);
  QStringList options{"connect_timeout=5", "tcp_user_timeout=15000", "options='-c statement_timeout=20000'"};
  if (!address_.isOnThisMachine()) {
    options << "sslmode=verify-full"
            << "sslrootcert=" +
                   quotedOption(address_.certificate.isEmpty() ? kSystemAuthorities : address_.certificate);
  }
  database_.setHostName(address_.host());
  database_.setPort(url.port());
  database_.setDatabaseName(url.path().mid(1));
  database_.setConnectOptions(options.join(';'));
  const QDeadlineTimer slow(kSlowRefusal);
  const InEnglish language;
  if (!database_.open(url.userName(), address_.password)) {
    if (slow.hasExpired()) silence_.setRemainingTime(kSlowRefusal);
    throw refusal(database_.lastError().databaseText());
  }
  ignoreNotices(*database_.driver());
  QSqlQuery who = run("SELECT CAST(session_user AS TEXT)");
  user_ = who.next() ? who.value(0).toString() : QString();
}

// For statements without values: PostgreSQL can't prepare all of them.
void SqlConnection::execute(const QString& statement) {
  QSqlQuery query(database_);
  if (!query.exec(statement)) throw errorOf(query.lastError());
}

QSqlQuery SqlConnection::run(const QString& statement, const QVariantList& values) {
  if (stop_.stop_requested()) throw recordError(RecordError::NetworkFailure, "Nobody waits for it any more.");
  QSqlQuery query(database_);
  query.setForwardOnly(!isServer());  // a server's rows come all at once, so that a cut can't pass for their end
  if (!query.prepare(statement)) throw errorOf(query.lastError());
  for (const QVariant& value : values) query.addBindValue(bindable(value));
  if (!query.exec()) throw errorOf(query.lastError());
  return query;
}

Error SqlConnection::errorOf(const QSqlError& error) const {
  QString code = error.nativeErrorCode();
  auto failure = [&](RecordError kind) { return recordError(kind, error.text()); };
  if (!isServer()) {
    bool busy = code == "5" || code == "6";
    return failure(busy ? RecordError::ServiceUnavailable : RecordError::Internal);
  }
  if (code.isEmpty() || code.startsWith("08") || code.startsWith("57P")) return failure(RecordError::NetworkFailure);
  if (code == "42501") return failure(RecordError::NoPermission);
  if (code == "42P01" || code == "42703") return failure(RecordError::IncompatibleVersion);
  if (code.startsWith("40") || code.startsWith("53") || code == "57014")
    return failure(RecordError::ServiceUnavailable);
  return failure(RecordError::Internal);
}

const QStringList& SqlConnection::columns(const QString& type) {
  if (!columns_.contains(type)) {
    QSqlQuery query = run(isServer() ? "SELECT CAST(column_name AS TEXT) FROM information_schema.columns "
                                       "WHERE table_schema = 'public' AND table_name = ?"
                                     : "SELECT name FROM pragma_table_info(?)",
                          {type});
    QStringList names;
    while (query.next()) names << query.value(0).toString();
    if (names.isEmpty()) throw recordError(RecordError::IncompatibleVersion, "There are no records of type " + type);
    columns_[type] = names;
  }
  return columns_[type];
}

QString SqlConnection::table(const QString& type) {
  columns(type);
  return '"' + type + '"';
}

QString SqlConnection::column(const QString& type, const QString& key) {
  // SQLite would read an unknown quoted name as a text.
  if (!columns(type).contains(key)) throw recordError(RecordError::InvalidArguments, type + " has no field " + key);
  return '"' + key + '"';
}
