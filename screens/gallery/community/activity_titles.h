#pragma once
// On the sheet of the daily activities each has its title and its author under it.

#include "ui/grid/grid_view.h"

void setupActivities(QuilloraGridView& grid);  // whenever its drawings have their places
