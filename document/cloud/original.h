#pragma once
// A package on this device that goes when its drawing has arrived in the cloud, and only as it was read: what is saved
// into it meanwhile, or put there by another program, stays. For workers.

#include <QStringList>

class Original {
 public:
  explicit Original(QString package);
  const QByteArray& stamp() const { return stamp_; }  // see packageStamp()
  bool isAsRead() const { return isAsRead(package_); }
  [[nodiscard]] bool remove() const;  // all of it is in the cloud
  // The drawing is. What others have put beside it goes to the desktop's wastebasket.
  [[nodiscard]] bool throwAway() const;

 private:
  bool isAsRead(const QString& place) const;
  const QString package_;
  const QByteArray stamp_;
  const QStringList entries_;
};

// Whatever lies there, with sizes and dates. Copies are alike in seconds: some disks keep no more of a date.
enum class Dates { Exact, InSeconds };
QStringList describeEntries(const QString& path, Dates dates = Dates::Exact);
