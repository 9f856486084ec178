#pragma once
// The buttons in the corners of the drawings. They go while drawings move, and fade in again when all lie still.

class QuilloraGridView;

void hideAllSettingsButtons(QuilloraGridView& grid, bool immediately = false);
void unhideAllSettingsButtons(QuilloraGridView& grid, bool immediately = false);
