#include "engine/layers/composite.h"

#include <algorithm>

#include "engine/layers/layer_copy.h"
#include "engine/renderer.h"

namespace engine {

constexpr int kPixelsInFrame = 1 << 22;  // that are blended ahead, of all layers together

void Composite::Create(int width, int height) {
  for (auto& picture : pictures_) picture = std::make_unique<Layer>(Layer::OnDemand{}, width, height);
}

void Composite::Reset() {
  for (auto& picture : pictures_) picture.reset();
  halved_.Free();
  half_ = {};
  for (auto* joined : {&below_, &above_}) *joined = {};
  changing_ = nullptr;
  mayJoin_ = true;
}

void Composite::Changed(const Layer* layer, DrawState::Box box) {
  for (auto* joined : {&below_, &above_}) joined->Changed(layer, box);
  changing_ = layer;
}

void Composite::Forget(const Layer* gone) {
  for (auto* joined : {&below_, &above_}) joined->Changed(gone, {});
}

void Composite::AllowJoining(bool allow) {
  mayJoin_ = allow;
  if (allow) return;
  for (auto* joined : {&below_, &above_}) joined->Free();
}

Composite::Plan Composite::MakePlan() const {
  const LayerStack& layers = renderer_.layers;
  const StrokeRenderer& stroke = renderer_.stroke;
  const int painted = stroke.PaintedLayer();
  const bool floating = stroke.HasFloating();
  int changing = painted;
  for (int i = 0; i < layers.GetLayerCount() && !floating; ++i)
    if (layers.GetLayer(i) == changing_) changing = i;

  Plan plan;
  for (int i = 0; i < layers.GetLayerCount(); ++i) {
    Layer& layer = *layers.GetLayer(i);
    const bool floats = i == painted && (layer.IsHidden() ? renderer_.sticker.Exists() : floating);
    if (i > 0 && !floats && (layer.IsHidden() || layer.IsBlank())) continue;
    const bool onTop =
        i > 0 && !layer.IsHidden() && layer.GetCompositingMode() == Normal && !(floats && !stroke.LiesOnTop(layer));
    (i < changing ? plan.below : plan.changing).push_back({i, &layer, floats, onTop});
  }
  auto above = plan.changing.end();
  while (above != plan.changing.begin() && above[-1].index > changing && above[-1].onTop) --above;
  plan.above.assign(above, plan.changing.end());
  plan.changing.erase(above, plan.changing.end());
  return plan;
}

void Composite::ChooseJoined(const Plan& plan, bool checker) {
  const auto choose = [&](JoinedLayers& joined, const Parts& parts) {
    std::vector<JoinedLayers::Member> members;
    for (const auto& [index, layer, floats, onTop] : parts)
      members.push_back(
          {layer, layer->IsHidden(), layer->IsHidden() && !checker, layer->GetCompositingMode(), layer->GetOpacity()});
    if (!mayJoin_) members.clear();
    joined.Choose(std::move(members), renderer_.canvasWidth, renderer_.canvasHeight);
  };
  choose(below_, plan.below);
  choose(above_, plan.above);
}

// Its layer is hidden. Without a backdrop it lies over what the target holds.
void Composite::DrawStickerOf(const Layer& layer, Layer& target, const Layer* below) {
  Layer& scratch = *renderer_.scratchLayer;
  scratch.Clear();
  renderer_.sticker.Draw(scratch);
  LayerLook look = layer.LookOver(below);
  if (!below) look.blendDestination = GL_ONE_MINUS_SRC_ALPHA;
  scratch.DrawInto(target, look);
}

void Composite::DrawPart(const Part& part, Layer& target, const Layer* below, bool checker) {
  Layer& layer = *part.layer;
  if (layer.IsHidden() && part.index == 0) {
    if (checker)
      renderer_.pixels.DrawChecker(target);
    else
      target.Clear();
    if (part.floats) DrawStickerOf(layer, target, nullptr);
  } else if (layer.IsHidden()) {
    DrawStickerOf(layer, target, below);
  } else if (part.floats) {
    renderer_.stroke.CompositeCurrentLayer(layer, target, below);
  } else {
    LayerLook look = layer.LookOver(part.onTop ? nullptr : below);
    if (part.onTop) look.blendDestination = GL_ONE_MINUS_SRC_ALPHA;
    layer.DrawInto(target, look);
  }
}

void Composite::Draw(DrawState::Box box, bool checker) {
  if (box.width == 0 || box.height == 0) return;
  half_ = {};
  halved_.Changed(box.width < 0 ? DrawState::Box{0, 0, Picture().width(), Picture().height()} : box);
  DrawAll(box, checker);
}

void Composite::DrawAll(DrawState::Box box, bool checker) {
  const Plan plan = MakePlan();
  ChooseJoined(plan, checker);
  bool makesBelow = below_.IsUseful() && !below_.Has(box), makesAbove = above_.IsUseful() && !above_.Has(box);
  if (box.width < 0 || makesBelow || makesAbove) {
    box = below_.WholeTiles(box);
    makesBelow = below_.IsUseful() && !below_.Has(box), makesAbove = above_.IsUseful() && !above_.Has(box);
  }
  const bool hasBelow = below_.IsUseful() && !makesBelow;
  const Scissored scissor(box);

  // The pictures take turns so that the last is the finished one.
  const auto count = [](const Parts& parts) { return std::ranges::count(parts, false, &Part::onTop); };
  auto left = (hasBelow ? 1 : count(plan.below)) + count(plan.changing);
  Layer* picture = nullptr;
  const auto next = [&]() -> Layer& { return *pictures_[--left % 2 == 0]; };
  const auto drawAll = [&](const Parts& parts) {
    for (const Part& part : parts) {
      Layer& target = part.onTop ? *picture : next();
      DrawPart(part, target, picture, checker);
      picture = &target;
    }
  };
  if (hasBelow) {
    picture = &next();
    CopyBox(below_.Picture(), box, *picture, box.x, box.y);
  } else {
    drawAll(plan.below);
  }
  if (makesBelow) {
    CopyBox(*picture, box, below_.Picture(), box.x, box.y);
    below_.Drawn(box);
  }
  drawAll(plan.changing);
  if (!above_.IsUseful()) return drawAll(plan.above);
  if (makesAbove) {
    JoinAbove(plan.above);
    above_.Drawn(box);
  }
  above_.Picture().DrawInto(*picture, {.blendDestination = GL_ONE_MINUS_SRC_ALPHA});
}

bool Composite::MakeNextPicture() {
  ChooseJoined(MakePlan(), true);
  return pictures_[1]->MakeSurface() || below_.MakePicture() || above_.MakePicture();
}

int Composite::DrawRows(int first) {
  const int width = renderer_.canvasWidth, left = renderer_.canvasHeight - first;
  const int share = kPixelsInFrame / (renderer_.layers.GetLayerCount() + 1) / width;
  const int rows = std::min(std::max(share / kTile, 1) * kTile, left);
  Draw({0, first, width, rows});
  return rows;
}

bool Composite::HasHalf(int width, int height) const {
  return width > 0 && height > 0 && 2 * width == Picture().width() && 2 * height == Picture().height();
}

bool Composite::ReadNextOfHalf() {
  constexpr int kPixels = 1 << 21;
  const Layer& half = PictureAt(0.49f);
  const std::size_t row = std::size_t(4) * half.width();
  const int there = int(half_.size() / row),
            rows = std::min(std::max(kPixels / half.width(), 1), half.height() - there);
  half_.reserve(row * half.height());
  half.ReadPictureRows(there, rows, half_);
  return there + rows < half.height();
}

std::vector<std::uint8_t> Composite::TakeHalf() {
  while (ReadNextOfHalf()) continue;
  return std::exchange(half_, {});
}

void Composite::JoinAbove(const Parts& parts) {
  above_.Picture().BindFramebuffer();
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT);
  for (const Part& part : parts) {
    LayerLook look = part.layer->LookOver(nullptr);
    look.blendDestination = GL_ONE_MINUS_SRC_ALPHA;
    part.layer->DrawInto(above_.Picture(), look);
  }
}

bool Composite::JoinNextLayers() {
  const Plan plan = MakePlan();
  ChooseJoined(plan, true);
  for (JoinedLayers* joined : {&below_, &above_}) {
    if (!joined->IsUseful()) continue;
    if (joined->MakePicture()) return true;
    DrawState::Box box = joined->FirstMissing({});
    if (box.width == 0) continue;
    const int layers = int(plan.below.size() + plan.changing.size() + plan.above.size());
    box.height = std::clamp(kPixelsInFrame / layers / box.width, 1, renderer_.canvasHeight - box.y);
    DrawAll(joined->WholeTiles(box), true);  // what they look like stays
    return true;
  }
  return false;
}

}  // namespace engine
