#pragma once
// A preset file describes one drawing tool whole: its brush, filter and animator, and the layer its strokes go through.

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/brush/animators.h"
#include "engine/brush/brush_base.h"
#include "engine/brush/input_filters.h"

namespace engine {

enum class DryMode { Dry, Wet, Auto, DryAuto };                 // "layerWet"
enum class AlphaDynamicTarget { None, Layer, Brush0, Brush1 };  // what the opacity slider drives

// The paint at the rim of a wet stroke, darker than inside once it is dry.
struct DarkenEdges {
  int mode = 1;    // layer compositing mode
  float size = 1;  // whole steps of the band
  float blurSize = 0;
  int blurMultiplier = 1;
  float noise = 0;
  std::string noiseFile;
  float opacity = 1;
  friend bool operator==(const DarkenEdges&, const DarkenEdges&) = default;
};

struct GrainSettings {
  std::string textures;  // file names with ':' between them; one is chosen for each stroke
  float factor = 0;
  float gamma = 1;
  int mode = 0;
};

struct Range {
  float min = 0, max = 1;
};

// Attributes of the element "Preset".
struct PresetSettings {
  float opacity = 1;
  int compositingMode = 0;
  GrainSettings grain[3];  // the third takes its texture from the paper
  float grainPower = 1;
  DryMode wet = DryMode::Dry;
  float dryAutoTimer = 0;  // seconds
  DarkenEdges darkenEdges[2];
  bool needsDarkenEdges1 = false;
  Range darkenEdgesLevel{0.5f, 0.4f};
  float darkenEdgesGradientGamma = 1;
  bool needsFilling = false;  // the stroke is the outline of an area

  // What the sliders of the interface move in.
  Range brushWidth{0.2f, 5};
  Range brushAlpha{0.1f, 0.9f};
  Range layerOpacity{0.01f, 1};
  AlphaDynamicTarget alphaDynamicSetting = AlphaDynamicTarget::None;
  float speedTextureRatio = 1;
  Range speedHeight, speedMinimumHeight;
  float pressureTextureRatio = 1;
  Range pressureHeight, pressureMinimumHeight;
  float magicLineSpeedCoef = 0.5f;
  float maxSpeed = 1400;  // the largest fromSpeed or toSpeed of the preset's animators
};

struct Preset {
  PresetSettings settings;
  std::unique_ptr<BrushBase> brush;
  std::unique_ptr<InputFilter> filter;
  std::unique_ptr<Animator> animator;  // knows `brush` and must not outlive it
};

// None when the text is not well-formed XML. The context must outlive the brush.
std::optional<Preset> ParsePreset(std::string_view xml, StrokeContext&);

// Keywords of preset files.
int LayerCompositingMode_FromName(std::string_view name);
int AlphaMode_FromName(std::string_view name);
int GrainMode_FromName(std::string_view name);
DryMode DryMode_FromName(std::string_view name);
AlphaDynamicTarget AlphaDynamicTarget_FromName(std::string_view name);

// Names a grain picture together with the size in pixels that it stands for.
struct ImageDescriptor {
  std::string file;
  float width = 0, height = 0;
  bool coversSheet = false;  // drawn larger on a sheet that is larger, so that it doesn't repeat there
};
std::optional<ImageDescriptor> ParseImageDescriptor(std::string_view xml);

// Numbers read the same under every language setting; 0 when there is none.
float ReadFloat(std::string_view text);
int ReadInt(std::string_view text);

}  // namespace engine
