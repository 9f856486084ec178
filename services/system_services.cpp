#include "services/system_services.h"

#include <QStandardPaths>

#include "services/desktop/system_desktop.h"
#include "services/haptics.h"
#include "services/replaceable.h"
#include "services/secrets/keyring.h"
#include "services/settings.h"

void useSystemServices() {
  settings().useFile(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
                     "/quillora/settings.ini");
  replaceService<Desktop, SystemDesktop>();
  replaceService<Secrets, Keyring>();
  replaceService<Haptics, SystemHaptics>();
}
