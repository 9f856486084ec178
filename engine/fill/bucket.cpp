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
  const Layer& source;  // where the region is looked for: on a colouring page that, whatever was painted there
  std::shared_ptr<const Image> guide;  // the mask that cuts it, if any
  Vec2 share;                          // of the sheet's width and height, where it was tapped
  Color color;
  int strokeMode;
  bool locked;                   // only paint is recoloured
  bool erases;                   // the region is cleared, whatever pattern and opacity would have coloured it
  std::unique_ptr<Layer> paint;  // the region, in its colour

  struct Found {
    flood_fill::Region region;
    std::vector<std::uint8_t> before;  // the target's pixels in the region's rows, for undo
  };
  std::vector<std::uint8_t> read = {};  // rows of the source, from the bottom
  std::future<Found> search = {};
  Found found = {};
  DrawState::Box toPaint = {0, 0, 0, 0};  // of the target

  bool IsOnPage() const { return &source != &target; }
  bool HasNothingToRead() const { return !IsOnPage() && target.IsBlank(); }
};

// How much paint a guide lets through to each pixel of a picture, by the rule that the shaders have for strokes: it
// goes where the mask has the same colour as below the tap. Rows from the bottom, but `tap` from the top, in parts of
// it.
static std::vector<std::uint8_t> SharesOf(const Image& guide, int width, int height, Vec2 tap) {
  const auto at = [&](int x, int y) { return &guide.pixels[(std::size_t(y) * guide.width + x) * 4]; };
  const auto* const here = at(std::clamp(int(tap.x * float(guide.width)), 0, guide.width - 1),
                              std::clamp(int((1 - tap.y) * float(guide.height)), 0, guide.height - 1));
  std::vector<std::uint8_t> shares;
  shares.reserve(std::size_t(width) * height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const auto* const there = at(x * guide.width / width, y * guide.height / height);
      int apart = 0;  // of premultiplied colours
      for (int c = 0; c < 3; ++c) apart = std::max(apart, std::abs(there[c] * here[3] - here[c] * there[3]));
      shares.push_back(apart < 128 ? there[3] : 0);
    }
  return shares;
}

Bucket::Bucket(DrawingRenderer& renderer) : renderer_(renderer) {}
Bucket::~Bucket() = default;

void Bucket::Start(const Tap& tap) {
  auto& r = renderer_;
  r.layers.Settle();
  Layer* const target = r.layers.GetLayer(tap.layer);
  if (!target) return;
  const bool erases = r.preset.GetEraseMode();
  if (erases && target->IsAlphaLocked()) {
    r.lockKeptPaintOut = true;
    return;
  }
  const Layer* const page = r.fills.Page();
  const Layer& source = page ? *page : *target;
  const Vec2 scale = r.contentScale;
  const Vec2 point = r.ViewToCanvas({tap.x / scale.x, tap.y / scale.y});
  job_ = std::make_unique<Job>(Job{.layer = tap.layer,
                                   .target = *target,
                                   .source = source,
                                   .guide = r.fills.Guide(),
                                   .share = {point.x * scale.x / r.canvasWidth, point.y * scale.y / r.canvasHeight},
                                   .color = r.preset.GetColor(),
                                   .strokeMode = r.preset.GetStrokeCompositingMode(),
                                   .locked = target->IsAlphaLocked(),
                                   .erases = erases,
                                   .paint = std::make_unique<Layer>(source.width(), source.height())});
  if (!erases) {
    job_->paint->SetOpacity(tap.opacity);
    r.fills.SetGrains(*job_->paint, tap.grains, tap.grainRotation, tap.grainScale);
  }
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
  auto search = [=, share = job_->share, guide = job_->guide, onPage = job_->IsOnPage(),
                 read = std::move(job_->read)]() mutable {
    const std::size_t row = std::size_t(4) * width;
    read.resize(row * height);  // of an empty layer there was nothing to read
    const auto rows = [&](int first, int count, std::uint8_t* rgba) {
      std::copy_n(&read[row * first], row * count, rgba);
    };
    const auto shares = guide ? SharesOf(*guide, width, height, share) : std::vector<std::uint8_t>();
    Job::Found found{flood_fill::Find(rows, width, height, share.x * width, share.y * height, shares), {}};
    if (onPage || found.region.pixels.empty()) return found;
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
  if (job.IsOnPage()) {
    const int x = int(std::clamp<double>(job.share.x * target.width(), 0, target.width() - 1));
    const int y = int(std::clamp<double>((1 - job.share.y) * target.height(), 0, target.height() - 1));
    region.startTransparent = target.ReadPixels(x, y, 1, 1)[3] == 0;
  }
  // A page's region may hold some paint beside the empty spot that was tapped.
  const bool isBesidePaint = region.startTransparent && !job.IsOnPage();
  if (job.locked) region.startTransparent = false;

  Layer& paint = *job.paint;
  paint.SetColorMultiplier(job.color.r, job.color.g, job.color.b);
  // An empty spot is filled below the paint around it; paint is recoloured and keeps its soft edges.
  if (job.erases) {
    paint.SetBlendFactors(GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
  } else if (region.startTransparent) {
    paint.SetBlendFactors(GL_ONE_MINUS_DST_ALPHA, GL_ONE);
  } else if (job.strokeMode == Multiply || job.strokeMode == Auto) {
    paint.SetAuxiliaryLayer(&target);
    paint.SetBlendFactors(GL_ONE, GL_ZERO);
    paint.SetCompositeAlphaLocked(true);
    paint.SetCompositingMode(InkMode(job.color));
  } else {
    paint.SetBlendFactors(GL_DST_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  }
  job.toPaint = RegionIn(target);
  if (job.IsOnPage()) job.found.before = target.ReadPixels(0, job.toPaint.y, target.width(), job.toPaint.height);
  if ((job.locked || job.erases) && (isBesidePaint || !MeetsPaint())) {
    renderer_.lockKeptPaintOut |= job.locked;
    return false;
  }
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
    if (job.erases && job.layer == 0) target.FillWithPaperOf(target, Layer::Side::Below);
  }
  const Layer& picture = renderer_.composite.Picture();
  if (target.width() != picture.width() || target.height() != picture.height())
    return renderer_.DamageEverything(&target);
  renderer_.composite.Changed(&target, rows);
  renderer_.composite.Draw(rows);
  renderer_.composite.PictureAt(renderer_.ViewScale() * renderer_.shownScale);  // which the view is going to ask for
  if (job.toPaint.height == 0) renderer_.DamageView();
}

bool Bucket::MeetsPaint() const {
  const Job& job = *job_;
  const int width = job.target.width(), height = job.target.height();
  for (int y = 0; y < job.toPaint.height; ++y) {
    const auto row = std::size_t((y + job.toPaint.y) * job.source.height() / height) * job.source.width();
    for (int x = 0; x < width; ++x)
      if (job.found.before[(std::size_t(y) * width + x) * 4 + 3] > 0 &&
          job.found.region.pixels[row + std::size_t(x * job.source.width() / width)] > 0)
        return true;
  }
  return false;
}

// The rows that it lies in, when the source has another size than the target.
DrawState::Box Bucket::RegionIn(const Layer& target) const {
  const flood_fill::Region& region = job_->found.region;
  const double scale = double(target.height()) / job_->source.height();
  const int bottom = int(std::floor(region.bottom * scale)), top = int(std::ceil(region.top * scale));
  return {0, bottom, target.width(), std::min(top, target.height()) - bottom};
}

}  // namespace engine
