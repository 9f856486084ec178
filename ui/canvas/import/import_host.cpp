#include "ui/canvas/import/import_host.h"

#include "services/app.h"

Delegate<ImportHost>& importHost() {
  struct Place {
    Delegate<ImportHost> host;
  };
  return app().shared<Place>().host;
}
