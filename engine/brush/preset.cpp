#include "engine/brush/preset.h"

#include <expat.h>

#include <charconv>
#include <cmath>
#include <map>
#include <set>

#include "engine/brush/alpha_brush.h"
#include "engine/brush/brush.h"
#include "engine/brush/dual.h"
#include "engine/brush/eraser.h"
#include "engine/brush/pixelator.h"
#include "engine/brush/smudge.h"
#include "engine/host.h"

namespace engine {

namespace {

template <class T>
T ReadNumber(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
  if (text.starts_with('+')) text.remove_prefix(1);
  T value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

}  // namespace

float ReadFloat(std::string_view text) {
  constexpr float largest = 1e6f;  // no brush needs more, and products of some stay finite
  const float value = ReadNumber<float>(text);
  return std::isfinite(value) ? std::clamp(value, -largest, largest) : 0;
}
int ReadInt(std::string_view text) { return ReadNumber<int>(text); }

namespace {

int IndexOf(std::string_view name, std::initializer_list<std::string_view> names, int otherwise) {
  const auto found = std::find(names.begin(), names.end(), name);
  return found == names.end() ? otherwise : static_cast<int>(found - names.begin());
}

// An attribute's text becomes what it is assigned to.
struct Value {
  std::string_view text;
  operator float() const { return ReadFloat(text); }
  operator int() const { return ReadInt(text); }
  operator bool() const { return text != "false"; }
  std::string str() const { return std::string(text); }
  std::string strOrNone() const { return text == "null" ? "" : str(); }
};

template <class T>
struct Attribute {
  std::string_view name;
  void (*set)(T&, Value);
};

template <class T, std::size_t count>
bool Set(const Attribute<T> (&attributes)[count], T& target, std::string_view name, Value value) {
  for (const auto& attribute : attributes)
    if (attribute.name == name) {
      attribute.set(target, value);
      return true;
    }
  return false;
}

constexpr Attribute<PresetSettings> kPresetAttributes[] = {
    {"layerOpacity", [](auto& p, Value v) { p.opacity = v; }},
    {"layerCompositingMode", [](auto& p, Value v) { p.compositingMode = LayerCompositingMode_FromName(v.text); }},
    {"layerGrain", [](auto& p, Value v) { p.grain[0].textures = v.strOrNone(); }},
    {"layerGrainFactor", [](auto& p, Value v) { p.grain[0].factor = v; }},
    {"layerGrainGamma", [](auto& p, Value v) { p.grain[0].gamma = v; }},
    {"layerGrainMode", [](auto& p, Value v) { p.grain[0].mode = GrainMode_FromName(v.text); }},
    {"layerGrain1", [](auto& p, Value v) { p.grain[1].textures = v.strOrNone(); }},
    {"layerGrain1Factor", [](auto& p, Value v) { p.grain[1].factor = v; }},
    {"layerGrain1Gamma", [](auto& p, Value v) { p.grain[1].gamma = v; }},
    {"layerGrain1Mode", [](auto& p, Value v) { p.grain[1].mode = GrainMode_FromName(v.text); }},
    {"layerGrain2Factor", [](auto& p, Value v) { p.grain[2].factor = v; }},
    {"layerGrain2Gamma", [](auto& p, Value v) { p.grain[2].gamma = v; }},
    {"layerGrain2Mode", [](auto& p, Value v) { p.grain[2].mode = GrainMode_FromName(v.text); }},
    {"layerGrainPower", [](auto& p, Value v) { p.grainPower = v; }},
    {"layerWet", [](auto& p, Value v) { p.wet = DryMode_FromName(v.text); }},
    {"layerDryAutoTimer", [](auto& p, Value v) { p.dryAutoTimer = v; }},
    {"layerDarkenEdgesMode", [](auto& p, Value v) { p.darkenEdges[0].mode = LayerCompositingMode_FromName(v.text); }},
    {"layerDarkenEdgesSize", [](auto& p, Value v) { p.darkenEdges[0].size = v; }},
    {"layerDarkenEdgesBlurSize", [](auto& p, Value v) { p.darkenEdges[0].blurSize = v; }},
    {"layerDarkenEdgesBlurMultiplier", [](auto& p, Value v) { p.darkenEdges[0].blurMultiplier = v; }},
    {"layerDarkenEdgesNoise", [](auto& p, Value v) { p.darkenEdges[0].noise = v; }},
    {"layerDarkenEdgesNoiseFile", [](auto& p, Value v) { p.darkenEdges[0].noiseFile = v.strOrNone(); }},
    {"layerDarkenEdgesOpacity", [](auto& p, Value v) { p.darkenEdges[0].opacity = v; }},
    {"layerNeedsDarkenEdges1", [](auto& p, Value v) { p.needsDarkenEdges1 = v; }},
    {"layerDarkenEdgesMode1", [](auto& p, Value v) { p.darkenEdges[1].mode = LayerCompositingMode_FromName(v.text); }},
    {"layerDarkenEdgesSize1", [](auto& p, Value v) { p.darkenEdges[1].size = v; }},
    {"layerDarkenEdgesBlurSize1", [](auto& p, Value v) { p.darkenEdges[1].blurSize = v; }},
    {"layerDarkenEdgesBlurMultiplier1", [](auto& p, Value v) { p.darkenEdges[1].blurMultiplier = v; }},
    {"layerDarkenEdgesNoise1", [](auto& p, Value v) { p.darkenEdges[1].noise = v; }},
    {"layerDarkenEdgesNoiseFile1", [](auto& p, Value v) { p.darkenEdges[1].noiseFile = v.strOrNone(); }},
    {"layerDarkenEdgesOpacity1", [](auto& p, Value v) { p.darkenEdges[1].opacity = v; }},
    {"layerDarkenEdgesLevelMin", [](auto& p, Value v) { p.darkenEdgesLevel.min = v; }},
    {"layerDarkenEdgesLevelMax", [](auto& p, Value v) { p.darkenEdgesLevel.max = v; }},
    {"layerDarkenEdgesGradientGamma", [](auto& p, Value v) { p.darkenEdgesGradientGamma = v; }},
    {"layerNeedsFilling", [](auto& p, Value v) { p.needsFilling = v; }},
    {"layerMinBrushWidth", [](auto& p, Value v) { p.brushWidth.min = v; }},
    {"layerMaxBrushWidth", [](auto& p, Value v) { p.brushWidth.max = v; }},
    {"layerMinBrushAlpha", [](auto& p, Value v) { p.brushAlpha.min = v; }},
    {"layerMaxBrushAlpha", [](auto& p, Value v) { p.brushAlpha.max = v; }},
    {"layerMinOpacity", [](auto& p, Value v) { p.layerOpacity.min = v; }},
    {"layerMaxOpacity", [](auto& p, Value v) { p.layerOpacity.max = v; }},
    {"layerSpeedTextureRatio", [](auto& p, Value v) { p.speedTextureRatio = v; }},
    {"layerSpeedHeightMin", [](auto& p, Value v) { p.speedHeight.min = v; }},
    {"layerSpeedHeightMax", [](auto& p, Value v) { p.speedHeight.max = v; }},
    {"layerSpeedMinimumHeightMin", [](auto& p, Value v) { p.speedMinimumHeight.min = v; }},
    {"layerSpeedMinimumHeightMax", [](auto& p, Value v) { p.speedMinimumHeight.max = v; }},
    {"layerPressureTextureRatio", [](auto& p, Value v) { p.pressureTextureRatio = v; }},
    {"layerPressureHeightMin", [](auto& p, Value v) { p.pressureHeight.min = v; }},
    {"layerPressureHeightMax", [](auto& p, Value v) { p.pressureHeight.max = v; }},
    {"layerPressureMinimumHeightMin", [](auto& p, Value v) { p.pressureMinimumHeight.min = v; }},
    {"layerPressureMinimumHeightMax", [](auto& p, Value v) { p.pressureMinimumHeight.max = v; }},
    {"layerMagicLineSpeedCoef", [](auto& p, Value v) { p.magicLineSpeedCoef = v; }},
    {"alphaDynamicSetting", [](auto& p, Value v) { p.alphaDynamicSetting = AlphaDynamicTarget_FromName(v.text); }},
    // What the interface reads from the same file.
    {"tipName", [](auto&, Value) {}},
    {"tipImage", [](auto&, Value) {}},
    {"layerLowWidth", [](auto&, Value) {}},
    {"layerHighWidth", [](auto&, Value) {}},
    {"layerLowOpacity", [](auto&, Value) {}},
    {"layerHighOpacity", [](auto&, Value) {}},
};

// Each of these sets the tap's value, too, until the file has a "tapBrush." of its own.
constexpr Attribute<DabSettings> kDabAttributes[] = {
    {"color.r", [](auto& d, Value v) { d.color.r = v; }},
    {"color.g", [](auto& d, Value v) { d.color.g = v; }},
    {"color.b", [](auto& d, Value v) { d.color.b = v; }},
    {"color.a", [](auto& d, Value v) { d.color.a = v; }},
    {"squash", [](auto& d, Value v) { d.squash = v; }},
    {"rotation", [](auto& d, Value v) { d.rotation = v; }},
    {"blendSrcFactor", [](auto& d, Value v) { d.blendSrcFactor = v; }},
    {"blendDstFactor", [](auto& d, Value v) { d.blendDstFactor = v; }},
    {"sizeJitter", [](auto& d, Value v) { d.jitter.size = v; }},
    {"positionJitter", [](auto& d, Value v) { d.jitter.position = v; }},
    {"angleJitter", [](auto& d, Value v) { d.jitter.angle = v; }},
    {"opacityJitter", [](auto& d, Value v) { d.jitter.opacity = v; }},
    {"colorHueJitter", [](auto& d, Value v) { d.jitter.hue = v; }},
    {"colorSaturationJitter", [](auto& d, Value v) { d.jitter.saturation = v; }},
};
constexpr Attribute<DabSettings> kCommonDabAttributes[] = {
    {"colorLuminosityJitter", [](auto& d, Value v) { d.jitter.luminosity = v; }},
    {"colorJitterMode", [](auto& d, Value v) { d.jitter.colorMode = ColorJitterMode_FromName(v.text); }},
};

constexpr Attribute<Brush> kBrushAttributes[] = {
    {"flow", [](auto& b, Value v) { b.stroke.flow = v; }},
    {"jittersFlow", [](auto& b, Value v) { b.stroke.jittersFlow = v; }},
    {"jittersFlowVariance", [](auto& b, Value v) { b.stroke.jittersFlowVariance = v; }},
    {"debug", [](auto& b, Value v) { b.stroke.debug = v; }},
    {"autoOriented", [](auto& b, Value v) { b.stroke.autoOriented = v; }},
    {"oriented", [](auto& b, Value v) { b.stroke.oriented = v; }},
    {"period", [](auto& b, Value v) { b.stroke.period = v; }},
    {"reversible", [](auto& b, Value v) { b.stroke.reversible = v; }},
    {"blendFunc", [](auto& b, Value v) { b.stroke.blendFunc = v; }},
    {"speedThreshold", [](auto& b, Value v) { b.stroke.speedThreshold = v; }},
    {"stampsPerSecond", [](auto& b, Value v) { b.stroke.stampsPerSecond = v; }},
    {"stampsWidth", [](auto& b, Value v) { b.stroke.stampsWidth = v; }},
    {"stampsOpacity", [](auto& b, Value v) { b.stroke.stampsOpacity = v; }},
    {"ridge", [](auto& b, Value v) { b.stroke.ridge = v; }},
    {"smudgeBrush.rate", [](auto& b, Value v) { b.stroke.smudgeRate = v; }},
    {"pencilOriented", [](auto& b, Value v) { b.tilt.pencilOriented = v; }},
    {"pencilRotation", [](auto& b, Value v) { b.tilt.pencilRotation = v; }},
    {"tiltMinimum", [](auto& b, Value v) { b.tilt.minimum = v; }},
    {"tiltScaleX", [](auto& b, Value v) { b.tilt.scaleX = v; }},
    {"tiltScaleY", [](auto& b, Value v) { b.tilt.scaleY = v; }},
    {"tiltScatterX", [](auto& b, Value v) { b.tilt.scatterX = v; }},
    {"tiltScatterY", [](auto& b, Value v) { b.tilt.scatterY = v; }},
    {"tiltFlow", [](auto& b, Value v) { b.tilt.flow = v; }},
    {"textureName", [](auto& b, Value v) { b.SetTextureName(v.str()); }},
    {"textureScale", [](auto& b, Value v) { b.SetTextureScale(v); }},
    {"textureUsePaperTexture", [](auto& b, Value v) { b.SetTextureUsePaperTexture(v); }},
    {"textureBlendFactor", [](auto& b, Value v) { b.texture.blendFactor = v; }},
    {"textureMode", [](auto& b, Value v) { b.texture.mode = TextureMode_FromName(v.text); }},
    {"textureInBrushSpace", [](auto& b, Value v) { b.texture.space = TextureSpace_FromName(v.text); }},
    {"textureInverted", [](auto& b, Value v) { b.texture.inverted = v; }},
    {"textureModeLevel", [](auto& b, Value v) { b.texture.modeLevel = v; }},
    {"textureModeLevelGamma", [](auto& b, Value v) { b.texture.modeLevelGamma = v; }},
    {"textureGamma", [](auto& b, Value v) { b.texture.gamma = v; }},
    {"textureCurveFlowIntensity", [](auto& b, Value v) { b.texture.curveFlowIntensity = v; }},
    {"textureHeightFactor", [](auto& b, Value v) { b.texture.heightFactor = v; }},
    {"textureModeFactor", [](auto& b, Value v) { b.texture.modeFactor = v; }},
    {"textureStrokeAlphaModeLevel", [](auto& b, Value v) { b.texture.strokeAlphaModeLevel = v; }},
    {"mixEnable", [](auto& b, Value v) { b.mix.enabled = v; }},
    {"mixColor", [](auto& b, Value v) { b.mix.color = v; }},
    {"mixRateIn", [](auto& b, Value v) { b.mix.rateIn = v; }},
    {"mixRateOut", [](auto& b, Value v) { b.mix.rateOut = v; }},
    {"mixPeriod", [](auto& b, Value v) { b.mix.period = v; }},
    {"mixWriteDelay", [](auto& b, Value v) { b.mix.writeDelay = v; }},
    {"mixStampScale", [](auto& b, Value v) { b.mix.stampScale = v; }},
    {"mixWithTransparency", [](auto& b, Value v) { b.mix.withTransparency = v; }},
    {"mixStartDistance", [](auto& b, Value v) { b.mix.startDistance = v; }},
};

constexpr Attribute<Dual> kDualAttributes[] = {
    {"alphaMode", [](auto& d, Value v) { d.SetAlphaMode(AlphaMode_FromName(v.text)); }},
    {"alphaModeLevel", [](auto& d, Value v) { d.SetAlphaModeLevel(v); }},
    {"alphaModeWetOpacity", [](auto& d, Value v) { d.SetAlphaModeWetOpacity(v); }},
};

constexpr Attribute<AlphaBrush> kAlphaBrushAttributes[] = {
    {"textureName", [](auto& b, Value v) { b.SetTextureName(v.str()); }},
    {"tilable", [](auto& b, Value v) { b.tilable = v; }},
    {"noisy", [](auto& b, Value v) { b.noisy = v; }},
};

constexpr Attribute<Smudge> kSmudgeAttributes[] = {
    {"brushName", [](auto& s, Value v) { s.SetBrushName(v.strOrNone()); }},
    {"width", [](auto& s, Value v) { s.SetWidth(v); }},
    {"flow", [](auto& s, Value v) { s.flow = v; }},
    {"angleJitter", [](auto& s, Value v) { s.SetAngleJitter(v); }},
    {"positionJitter", [](auto& s, Value v) { s.positionJitter = v; }},
    {"retention", [](auto& s, Value v) { s.retention = v; }},
    {"rate", [](auto& s, Value v) { s.rate = v; }},
    {"opacity", [](auto& s, Value v) { s.opacity = v; }},
};

constexpr Attribute<Pixelator> kPixelatorAttributes[] = {
    {"width", [](auto& p, Value v) { p.width = v; }},
    {"color.r", [](auto& p, Value v) { p.color.r = v; }},
    {"color.g", [](auto& p, Value v) { p.color.g = v; }},
    {"color.b", [](auto& p, Value v) { p.color.b = v; }},
    {"color.a", [](auto& p, Value v) { p.color.a = v; }},
    {"shader", [](auto& p, Value v) { p.SetShader(v.text); }},
    {"blendSrcFactor", [](auto& p, Value v) { p.blendSrcFactor = v; }},
    {"blendDstFactor", [](auto& p, Value v) { p.blendDstFactor = v; }},
    {"autocolor", [](auto& p, Value v) { p.autoColor = AutoColor_FromName(v.text); }},
};

constexpr float kDampingRate = 240;  // samples a second that "damping" is given for
constexpr Attribute<Speed> kSpeedAttributes[] = {
    {"key", [](auto& s, Value v) { s.key = Key_FromName(v.text); }},
    {"fromValue", [](auto& s, Value v) { s.speed.fromValue = v; }},
    {"toValue", [](auto& s, Value v) { s.speed.toValue = v; }},
    {"curveGamma", [](auto& s, Value v) { s.speed.gamma = v; }},
    {"curveType", [](auto& s, Value v) { s.speed.type = CurveType_FromName(v.text); }},
    {"fromSpeed", [](auto& s, Value v) { s.speed.from = v; }},
    {"toSpeed", [](auto& s, Value v) { s.speed.to = v; }},
    {"damping", [](auto& s, Value v) { s.speed.filter = float(v) / kDampingRate; }},
    {"filter", [](auto& s, Value v) { s.speed.filter = v; }},
    {"pressureRatio", [](auto& s, Value v) { s.pressureRatio = v; }},
    {"pressureMode", [](auto& s, Value v) { s.pressureMode = PressureMode_FromName(v.text); }},
    {"fromPressureValue", [](auto& s, Value v) { s.pressure.fromValue = v; }},
    {"toPressureValue", [](auto& s, Value v) { s.pressure.toValue = v; }},
    {"pressureCurveGamma", [](auto& s, Value v) { s.pressure.gamma = v; }},
    {"pressureCurveType", [](auto& s, Value v) { s.pressure.type = CurveType_FromName(v.text); }},
    {"fromPressure", [](auto& s, Value v) { s.pressure.from = v; }},
    {"toPressure", [](auto& s, Value v) { s.pressure.to = v; }},
    {"pressureDamping", [](auto& s, Value v) { s.pressure.filter = float(v) / kDampingRate; }},
    {"pressureFilter", [](auto& s, Value v) { s.pressure.filter = v; }},
    {"startValue", [](auto& s, Value v) { s.startValue = v; }},
    {"startDistance", [](auto& s, Value v) { s.startDistance = v; }},
    {"endValue", [](auto& s, Value v) { s.endValue = v; }},
    {"endDistance", [](auto& s, Value v) { s.endDistance = v; }},
    {"startSpeedMaxCoef", [](auto& s, Value v) { s.startSpeedMaxCoef = v; }},
};

// Builds a preset from the start tags of its file, in their order.
class PresetReader {
 public:
  PresetReader(Preset& preset, StrokeContext& context) : preset_(preset), context_(context) {}

