#pragma once
// The wet paint on the sheet, in coarse cells: brushes that mix paint pick it up here and leave their own.

#include <vector>

#include "engine/brush/color.h"

namespace engine {

class ColorMap {
 public:
  static constexpr Color kEmpty{-1, -1, -1, -1};  // any cell with a negative red is empty

  // Sizes and positions are canvas pixels; `scale` is the number of them along a cell.
  void Reset(float canvasWidth, float canvasHeight, float scale);
  bool MakeMemory();  // ahead of the first paint, which would wait for it; whether it was missing
  void Dry();         // clears it and its snapshot
  void Clear();
  Color Sample(float x, float y) const;  // beyond an edge the nearest cell answers
  void Deposit(Color, float x, float y, float diameter);
  void Remove(float x, float y, float diameter);  // paint that is erased

  // Another one after each drying. What was wet before then doesn't come back with undo.
  int GetDrying() const { return drying_; }

  // The state before the current stroke, for undo. Rectangles are cells and are clipped to the map.
  void Snapshot();
  void Restore();  // takes back what has changed since
  bool HasChanged() const { return changed_; }
  void ReadSnapshotRect(int x, int y, int width, int height, Color* cells) const;
  void WriteRect(int x, int y, int width, int height, const Color* cells);

  bool IsClean() const { return clean_; }
  void SetClean(bool clean) { clean_ = clean; }
  bool SnapshotIsClean() const { return snapshotClean_; }
  int GetWidth() const { return width_; }
  int GetHeight() const { return height_; }
  float GetScale() const { return scale_; }

 private:
  void MakeCells();
  template <class Change>
  void ChangeDisc(float x, float y, float diameter, Change change);

  int width_ = 0, height_ = 0;  // cells
  float scale_ = 1;
  std::vector<Color> cells_, snapshot_;  // none until paint gets there: most tools don't mix
  bool clean_ = true, snapshotClean_ = true;
  bool changed_ = false;
  int drying_ = 0;
};

}  // namespace engine
