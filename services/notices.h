#pragma once
// Named notifications. Delivered at once on the main thread; from a worker they are posted.

#include <QString>
#include <QVariant>
#include <functional>
#include <vector>

#include "services/base.h"

struct Notice {
  QString name;
  QVariant object;
  QVariantMap info;
};

class Loop;

class Notices {
 public:
  explicit Notices(Loop& loop) : loop_(loop) {}
  using Handler = std::function<void(const Notice&)>;
  void post(const Notice& notice);
  // `name` tells this observation apart from others of the same owner; observing again replaces it.
  void observe(const QString& notice, Object* owner, const char* name, Handler handler, const QVariant& object = {});
  void forget(Object* owner, const QString& notice = {});

 private:
  struct Entry {
    QString notice;
    Weak<Object> alive;
    Object* owner;
    std::string name;
    Handler handler;
    QVariant object;
    bool forgotten = false;
  };
  void deliver(const Notice& notice);
  Loop& loop_;
  std::vector<std::shared_ptr<Entry>> entries_;
};
