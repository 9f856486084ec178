#include "document/drawing_host.h"

#include "services/app.h"

DrawingHost& drawingHost() { return app().shared<DrawingHost>(); }

void tell(const Message& message) { drawingHost().screen->tell(message); }
