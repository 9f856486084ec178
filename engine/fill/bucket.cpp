#include "engine/fill/bucket.h"

#include <algorithm>
#include <cmath>
#include <future>

#include "engine/fill/flood_fill.h"
#include "engine/renderer.h"

namespace engine {

struct Bucket::Job {
  int layer;
  Layer& target;
  const Layer& source;  // where the region is looked for: on a colouring page its mask, whatever was painted there
  Vec2 share;           // of the sheet's width and height, where it was tapped
  Color color;
  int strokeMode;
  bool locked;                   // only paint is recoloured
  std::unique_ptr<Layer> paint;  // the region, in its colour

  struct Found {
    flood_fill::Region region;
    std::vector<std::uint8_t> before;  // the target's pixels in the region's rows, for undo
  };
  std::vector<std::uint8_t> read = {};  // rows of the source, from the bottom
  std::future<Found> search = {};
  Found found = {};
  DrawState::Box toPaint = {0, 0, 0, 0};  // of the target

  bool IsMasked() const { return &source != &target; }
  bool HasNothingToRead() const { return !IsMasked() && target.IsBlank(); }
};

Bucket::Bucket(DrawingRenderer& renderer) : renderer_(renderer) {}
Bucket::~Bucket() = default;

void Bucket::Start(const Tap& tap) {
  auto& r = renderer_;
  r.layers.Settle();
  Layer* const target = r.layers.GetLayer(tap.layer);
  if (!target) return;
  const Layer* const mask = r.drawingLayer->GetMaskLayer().get();
  const Layer& source = mask ? *mask : *target;
  const Vec2 scale = r.contentScale;
  const Vec2 point = r.ViewToCanvas({tap.x / scale.x, tap.y / scale.y});
  job_ = std::make_unique<Job>(Job{.layer = tap.layer,
                                   .target = *target,
                                   .source = source,
                                   .share = {point.x * scale.x / r.canvasWidth, point.y * scale.y / r.canvasHeight},
                                   .color = r.preset.GetColor(),
                                   .strokeMode = r.preset.GetStrokeCompositingMode(),
                                   .locked = target->IsAlphaLocked(),
                                   .paint = std::make_unique<Layer>(source.width(), source.height())});
  job_->paint->SetOpacity(tap.opacity);
  r.fills.SetGrains(*job_->paint, tap.grains, tap.grainRotation, tap.grainScale);
  if (std::int64_t(source.width()) * source.height() <= pixelsInFrame) Finish();
}

void Bucket::Continue() {
  if (job_ && !Advance(false)) job_.reset();
}

void Bucket::Finish() {
  while (job_)
    if (!Advance(true)) job_.reset();
}

void Bucket::FinishPainting() {
  if (job_ && job_->toPaint.height > 0) Finish();
}

void Bucket::GiveUp() { job_.reset(); }

bool Bucket::Advance(bool atOnce) {
  Job& job = *job_;
  const int rows = atOnce ? kLargestImage : std::max(1, pixelsInFrame / job.source.width());
  if (job.toPaint.height > 0) {
    PaintRows(renderer_.fills.CoversView() ? rows : job.toPaint.height);  // or a half of it would be seen
    return job.toPaint.height > 0;
  }
  if (!job.search.valid()) {
    ReadRows(rows);
    const bool whole = job.read.size() == std::size_t(4) * job.source.width() * job.source.height();
    if (whole || job.HasNothingToRead()) Search(atOnce);
    return true;
  }
  if (!atOnce && job.search.wait_for(std::chrono::seconds(0)) == std::future_status::timeout) return true;
  return TakeRegion();
}

void Bucket::ReadRows(int count) {
  if (job_->HasNothingToRead()) return;
  const Layer& source = job_->source;
  auto& read = job_->read;
  const std::size_t row = std::size_t(4) * source.width(), first = read.size() / row;
  count = std::min(count, source.height() - int(first));
  read.reserve(row * source.height());
  read.resize(row * (first + count));
  source.ReadPixels(0, int(first), source.width(), count, &read[row * first]);
}

void Bucket::Search(bool atOnce) {
  const int width = job_->source.width(), height = job_->source.height();
  auto search = [=, share = job_->share, masked = job_->IsMasked(), read = std::move(job_->read)]() mutable {
    const std::size_t row = std::size_t(4) * width;
    read.resize(row * height);  // of an empty layer there was nothing to read
    const auto rows = [&](int first, int count, std::uint8_t* rgba) {
      std::copy_n(&read[row * first], row * count, rgba);
    };
    Job::Found found{flood_fill::Find(rows, width, height, share.x * width, share.y * height), {}};
    if (masked || found.region.pixels.empty()) return found;
    read.resize(row * found.region.top);
    read.erase(read.begin(), read.begin() + std::ptrdiff_t(row * found.region.bottom));
    found.before = std::move(read);
    return found;
  };
  const auto later = std::launch::deferred;  // in this thread, when its result is asked for
  job_->search = std::async(atOnce ? later : std::launch::async | later, std::move(search));
}

bool Bucket::TakeRegion() {
  Job& job = *job_;
  job.found = job.search.get();
  flood_fill::Region& region = job.found.region;
  if (region.pixels.empty()) return false;
  Layer& target = job.target;
  if (job.IsMasked()) {
    const int x = int(std::clamp<double>(job.share.x * target.width(), 0, target.width() - 1));
    const int y = int(std::clamp<double>((1 - job.share.y) * target.height(), 0, target.height() - 1));
    region.startTransparent = target.ReadPixels(x, y, 1, 1)[3] == 0;
  }
  // A mask's region may hold some paint beside the empty spot that was tapped.
  if (job.locked) {
    if (region.startTransparent && !job.IsMasked()) return false;
    region.startTransparent = false;
  }

  Layer& paint = *job.paint;
  paint.SetColorMultiplier(job.color.r, job.color.g, job.color.b);
  // An empty spot is filled below the paint around it; paint is recoloured and keeps its soft edges.
  if (region.startTransparent)
    paint.SetBlendFactors(GL_ONE_MINUS_DST_ALPHA, GL_ONE);
  else
    paint.SetBlendFactors(GL_DST_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  if (!region.startTransparent && (job.strokeMode == Multiply || job.strokeMode == Auto)) {
    paint.SetAuxiliaryLayer(&target);
    paint.SetBlendFactors(GL_ONE, GL_ZERO);
    paint.SetCompositeAlphaLocked(true);
    paint.SetCompositingMode(InkMode(job.color));
  }
  job.toPaint = RegionIn(target);
  if (job.IsMasked()) job.found.before = target.ReadPixels(0, job.toPaint.y, target.width(), job.toPaint.height);
  renderer_.layers.StackLayer(job.layer, job.toPaint, std::move(job.found.before));
  target.SetEmpty(false);
  return true;
}

// Into the layer and into the picture of all layers. The view follows when all is done.
void Bucket::PaintRows(int count) {
  Job& job = *job_;
  Layer& target = job.target;
  DrawState::Box rows = job.toPaint;
  rows.height = std::min(count, rows.height);
  job.toPaint.y += rows.height, job.toPaint.height -= rows.height;

  const bool fits = job.source.width() == target.width() && job.source.height() == target.height();
  if (fits)
    job.paint->WriteMaskRows(job.found.region.pixels, rows.y, rows.height);
  else
    job.paint->WriteMask(job.found.region.pixels);
  {
    const Scissored scissor(rows);  // no more than undo has
    target.BindFramebuffer();
    job.paint->Draw(false, target.rect(), target.rect());
  }
  const Layer& picture = renderer_.composite.Picture();
  if (target.width() != picture.width() || target.height() != picture.height())
    return renderer_.DamageEverything(&target);
  renderer_.composite.Changed(&target, rows);
  renderer_.composite.Draw(rows);
  renderer_.composite.PictureAt(renderer_.ViewScale() * renderer_.shownScale);  // which the view is going to ask for
  if (job.toPaint.height == 0) renderer_.DamageView();
}

// The rows that it lies in, when the source has another size than the target.
DrawState::Box Bucket::RegionIn(const Layer& target) const {
  const flood_fill::Region& region = job_->found.region;
  const double scale = double(target.height()) / job_->source.height();
  const int bottom = int(std::floor(region.bottom * scale)), top = int(std::ceil(region.top * scale));
  return {0, bottom, target.width(), std::min(top, target.height()) - bottom};
}

}  // namespace engine
