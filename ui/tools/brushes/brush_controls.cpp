#include "ui/tools/brushes/brush_controls.h"

#include "services/app.h"

void BrushControls::viewDidLoad() {
  settingsDidChange();
  app().notices.observe(QuilloraSettings::kDidChange, this, "settings", [this](const Notice&) {
    if (!writing_) settingsDidChange();
  });
}

void BrushControls::synchronizeUserDefaults(bool keep) {
  QuilloraSettings& store = *QuilloraSettings::sharedSettings();
  const QString key = QuilloraSettings::presetIsFill().text;
  BrushRecord record = store.record(key);
  readControls(record);
  writing_ = true;
  store.set(record, key);
  writing_ = false;
  if (keep) store.synchronize();
}
