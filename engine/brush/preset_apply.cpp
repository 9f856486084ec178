#include "engine/brush/preset_apply.h"

#include <cmath>
#include <numbers>
#include <vector>

#include "engine/brush/brush.h"
#include "engine/renderer.h"

namespace engine {
namespace {

constexpr auto kTag = "DRAWING_RENDERER";

// "xmls/watercolor.01.xml" is of the family "watercolor": its wet paint mixes with that of the others.
std::string FamilyOf(const std::string& path) {
  const std::string name = path.substr(path.find_last_of('/') + 1);
  return name.substr(0, name.find('.'));
}

float Clamp(float x, Range range) { return std::max(range.min, std::min(x, range.max)); }

}  // namespace

void PresetApplication::LoadPreset(const std::string& path, const HostHandler& handler) {
  const auto answer = [&](bool loaded, float opacity, float layerOpacity, float size, int mode, bool dried) {
    Notify(handler, "onPresetLoaded", "(ZFFFIZ)V", {loaded, opacity, layerOpacity, size, std::int32_t(mode), dried});
  };
  if (path.empty()) path_.clear();
  if (path.empty() || path == path_) return answer(false, 0, 0, 0, 0, false);

  auto& r = renderer_;
  DescribeSheet();
  const Bytes file = Asset_Open(path);
  auto preset =
      file ? ParsePreset({reinterpret_cast<const char*>(file->data()), file->size()}, r.context) : std::nullopt;
  if (!preset) {
    Log(kTag, "Preset XML loading failed.\n");
    return answer(false, 0, 0, 0, 0, false);
  }
  r.sticker.CommitPending();

  // Wet paint stays wet for tools of its own family only.
  const PresetSettings& settings = preset->settings;
  const bool wasWet = r.wetPaint.IsStrokeWet();
  const bool sameFamily = FamilyOf(path) == r.wetPaint.state().look.tool;
  const bool wet = settings.wet == DryMode::Auto ? wasWet : settings.wet != DryMode::Dry;
  const bool dries = wasWet && (!wet || (!sameFamily && settings.wet != DryMode::Auto));
  if (dries) r.wetPaint.DryPendingStroke();

  sliders_ = {};
  preset_.animator.reset();  // it knows the old brush
  preset_ = std::move(*preset);
  sliders_ = BrushSliders(preset_);
  path_ = path;
  wet_ = wet;
  dryAutoTimer_ = preset_.settings.wet == DryMode::DryAuto ? preset_.settings.dryAutoTimer : 0;
  strokeCompositingMode_ = preset_.settings.compositingMode;
  opacity_ = preset_.settings.opacity;
  erase_ = false;
  fillings_ = preset_.settings.grain[1].textures;
  fillingRotation_ = 0;
  const Brush* painter = brush().GetPainter();
  if (!painter || painter->mix.rateIn == 0) r.ResetColorMap();
  PushColorToBrush();
  ChooseGrains();

  if (const auto own = brush().GetSliders())
    return answer(true, own->opacity, own->opacity, own->size, strokeCompositingMode_, dries);
  const auto target = preset_.settings.alphaDynamicSetting;
  const float alpha = sliders_.GetAlpha(), layer = Clamp(opacity_, preset_.settings.layerOpacity);
  const bool drivesBrush = target == AlphaDynamicTarget::Brush0 || target == AlphaDynamicTarget::Brush1;
  const Range width = preset_.settings.brushWidth;
  const float size = width.max > width.min ? (1 - width.min) / (width.max - width.min) : 0;
  answer(true, target == AlphaDynamicTarget::Layer ? layer : alpha, drivesBrush ? alpha : layer, size,
         strokeCompositingMode_, dries);
}

void PresetApplication::CopyFrom(const PresetApplication& other) {
  LoadPreset(other.path_, {});
  strokeCompositingMode_ = other.strokeCompositingMode_;
  opacity_ = other.opacity_;
  erase_ = other.erase_;
  fillings_ = other.fillings_;
  SetWidth(other.GetSize());
  SetTexture(other.GetTexture());
  SetTextureEnabled(other.HasTexture());
  SetContrast(other.GetContrast());
  SetColor(other.color_.r, other.color_.g, other.color_.b);
  ChooseGrains();
}

void PresetApplication::Reset() {
  sliders_ = {};
  preset_.animator.reset();
  preset_ = {};
  path_.clear();
  wet_ = erase_ = false;
  opacity_ = 1;
  strokeCompositingMode_ = 0;
  fillings_.clear();
}

bool PresetApplication::ErasesWetPaint() const {
  const WetPaint& paint = renderer_.wetPaint;
  return brush().TakesPaintAway() && preset_.settings.wet == DryMode::Auto && paint.IsStrokeWet() &&
         paint.state().layer == renderer_.layers.GetCurrentLayerIndex();
}

BrushTraits PresetApplication::Traits() const {
  const auto leaves = brush().GetLeafBrushes();
  const bool textured = !leaves.empty() && leaves[0]->HasTexture();
  const Brush* painter = brush().GetPainter();
  return {.color = brush().HasColor(),
          .textureEnabled = textured,
          .texture = textured && sliders_.HasTexture(),
          .contrast = brush().HasContrast(),
          .colorBlending = painter && painter->mix.enabled && painter->mix.rateIn > 0};
}

// --- Look --------------------------------------------------------------------------------------------------------

bool PresetApplication::IsLocked() const {
  const Layer* layer = renderer_.layers.GetCurrentLayer();
  return layer && layer->IsAlphaLocked();
}

StrokeLook PresetApplication::Look(bool tap) const {
  const PresetSettings& settings = preset_.settings;
  StrokeLook look;
  look.tool = FamilyOf(path_);
  look.wet = wet_ && brush().CanBeWet() && !erase_ && !IsLocked();
  look.compositingMode = erase_ ? int(Erase) : strokeCompositingMode_;
  if (look.compositingMode == Auto)
    look.compositingMode = look.wet ? int(Multiply) : InkMode(color_) == Multiply ? kInk : int(Screen);
  look.opacity = opacity_;
  look.alphaMode = brush().GetAlphaMode(tap);
  look.alphaModeLevel = brush().GetAlphaModeLevel();
  look.alphaModeWetOpacity = brush().GetAlphaModeWetOpacity();
  look.erases = brush().ErasesThroughAlpha();
  for (int i = 0; i < 3; ++i)
    look.grains[i] = {"", settings.grain[i].factor, settings.grain[i].gamma, 0, settings.grain[i].mode};
  look.grains[0].texture = grains_[0];
  look.grains[1].texture = look.wet ? "" : grains_[1];
  look.grains[1].rotation = fillingRotation_ + renderer_.context.viewRotation;
  const GrainSettings& paperGrain = settings.grain[2];
  const Paper& paper = renderer_.pixels.GetPaper();
  if (paperGrain.factor > 0 && paperGrain.mode <= 3)
    look.grains[2].texture = paperGrain.mode == 0 ? paper.grain : paper.grey;

  look.driesAtOnce = settings.wet == DryMode::DryAuto && settings.dryAutoTimer <= 0;
  look.dryGrains = fillings_;
  look.darkenEdges[0] = settings.darkenEdges[0], look.darkenEdges[1] = settings.darkenEdges[1];
  look.hasSecondBand = settings.needsDarkenEdges1;
  look.darkensEdges =
      brush().CanDarkenEdges() && settings.darkenEdges[0].opacity > 0 && settings.darkenEdges[1].opacity > 0;
  return look;
}

void PresetApplication::ConfigureDrawingLayer(bool tap) {
  auto& r = renderer_;
  if (!r.drawingLayer || r.pixels.isRenderLayer) return;  // the host's own paint keeps its look
  brush().AllowMask(!IsLocked() && !erase_);
  // Wet paint of another tool comes back with undo. It keeps its look until it has dried.
  const bool foreign = r.wetPaint.IsStrokeWet() && !r.wetPaint.CanJoin();
  const StrokeLook look = foreign ? r.wetPaint.state().look : Look(tap);
  look.ApplyTo(*r.drawingLayer, look.wet ? r.wetLayer.get() : r.layers.GetCurrentLayer(), r.alphaLayer.get());
  r.wetPaint.SetLook(look);
  r.drawingLayer->SetCompositeAlphaLocked(IsLocked() && !IsLasso());
  if (IsLasso()) {
    r.drawingLayer->SetColorMultiplier(color_.r, color_.g, color_.b);
  } else {
    r.drawingLayer->SetColorMultiplier(1, 1, 1);
  }
  if (!r.drawingLayer->IsEmpty())
    r.Damage(r.dirty, r.drawingLayer.get());  // a stroke that is being drawn looks different now
}

void PresetApplication::ChooseGrains() {
  grains_[0] = PickName(preset_.settings.grain[0].textures, renderer_.context.random);
  grains_[1] = PickName(fillings_, renderer_.context.random);
  ConfigureDrawingLayer();
}

void PresetApplication::DescribeSheet() {
  auto& r = renderer_;
  r.context.contentScale = r.contentScale;
  r.context.erases = erase_;
  r.context.drawingLayer = r.drawingLayer.get();
  r.context.current = r.layers.GetCurrentLayer();
  r.context.currentLayer = r.layers.GetCurrentLayerIndex();
  r.context.background = r.layers.GetLayer(0);
  r.context.paper = r.context.background ? r.context.background->GetPaperTextureName() : "";
}

void PresetApplication::PaperChanged() {
  DescribeSheet();
  for (Brush* leaf : brush().GetLeafBrushes()) leaf->LoadPaperGrain();
  ConfigureDrawingLayer();
}

// --- What the interface sets -------------------------------------------------------------------------------------

void PresetApplication::SetColor(float r, float g, float b) {
  color_ = {r, g, b, 1};
  PushColorToBrush();
  ConfigureDrawingLayer();
}

void PresetApplication::PushColorToBrush() { brush().SetColor(IsLasso() ? Color{1, 1, 1, 1} : color_); }

void PresetApplication::SetFillingTextures(const std::string& names) {
  fillings_ = names;
  fillingRotation_ = 0;
  grains_[1] = PickName(fillings_, renderer_.context.random);
  ConfigureDrawingLayer();
}

void PresetApplication::SetFillingRotation(float radians) {
  fillingRotation_ = radians;
  ConfigureDrawingLayer();
}

void PresetApplication::SetViewRotation(float radians) {
  if (radians == std::exchange(renderer_.context.viewRotation, radians)) return;
  ConfigureDrawingLayer();
}

void PresetApplication::SetStrokeCompositingMode(int mode) {
  strokeCompositingMode_ = mode;
  ConfigureDrawingLayer();
}

void PresetApplication::SetEraseMode(bool on) {
  erase_ = on;
  ConfigureDrawingLayer();
}

void PresetApplication::SetSize(float value) {
  if (std::isfinite(value)) sliders_.SetSize(value);
}

void PresetApplication::SetOpacity(float value) {
  if (!std::isfinite(value) || brush().SetOpacity(value)) return;
  const auto target = preset_.settings.alphaDynamicSetting;
  if (target == AlphaDynamicTarget::Brush0 || target == AlphaDynamicTarget::Brush1) {
    SetBrushAlpha(value);
  } else {
    opacity_ = Clamp(value, preset_.settings.layerOpacity);
    ConfigureDrawingLayer();
  }
}

void PresetApplication::SetBrushAlpha(float value) {
  if (preset_.settings.alphaDynamicSetting == AlphaDynamicTarget::Layer) return SetOpacity(value);
  if (std::isfinite(value) && !brush().SetOpacity(value)) sliders_.SetAlpha(value);
}

float PresetApplication::GetBrushRotation() const {
  return std::remainder(brush().GetRotation(), 2 * std::numbers::pi_v<float>);
}

void PresetApplication::SetTexture(float value) {
  if (std::isfinite(value)) sliders_.SetTexture(value);
}

bool PresetApplication::HasTexture() const {
  const auto leaves = brush().GetLeafBrushes();
  return !leaves.empty() && leaves[0]->HasTexture() && leaves[0]->texture.modeFactor > 0;
}

void PresetApplication::SetTextureEnabled(bool on) {
  const auto leaves = brush().GetLeafBrushes();
  if (!leaves.empty()) leaves[0]->texture.modeFactor = on ? 1 : 0;
}

void PresetApplication::SetContrast(float value) {
  if (!std::isfinite(value)) return;
  brush().SetContrast(value);
  ConfigureDrawingLayer();
}

}  // namespace engine