  void OnStartElement(std::string_view name, const char** attributes) {
    attributes_ = attributes;
    if (name == "Preset") {
      Read(kPresetAttributes, preset_.settings, "Preset");
    } else if (name == "Brush") {
      ReadBrush();
    } else if (name == "Dual") {
      if (auto* dual = NewBrush<Dual>()) Read(kDualAttributes, *dual, "Brush");
    } else if (name == "Eraser") {
      NewBrush<Eraser>();
    } else if (name == "AlphaBrush") {
      if (auto* brush = NewBrush<AlphaBrush>()) Read(kAlphaBrushAttributes, *brush);
    } else if (name == "Smudge") {
      if (auto* smudge = NewBrush<Smudge>()) Read(kSmudgeAttributes, *smudge, "Brush");
    } else if (name == "Pixelator") {
      if (auto* pixelator = NewBrush<Pixelator>()) Read(kPixelatorAttributes, *pixelator, "Brush");
    } else if (name == "CompositeFilter") {
      preset_.filter = std::make_unique<CompositeFilter>();
    } else if (name == "Chaikin") {
      ReadFilter(std::make_unique<Chaikin>());
    } else if (name == "PT1") {
      auto filter = std::make_unique<PT1>();
      if (const char* seconds = Find("timeConstant")) filter->timeConstant = ReadFloat(seconds);
      ReadFilter(std::move(filter));
    } else if (name == "CompositeAnimator") {
      preset_.animator = std::make_unique<CompositeAnimator>();
    } else if (name == "Speed") {
      ReadSpeed();
    }
  }

