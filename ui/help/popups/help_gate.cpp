// Which hints may appear, and how often they have.
#include "ui/help/popups/help_gate.h"

#include "services/app.h"
#include "ui/common/helpers/zen_mode.h"
#include "ui/help/popups/help_popup.h"

namespace {

constexpr qint64 kDisabled = std::numeric_limits<qint64>::max();
constexpr const char* kHelpVersion = "25.0";
constexpr double kDisplaySeconds = 10;

QString recordOf(const QString& key) { return "QuilloraHelpPopup." + key; }

qint64 leadingNumber(const QString& text) { return std::strtoll(text.toUtf8().constData(), nullptr, 10); }

}  // namespace

bool QuilloraHelpPopup::showHelpForKey(const QString& key, qint64 maxCount, const Completion& completion) {
  return showNewHelp(false, key, maxCount, completion);
}

bool QuilloraHelpPopup::showNewHelp(bool whatsNew, const QString& key, qint64 maxCount, const Completion& completion) {
  const HelpGate& gate = app().shared<HelpGate>();
  if (gate.usedUp || isZenModeActive()) return false;
  if (whatsNew && (gate.firstRun || !gate.whatsNew)) return false;

  qint64 count = helpKeydisplayCount(key);
  const bool passes = count != kDisabled && (maxCount < 0 || count < maxCount);
  if (passes) {
    if (maxCount > 0) app().defaults.set(recordOf(key), ++count);
    completion(count);
  }
  setDismissModeForKeyWithTap(key, true, kDisplaySeconds);
  return passes;
}

void QuilloraHelpPopup::disableHelpForKey(const QString& key) { app().defaults.set(recordOf(key), kDisabled); }

void QuilloraHelpPopup::enableHelpForKey(const QString& key) { app().defaults.set(recordOf(key), qint64(0)); }

qint64 QuilloraHelpPopup::helpKeydisplayCount(const QString& key) {
  return app().defaults.integerForKey(recordOf(key));
}

bool QuilloraHelpPopup::helpKeyIsDisabled(const QString& key) { return helpKeydisplayCount(key) == kDisabled; }

void QuilloraHelpPopup::checkHelpAvailable() {
  HelpGate& gate = app().shared<HelpGate>();
  Defaults& defaults = app().defaults;
  const bool hasRecords = defaults.value(recordOf("showHelp")).isValid();
  if (hasRecords && compareVersion(kHelpVersion, defaults.stringForKey(recordOf("version"))) <= 0) {
    gate.firstRun = defaults.boolForKey(recordOf("showHelp"));
    gate.whatsNew = false;
    return;
  }
  gate.firstRun = !hasRecords && !defaults.value("sessionCount").isValid();
  gate.whatsNew = !gate.firstRun;
  defaults.set(recordOf("showHelp"), gate.firstRun);
  defaults.set(recordOf("version"), kHelpVersion);
}

int QuilloraHelpPopup::compareVersion(const QString& version, const QString& other) {
  const QStringList ours = version.split('.'), theirs = other.split('.');
  for (qsizetype i = 0; i < std::max(ours.size(), theirs.size()); ++i) {
    const qint64 a = leadingNumber(ours.value(i)), b = leadingNumber(theirs.value(i));
    if (a != b) return a < b ? -1 : 1;
  }
  return 0;
}
