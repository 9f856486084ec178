#pragma once
// Hands the picture and a caption to whoever can reach Instagram's application. A desktop has none, so no sheet has
// this row at present.

#include "sharing/sheet/activity.h"

using ShareOnInstagram = std::function<void(const QByteArray& png, const QString& annotation)>;

// Offered only with a way there, a caption and a single drawing.
QuilloraActivity QuilloraInstagramActivity(const Share& share, const QString& annotation, ShareOnInstagram handOver);
