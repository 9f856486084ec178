#pragma once
#include <QImage>

class QuilloraView;

// The drawing on the canvas, with its paint dried, at half the document's size. Null without a drawing.
QImage pictureOf(QuilloraView& canvas);
