#include "services/cloud/record_database.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include "services/app.h"
#include "services/cloud/record_sql.h"
#include "services/cloud/sql_thread.h"
#include "services/network/reachability.h"
#include "services/secrets/secrets.h"
#include "services/settings.h"

namespace {

constexpr int kPieceSize = 256 << 10;           // bytes
constexpr qint64 kLargestDownload = 1LL << 30;  // bytes: no movie is larger
constexpr int kMostRecords = 20'000;
constexpr const char* kSecretsService = "Quillora_records";

QString addressOf(App& app) {
  const QString address = app.shared<Settings>().text("records/database");
  return address.isEmpty() ? app.files.library + "/Records.sqlite" : address;
}

QString schemaOf(const Bundle& bundle) {
  QFile file(bundle.path("records/schema.sql"));
  return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

}  // namespace

RecordDatabase::RecordDatabase(App& app) : app_(app), queue_(make<Queue>(1, app.loop)) {
  app.shared<Settings>().changed.connect(this, "address", [this](const QString& key) {
    if (!key.startsWith("records/")) return;
    thread_.reset();
    untriedPassword_.clear();
  });
}

RecordDatabase::~RecordDatabase() = default;

RecordDatabase& RecordDatabase::shared() { return app().shared<RecordDatabase>(); }

bool RecordDatabase::isServer() const { return SqlAddress{addressOf(app_)}.isServer(); }
bool RecordDatabase::needsNetwork() const { return !SqlAddress{addressOf(app_)}.isOnThisMachine(); }

void RecordDatabase::setPassword(const QString& password) {
  untriedPassword_ = password;
  useThread(password);
}

void RecordDatabase::keepPassword(const QString& password) {
  if (password.isEmpty() || password != untriedPassword_) return;
  untriedPassword_.clear();
  secrets().write(kSecretsService, addressOf(app_), password);
}

void RecordDatabase::useThread(const QString& password) {
  thread_ = std::make_shared<SqlThread>(SqlAddress{.address = addressOf(app_),
                                                   .password = password,
                                                   .certificate = settings().text("records/certificate"),
                                                   .fileUser = '_' + app_.device.vendorId,
                                                   .schema = schemaOf(app_.bundle)});
  for (auto& call : std::exchange(waiting_, {})) call();
}

void RecordDatabase::whenConnectable(std::function<void()> call) {
  if (thread_) return call();
  waiting_.push_back(std::move(call));
  if (!isServer()) return useThread({});
  if (waiting_.size() > 1) return;
  secrets().read(kSecretsService, addressOf(app_), [self = Weak<RecordDatabase>(this)](const QString& password) {
    if (self && !self->thread_) self->useThread(password);
  });
}

// The server may be down while the network isn't.
Failure RecordDatabase::withItsCause(Failure failure) const {
  const bool hasNetwork = !needsNetwork() || Reachability::isNetworkReachable();
  if (is(failure, RecordError::NetworkUnavailable) && isServer() && hasNetwork)
    failure->code = int(RecordError::ServiceUnavailable);
  if (is(failure, RecordError::UnknownServer) && !hasNetwork) failure->code = int(RecordError::NetworkUnavailable);
  return failure;
}

template <class Value>
void RecordDatabase::run(Object* owner, Access access, std::function<Value(SqlConnection&)> job, Answer<Value> answer,
                         Traffic traffic) {
  bool writes = access == Access::Write;
  Mishap spoilt = mishap ? mishap(writes) : Mishap::None;
  auto value = std::make_shared<Value>();
  auto failure = std::make_shared<Failure>();
  const Weak<Object> alive(owner);
  whenConnectable([=, this, job = std::move(job), answer = std::move(answer)] {
    auto reply = [=, this, password = untriedPassword_] {
      if (!*failure) keepPassword(password);
      if (answer && (!owner || alive)) answer(*failure ? Value() : std::move(*value), withItsCause(*failure));
    };
    auto perform = [=, thread = thread_] {
      if (!writes && owner && !alive)
        *failure = recordError(RecordError::NetworkUnavailable, "Nobody will hear the answer.");
      else if (spoilt == Mishap::Offline)
        *failure = recordError(RecordError::NetworkUnavailable, "Offline.");
      else
        *failure = thread->perform(
            writes, [job, value](SqlConnection& sql) { *value = job(sql); }, traffic);
      if (spoilt == Mishap::LostAnswer) *failure = recordError(RecordError::NetworkFailure, "The answer is lost.");
    };
    queue_->add(perform, reply);
  });
}

void RecordDatabase::fetchUserRecordID(Object* owner, Answer<QString> answer) {
  run<QString>(owner, Access::Write, record_sql::signIn, std::move(answer));
}

void RecordDatabase::query(Object* owner, const RecordQuery& query, Answer<RecordPage> answer) {
  auto job = [query](SqlConnection& sql) { return record_sql::page(sql, query); };
  run<RecordPage>(owner, Access::Read, job, std::move(answer));
}

void RecordDatabase::queryAll(Object* owner, const RecordQuery& query, Answer<Records> answer) {
  auto job = [query, owner, alive = Weak<Object>(owner)](SqlConnection& sql) {
    Records all;
    for (std::optional<RecordQuery> next = query; next && all.size() < kMostRecords && (!owner || alive);) {
      RecordPage page = record_sql::page(sql, *next);
      all += page.records;
      next = page.next;
    }
    return all;
  };
  run<Records>(owner, Access::Read, job, std::move(answer));
}

void RecordDatabase::count(Object* owner, const RecordQuery& query, Answer<qint64> answer) {
  auto job = [query](SqlConnection& sql) { return record_sql::count(sql, query); };
  run<qint64>(owner, Access::Read, job, std::move(answer));
}

void RecordDatabase::fetch(Object* owner, const QString& type, const QString& id, const QStringList& keys,
                           Answer<Record> answer) {
  auto job = [type, id, keys](SqlConnection& sql) { return record_sql::fetch(sql, type, id, keys); };
  run<Record>(owner, Access::Read, job, std::move(answer));
}

void RecordDatabase::save(Object* owner, const Record& record, Answer<Record> answer) {
  auto job = [record](SqlConnection& sql) { return record_sql::save(sql, record); };
  qint64 bytes = 0;
  for (const QByteArray& asset : record.newAssets) bytes += asset.size();
  run<Record>(owner, Access::Write, job, std::move(answer), {.sent = bytes});
}

void RecordDatabase::update(Object* owner, const QString& type, const QString& id, std::function<void(Record&)> change,
                            Answer<Record> answer, Retry retry) {
  auto stored = std::make_shared<Record>();
  auto attempt = [=, this](Completion ended) {
    auto keep = [stored, ended](Record record, Failure failure) {
      *stored = std::move(record);
      ended(failure);
    };
    fetch(owner, type, id, {}, [=, this](Record record, Failure failure) {
      if (!failure) change(record);
      if (record.hasChanges())
        save(owner, record, keep);
      else
        keep(record, failure);
    });
  };
  auto done = [stored, answer = std::move(answer)](Failure failure) {
    if (answer) answer(*stored, failure);
  };
  withRetries(owner, attempt, done, retry);
}

void RecordDatabase::remove(Object* owner, const QString& type, const QString& id, Completion done) {
  auto job = [type, id](SqlConnection& sql) {
    record_sql::remove(sql, type, id);
    return true;
  };
  run<bool>(owner, Access::Write, job, [done = std::move(done)](bool, Failure failure) {
    if (done) done(failure);
  });
}

void RecordDatabase::fetchAssets(Object* owner, const QStringList& ids, Answer<QMap<QString, QByteArray>> answer,
                                 qint64 largest) {
  auto job = [ids, largest](SqlConnection& sql) { return record_sql::assets(sql, ids, largest); };
  const qint64 asText = 2 * record_sql::mostBytesOfAssets(largest);  // as they travel
  run<QMap<QString, QByteArray>>(owner, Access::Read, job, std::move(answer),
                                 {.mostReceived = asText + Traffic().mostReceived});
}

struct RecordDatabase::Download {
  Object* owner;
  QString id;
  std::function<Failure(const record_sql::AssetPiece& piece, qint64 received)> take;
  Completion done;
  qint64 received = 0, wholeSize = -1;  // as the first piece tells

