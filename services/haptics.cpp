#include "services/haptics.h"

#include <QProcess>
#include <QStandardPaths>

#include "services/replaceable.h"

SystemHaptics::SystemHaptics() = default;
SystemHaptics::~SystemHaptics() = default;

void SystemHaptics::impact() {
  if (!client_) {
    client_ = std::make_unique<QProcess>();
    client_->setProgram(QStandardPaths::findExecutable("fbcli"));
    client_->setArguments({"--event", "button-pressed"});
  }
  if (!client_->program().isEmpty() && client_->state() == QProcess::NotRunning) client_->start();
}

void playImpact() {
  if (app().device.isPhone()) currentService<Haptics>().impact();
}
