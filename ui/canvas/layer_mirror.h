#pragma once
// How the open drawing's list of layers follows what the engine has done, by its undo records.

#include "document/package/composite.h"
#include "engine/undo/undo_record.h"

void mergeLayers(LayerList& layers, int first, int second);  // the result has the second's place
void undoInLayers(LayerList& layers, const UndoRecord& record);
void redoInLayers(LayerList& layers, const UndoRecord& record);

// The layers that a record just pushed has changed, when there are `count` by now.
QList<int> layersTouchedBy(const UndoRecord& record, int count);
bool changesOnlyTheLook(const UndoRecord& record);  // of a layer: its pixels are the same
bool changesPlaces(const UndoRecord& record);       // an index may mean another layer than before