 private:
  const char* Find(std::string_view name) const {
    for (const char** a = attributes_; *a; a += 2)
      if (a[0] == name) return a[1];
    return nullptr;
  }

  template <class T, std::size_t count>
  void Read(const Attribute<T> (&known)[count], T& target, const char* kind = nullptr) const {
    for (const char** a = attributes_; *a; a += 2)
      if (!Set(known, target, a[0], Value{a[1]}) && std::string_view(a[0]) != "id" && kind) LogUnknown(kind, a[0]);
  }
  static void LogUnknown(const char* kind, const char* attribute) {
    Log("XML PARSER DELEGATE", "Unknown %s attribute %s.\n", kind, attribute);
  }

  void Remember(BrushBase& object) {
    if (const char* id = Find("id")) ids_[id] = &object;
  }

  // The first brush of a file is the preset's; null for any other.
  template <class Kind>
  Kind* NewBrush() {
    if (preset_.brush) return nullptr;
    auto brush = std::make_unique<Kind>(context_);
    Kind* made = brush.get();
    preset_.brush = std::move(brush);
    Remember(*made);
    return made;
  }

  // The brush that the next "Brush" element fills: a new one, or the next one inside the preset's.
  Brush* NextBrush() {
    if (!preset_.brush) {
      filled_ = 1;  // itself
      return NewBrush<Brush>();
    }
    const std::vector<Brush*> inside = preset_.brush->GetLeafBrushes();
    return filled_ < inside.size() ? inside[filled_++] : nullptr;
  }

