#pragma once
// What an X session has running beside the display: programs hold a connection to it, and hear there of a logout.

#include <QProcess>
#include <QTemporaryDir>

class SessionManager {
 public:
  SessionManager();
  ~SessionManager();
  void addTo(QProcessEnvironment& environment) const;  // of a program that is to belong to the session
  void end();                                          // the user logs out
  void crash();

 private:
  QTemporaryDir folder_;
  QProcess manager_;
  QString address_;
};
