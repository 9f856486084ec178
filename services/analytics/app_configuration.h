#pragma once
// The remote configuration: one small document, fetched at the start and kept for the run. There is none unless
// "configuration/server" and "configuration/document" are set.

#include <QString>
#include <optional>

#include "services/base.h"

struct AppConfiguration {
  std::optional<QString> logsType;
  std::optional<bool> hideTestLabels;
  std::optional<qint64> ratingMultiple, leaveReviewMultiple;
  std::optional<qint64> quilloraAdMutiple;  // as the document spells it

  bool isTestMode() const { return hideTestLabels == false; }
};

// A document of the server's, as the record that it holds. A field of the wrong type spoils the whole record.
template <class Record>
std::optional<Record> decode(const QByteArray& document);
template <>
std::optional<AppConfiguration> decode(const QByteArray& document);

// For "every m-th time". Only 0 is a multiple of 0, and everything is one of −1.
bool isMultiple(qint64 n, qint64 m);

// The documents of the server.
struct FM {
  using Done = std::function<void(const std::optional<AppConfiguration>&)>;
  static void getConfiguration(const QString& documentId, Done done);  // none, if it can't be had
  struct AppConfig {
    static QString documentId();
  };
};

class ConfigurationManager : public Object {
 public:
  using Done = FM::Done;
  static ConfigurationManager& shared();

  // Answers once: at once from the cache, else within a few seconds. A failed fetch empties the cache.
  void get(bool forceRefresh, Done done);
  qint64 quilloraAdMultiple() const;

 private:
  std::optional<AppConfiguration> configuration_;
};
