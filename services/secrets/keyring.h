#pragma once
// Secrets that outlast the run, in the desktop's keyring.

#include <QObject>

#include "services/secrets/secrets.h"

class Keyring : public Secrets {
 private:
  void fetch(const Name& name, Read done) override;
  void store(const Name& name, const QString& secret) override;

  QObject listener_;  // jobs that end after us tell nobody
};