  // A server could claim a size and never send it.
  bool fits(const record_sql::AssetPiece& piece) {
    if (wholeSize < 0) wholeSize = piece.wholeSize;
    return piece.wholeSize == wholeSize && wholeSize <= kLargestDownload &&
           piece.data.size() == std::min<qint64>(kPieceSize, wholeSize - received);
  }
};

void RecordDatabase::fetchAsset(Object* owner, const QString& id, Answer<QByteArray> answer) {
  auto data = std::make_shared<QByteArray>();
  auto take = [data](const record_sql::AssetPiece& piece, qint64) -> Failure {
    if (piece.wholeSize > kLargestFetchedAsset) return recordError(RecordError::AssetNotFound, "It is too large.");
    *data += piece.data;
    return {};
  };
  auto done = [data, answer = std::move(answer)](Failure failure) { answer(failure ? QByteArray() : *data, failure); };
  downloadPiece(std::make_shared<Download>(Download{owner, id, take, done}));
}

void RecordDatabase::downloadAsset(Object* owner, const QString& id, const QString& path,
                                   std::function<void(double)> progress, Completion done) {
  QDir().mkpath(QFileInfo(path).path());
  auto file = std::make_shared<QSaveFile>(path);
  file->open(QIODevice::WriteOnly);  // a failure shows at the first piece
  auto take = [file, progress](const record_sql::AssetPiece& piece, qint64 received) -> Failure {
    const bool whole = received >= piece.wholeSize;
    if (file->write(piece.data) != piece.data.size() || (whole && !file->commit()))
      return recordError(RecordError::Internal, file->errorString());
    if (progress) progress(whole ? 1 : double(received) / double(piece.wholeSize));
    return {};
  };
  downloadPiece(std::make_shared<Download>(Download{owner, id, take, std::move(done)}));
}

// A request for each piece, so that others get their turn in between, and a slow line is no silent server.
void RecordDatabase::downloadPiece(std::shared_ptr<Download> download) {
  using record_sql::AssetPiece;
  auto job = [id = download->id, offset = download->received](SqlConnection& sql) {
    return record_sql::assetPiece(sql, id, offset, kPieceSize);
  };
  run<AssetPiece>(download->owner, Access::Read, job, [this, download](AssetPiece piece, Failure failure) {
    if (!failure && !download->fits(piece)) failure = recordError(RecordError::NetworkFailure, "A piece is missing.");
    download->received += piece.data.size();
    if (!failure) failure = download->take(piece, download->received);
    if (failure || download->received >= piece.wholeSize)
      download->done(failure);
    else
      downloadPiece(download);
  });
}
