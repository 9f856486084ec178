#include "document/host.h"

#include "services/app.h"

DrawingHost& drawingHost() { return app().shared<DrawingHost>(); }
