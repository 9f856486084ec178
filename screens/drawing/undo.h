#pragma once
// The one way to undo and redo, for buttons, gestures and keys. Nothing happens in the middle of a stroke.

class QuilloraView;

void undoOn(QuilloraView& canvas);
void redoOn(QuilloraView& canvas);