  void ReadBrush() {
    Brush* brush = NextBrush();
    if (!brush) return;
    Remember(*brush);
    for (const char** a = attributes_; *a; a += 2)
      if (!SetDab(*brush, a[0], Value{a[1]}) && !Set(kBrushAttributes, *brush, a[0], Value{a[1]}) &&
          std::string_view(a[0]) != "id")
        LogUnknown("Brush", a[0]);
  }

  bool SetDab(Brush& brush, std::string_view name, Value value) {
    constexpr std::string_view prefix = "tapBrush.";
    const bool isTap = name.starts_with(prefix);
    if (isTap) name.remove_prefix(prefix.size());
    const bool alsoTap = isTap || !tapAttributes_.contains(std::string(name));
    const auto applies = [&] {
      if (name == "brushWidth") {
        if (!isTap) brush.SetBrushWidth(value);
        if (alsoTap) brush.tapWidth = value;
      } else if (name == "brushName") {
        if (!isTap) brush.SetBrushName(value.str());
        if (alsoTap) brush.SetTapBrushName(value.str());
      } else if (name == "shader") {
        if (!isTap) brush.SetShader(value.text);
        if (alsoTap) brush.SetTapShader(isTap ? value.text : "coloredPremultipliedAlphaOnlyShader");
      } else if (isTap) {
        return Set(kDabAttributes, brush.tap, name, value);
      } else if (Set(kDabAttributes, brush.dab, name, value)) {
        if (alsoTap) Set(kDabAttributes, brush.tap, name, value);
      } else {
        return Set(kCommonDabAttributes, brush.dab, name, value) && Set(kCommonDabAttributes, brush.tap, name, value);
      }
      return true;
    };
    if (!applies()) return false;
    if (isTap) tapAttributes_.emplace(name);
    return true;
  }

