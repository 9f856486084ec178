#pragma once
// Stroking, filling and clipping with a path in its own style. Colours and blend modes never leak to the caller.
// An invalid colour stands for the painter's own; a width of 0 for the path's.

#include <QPainter>
#include <functional>

#include "kit/paint/path.h"

// Says so in the log, and draws nothing, when the painter isn't active.
void drawInSavedGraphicsState(QPainter& painter, const std::function<void()>& draw);

QPointF pathCenter(const Path& path);
QRectF pathBoundsWithLineWidth(const Path& path);

void copyPathDash(const Path& from, Path& to);
void copyPathProperties(const Path& from, Path& to);
void addDashes(Path& path, const QList<double>& pattern = {6, 2});  // an empty pattern changes nothing
void applyPathPropertiesToContext(QPainter& painter, const Path& path);

void stroke(QPainter& painter, const Path& path, double width, const QColor& color = {});
void strokeInside(QPainter& painter, const Path& path, double width, const QColor& color = {});
void fill(QPainter& painter, const Path& path, const QColor& color = {},
          QPainter::CompositionMode mode = QPainter::CompositionMode_SourceOver);
void fillWithNoise(QPainter& painter, const Path& path, const QColor& color = {});

// These two stay in force.
void clipToPath(QPainter& painter, const Path& path);
void clipToStroke(QPainter& painter, const Path& path, double width);

QBrush noisePatternColor();  // grey dots of one point
