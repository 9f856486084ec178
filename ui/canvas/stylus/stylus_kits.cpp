#include "ui/canvas/stylus/stylus_kits.h"

#include "services/replaceable.h"

JotStylusManager& JotStylusManager::sharedInstance() { return currentService<JotStylusManager>(); }
WacomManager& WacomManager::getManager() { return currentService<WacomManager>(); }
TouchManager& TouchManager::GetTouchManager() { return currentService<TouchManager>(); }
JaJaControlConnection& JaJaControlConnection::shared() { return currentService<JaJaControlConnection>(); }