  // Corner cutting comes before the low-pass, whatever their order in the file.
  void ReadFilter(std::unique_ptr<InputFilter> filter) {
    auto* composite = dynamic_cast<CompositeFilter*>(preset_.filter.get());
    if (!preset_.filter) {
      preset_.filter = std::move(filter);
    } else if (composite) {
      const bool before = dynamic_cast<Chaikin*>(filter.get()) && !composite->children().empty() &&
                          dynamic_cast<PT1*>(composite->children().front().get());
      if (before)
        composite->Prepend(std::move(filter));
      else
        composite->Append(std::move(filter));
    }
  }

  void ReadSpeed() {
    auto speed = std::make_unique<Speed>();
    for (const char** a = attributes_; *a; a += 2) {
      const std::string_view name = a[0];
      if (name == "object") {
        const auto found = ids_.find(a[1]);
        speed->object = found == ids_.end() ? nullptr : found->second;
      } else if (!Set(kSpeedAttributes, *speed, name, Value{a[1]}) && name != "id") {
        LogUnknown("Speed", a[0]);
      }
    }
    preset_.settings.maxSpeed = std::max({preset_.settings.maxSpeed, speed->speed.from, speed->speed.to});
    if (!preset_.animator)
      preset_.animator = std::move(speed);
    else if (auto* composite = dynamic_cast<CompositeAnimator*>(preset_.animator.get()))
      composite->Add(std::move(speed));
  }

