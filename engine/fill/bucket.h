#pragma once
// A tap with the bucket. On a large sheet it takes longer than a frame lasts to read the layer, to find the region and
// to paint it. So each frame does its share, a worker searches, and the layer changes when all is done. Whoever needs
// the layers before that (a stroke, an undo, a save) finishes it first: nobody but the screen can tell the difference.

#include <memory>
#include <vector>

#include "engine/host.h"
#include "engine/layers/layer.h"

namespace engine {

class DrawingRenderer;

class Bucket {
 public:
  explicit Bucket(DrawingRenderer& renderer);
  ~Bucket();

  struct Tap {
    int layer = 0;
    std::vector<FillGrain> grains;
    float x = 0, y = 0, opacity = 1, grainRotation = 0, grainScale = 1;
  };
  void Start(const Tap& tap);  // inside a frame
  void Continue();             // a frame's share
  void Finish();
  void FinishPainting();  // if it has begun: the view is about to show it
  void GiveUp();
  bool IsFilling() const { return job_ != nullptr; }

  int pixelsInFrame = 1 << 21;  // a sheet that isn't larger is filled at once

 private:
  struct Job;
  bool Advance(bool atOnce);  // whether there is more to do
  void ReadRows(int count);
  void Search(bool atOnce);
  bool TakeRegion();  // whether there is one to paint
  void PaintRows(int count);
  DrawState::Box RegionIn(const Layer& target) const;
  bool MeetsPaint() const;  // the region, in its rows of the target

  DrawingRenderer& renderer_;
  std::unique_ptr<Job> job_;
};

}  // namespace engine
