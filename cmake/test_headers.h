// Precompiled for the tests, except the engine's.
#include "cmake/engine_test_headers.h"
#include "cmake/ui_headers.h"
#include "tests/support/stage.h"
