#pragma once
// The record database of the community, the tutorials and the cloud's device list: an SQLite file of this user, or a
// PostgreSQL server that many share (docs/community.md). Requests run one after the other on a worker thread.
// Each answers exactly once, later, on the main thread, unless its owner is dead by then; a null owner never dies.

#include <functional>
#include <memory>

#include "services/cloud/record.h"
#include "services/cloud/retry.h"
#include "services/cloud/server_line.h"

class App;
class Queue;
class SqlConnection;
class SqlThread;

class RecordDatabase : public Object {
 public:
  template <class Value>
  using Answer = std::function<void(Value, Failure)>;

  explicit RecordDatabase(App& app);
  ~RecordDatabase() override;
  static RecordDatabase& shared();

  // It is where the setting "records/database" says.
  bool isServer() const;
  bool needsNetwork() const;  // neither a file nor a server on this machine
  // Of the server. It is kept with the user's secrets as soon as the server has taken it.
  void setPassword(const QString& password);

  // The user's record name. Records of that name exist in "Users" and in "Private" from then on.
  void fetchUserRecordID(Object* owner, Answer<QString> answer);

  void query(Object* owner, const RecordQuery& query, Answer<RecordPage> answer);
  // Every page, in order; of an enormous list, the beginning.
  void queryAll(Object* owner, const RecordQuery& query, Answer<Records> answer);
  void count(Object* owner, const RecordQuery& query, Answer<qint64> answer);
  // No keys: all fields.
  void fetch(Object* owner, const QString& type, const QString& id, const QStringList& keys, Answer<Record> answer);

  // Answers the record as it is stored. Saving a new record again is harmless; an old one fails with RecordChanged if
  // somebody else saved it since it was fetched.
  void save(Object* owner, const Record& record, Answer<Record> answer = {});
  // Fetches, lets `change` set fields and saves, from the start again while that fails for a passing reason.
  void update(Object* owner, const QString& type, const QString& id, std::function<void(Record&)> change,
              Answer<Record> answer = {}, Retry retry = Retry::Always);
  // With its assets. A record that isn't there counts as removed.
  void remove(Object* owner, const QString& type, const QString& id, Completion done = {});

  // Assets by their ids, in memory. One that is missing or larger than `largest` is left out.
  static constexpr qint64 kLargestFetchedAsset = 32 << 20;  // bytes
  void fetchAssets(Object* owner, const QStringList& ids, Answer<QMap<QString, QByteArray>> answer,
                   qint64 largest = kLargestFetchedAsset);
  // The same for a single one, piece by piece: a large picture on a slow line.
  void fetchAsset(Object* owner, const QString& id, Answer<QByteArray> answer);
  // A large asset, piece by piece; the file appears only when it is whole. Progress runs from 0 to 1.
  void downloadAsset(Object* owner, const QString& id, const QString& path, std::function<void(double)> progress,
                     Completion done);

  // Lets a test spoil the requests from now on: it is asked for each of them.
  enum class Mishap { None, Offline, LostAnswer };
  std::function<Mishap(bool writes)> mishap;

 private:
  enum class Access { Read, Write };
  template <class Value>
  void run(Object* owner, Access access, std::function<Value(SqlConnection&)> job, Answer<Value> answer,
           Traffic traffic = {});
  Failure withItsCause(Failure failure) const;
  void whenConnectable(std::function<void()> call);
  void useThread(const QString& password);
  void keepPassword(const QString& password);
  struct Download;
  void downloadPiece(std::shared_ptr<Download> download);

  App& app_;
  Ref<Queue> queue_;
  std::shared_ptr<SqlThread> thread_;           // none until it is needed
  std::vector<std::function<void()>> waiting_;  // for the password
  QString untriedPassword_;
};