  Preset& preset_;
  StrokeContext& context_;
  const char** attributes_ = nullptr;
  std::map<std::string, BrushBase*, std::less<>> ids_;  // only objects that the preset owns
  std::size_t filled_ = 0;                              // "Brush" elements that went into the preset's brush
  std::set<std::string, std::less<>> tapAttributes_;    // seen so far, in the whole file
};

template <class Handler>
bool ParseXml(std::string_view xml, Handler handler) {
  const std::unique_ptr<std::remove_pointer_t<XML_Parser>, void (*)(XML_Parser)> parser(XML_ParserCreate(nullptr),
                                                                                        XML_ParserFree);
  XML_SetUserData(parser.get(), &handler);
  XML_SetStartElementHandler(parser.get(), [](void* handler, const char* name, const char** attributes) {
    (*static_cast<Handler*>(handler))(name, attributes);
  });
  return XML_Parse(parser.get(), xml.data(), static_cast<int>(xml.size()), XML_TRUE) == XML_STATUS_OK;
}

}  // namespace

std::optional<Preset> ParsePreset(std::string_view xml, StrokeContext& context) {
  Preset preset;
  PresetReader reader(preset, context);
  if (!ParseXml(xml, [&](const char* name, const char** attributes) { reader.OnStartElement(name, attributes); }))
    return {};
  return preset;
}

std::optional<ImageDescriptor> ParseImageDescriptor(std::string_view xml) {
  constexpr Attribute<ImageDescriptor> known[] = {
      {"file", [](auto& d, Value v) { d.file = v.str(); }},
      {"width", [](auto& d, Value v) { d.width = v; }},
      {"height", [](auto& d, Value v) { d.height = v; }},
      {"coversSheet", [](auto& d, Value v) { d.coversSheet = v; }},
  };
  ImageDescriptor descriptor;
  const bool parsed = ParseXml(xml, [&](std::string_view name, const char** a) {
    for (; name == "Image" && *a; a += 2)
      if (!Set(known, descriptor, a[0], Value{a[1]}))
        Log("IMAGE XML PARSER DELEGATE", "Unknown Image attribute %s.\n", a[0]);
  });
  if (!parsed) return {};
  return descriptor;
}

int LayerCompositingMode_FromName(std::string_view name) {
  return IndexOf(name, {"", "multiply", "screen", "lighten", "darken", "auto"}, 0);
}
int AlphaMode_FromName(std::string_view name) {
  return IndexOf(name,
                 {"none", "nonehardmix", "multiply", "hardmix", "overlay", "colorburn", "vividlight", "wet",
                  "wetInverse", "wetPL", "blendmultiply", "blendmultiplyalphalocked"},
                 0);
}
int GrainMode_FromName(std::string_view name) {
  return name == "overlay" ? 1
                           : IndexOf(name, {"", "color", "hardlight", "softlight", "softlightLegacy", "multiply"}, 0);
}
DryMode DryMode_FromName(std::string_view name) {
  return static_cast<DryMode>(IndexOf(name, {"false", "", "auto", "dryauto"}, 1));
}
AlphaDynamicTarget AlphaDynamicTarget_FromName(std::string_view name) {
  return static_cast<AlphaDynamicTarget>(IndexOf(name, {"", "layer", "brush0", "brush1"}, 0));
}

}  // namespace engine
