#pragma once
// What the interface knows about the layers, kept in step with the engine by its undo records.

#include <QList>

#include "engine/blend_mode.h"
#include "engine/undo/undo_record.h"

struct LayerInfo {
  bool hidden = false, alphaLocked = false;
  double opacity = 100;  // percent
  BlendMode blendMode = BlendMode::Normal;
  bool operator==(const LayerInfo&) const = default;
};

class LayerMirror {
 public:
  LayerMirror() = default;
  explicit LayerMirror(int count) : layers_(count) {}

  int count() const { return int(layers_.size()); }
  bool contains(int index) const { return index >= 0 && index < count(); }
  const LayerInfo& operator[](int index) const { return layers_[index]; }
  LayerInfo& operator[](int index) { return layers_[index]; }
  void insert(int index, const LayerInfo& layer = {}) { layers_.insert(index, layer); }
  void remove(int index) { layers_.removeAt(index); }
  void move(int from, int to) { layers_.move(from, to); }
  void merge(int first, int second);  // the result has the second's place and default settings

  // The layers that a record just pushed has changed; the mirror shows its result already.
  QList<int> touchedBy(const UndoRecord& record) const;
  void undo(const UndoRecord& record);
  void redo(const UndoRecord& record);

  bool operator==(const LayerMirror&) const = default;

 private:
  QList<LayerInfo> layers_;
};
