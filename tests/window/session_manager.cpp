#include "tests/window/session_manager.h"

#include <QFile>
#include <stdexcept>

SessionManager::SessionManager() {
  QFile facts(folder_.filePath("facts")), programs(folder_.filePath(".xsmstartup"));
  programs.open(QIODevice::WriteOnly);
  programs.write("cp /proc/self/environ " + facts.fileName().toUtf8() + "\n");  // its programs are told the address
  programs.close();

  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.insert("HOME", folder_.path());
  environment.insert("SM_SAVE_DIR", folder_.path());
  addTo(environment);
  manager_.setProcessEnvironment(environment);
  manager_.setStandardErrorFile(QProcess::nullDevice());
  manager_.start("xsm", QStringList());
  while (address_.isEmpty()) {
    if (manager_.waitForFinished(20) || manager_.state() == QProcess::NotRunning)
      throw std::runtime_error("The session manager didn't start");
    if (!facts.isOpen() && !facts.open(QIODevice::ReadOnly)) continue;
    for (const QByteArray& fact : facts.readAll().split('\0'))
      if (fact.startsWith("SESSION_MANAGER=")) address_ = fact.mid(fact.indexOf('=') + 1);
  }
}

SessionManager::~SessionManager() { crash(); }

void SessionManager::addTo(QProcessEnvironment& environment) const {
  environment.insert("ICEAUTHORITY", folder_.filePath("authority"));
  environment.insert("SESSION_MANAGER", address_);
}

void SessionManager::end() { manager_.terminate(); }

void SessionManager::crash() {
  manager_.kill();
  manager_.waitForFinished();
}
