#pragma once
// A package on this device that goes when its drawing has arrived in the cloud, and only as it was read: what is saved
// into it meanwhile, or put there by another program, stays. For workers.

#include <QStringList>

class Original {
 public:
  explicit Original(QString package);
  const QByteArray& stamp() const { return stamp_; }  // see packageStamp()
  bool isAsRead() const;
  [[nodiscard]] bool remove() const;  // all of it is in the cloud
  [[nodiscard]] bool throwAway()
      const;  // the drawing is; the desktop's wastebasket gets what others have put beside it

 private:
  const QString package_;
  const QByteArray stamp_;
  const QStringList entries_;
};

// Whatever lies there, with sizes and dates: copies of each other are alike.
QStringList describeEntries(const QString& path);
