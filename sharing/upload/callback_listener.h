#pragma once
// Waits on this computer for the browser to come back from a sign-in. Any other path gets a 404 and changes nothing.

#include <QMap>
#include <QTcpServer>
#include <QUrl>
#include <functional>

using CallbackValues = QMap<QString, QString>;

// As they stand in the address: not decoded, and without the pieces that aren't one name and one value.
CallbackValues callbackValues(const QString& query);

class CallbackListener {
 public:
  using Reached = std::function<void(const QString& query)>;  // at most once

  // False: the address isn't http with a port on this computer, or the port is taken.
  [[nodiscard]] bool listen(const QUrl& callback, Reached reached);
  void close();

 private:
  void read(QTcpSocket& browser);

  QString path_;
  Reached reached_;
  QTcpServer server_;
};
