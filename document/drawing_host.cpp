#include "document/drawing_host.h"

#include "services/app.h"

DrawingHost& drawingHost() { return app().shared<DrawingHost>(); }
