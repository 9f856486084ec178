#pragma once
// Secrets that outlast the run, in the desktop's keyring.

#include <QObject>

#include "services/secrets/secrets.h"

class Keyring : public Secrets {
 private:
  void fetch(const Name& name, Read done) override;
  void store(const Name& name, const QString& secret) override;
  void storeWhatIsKnown(const Name& name, int moreTries, const std::function<void()>& ended);

  QObject listener_;  // jobs that end after us tell nobody
};
