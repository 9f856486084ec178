#pragma once

#include "app/delegate.h"
#include "tests/support/stage.h"

// The whole application on a stage, with its first drawing open. It lives as long as the stage.
DrawingPimmAppDelegate& startApplication(Stage& stage);
// The sample folders hold no empty sheet then.
DrawingPimmViewController& startWithNewestDrawing(Stage& stage);
