#pragma once
// The loaded preset: its brush, filter and animator, its settings, and what the interface's sliders do to them.

#include <string>

#include "engine/brush/brush_sliders.h"
#include "engine/brush/preset.h"
#include "engine/host.h"
#include "engine/stroke/stroke_look.h"

namespace engine {

class DrawingRenderer;

class PresetApplication {
 public:
  explicit PresetApplication(DrawingRenderer& renderer) : renderer_(renderer) {}

  void LoadPreset(const std::string& path, const HostHandler& handler);  // runs inside a frame
  void CopyFrom(const PresetApplication& other);  // the same tool, as it is set, for a stroke on another sheet
  void Reset();

  bool HasBrush() const { return preset_.brush != nullptr; }
  BrushBase& brush() const { return HasBrush() ? *preset_.brush : BrushBase::None(); }
  InputFilter* filter() const { return preset_.filter.get(); }
  Animator* animator() const { return preset_.animator.get(); }
  const PresetSettings& settings() const { return preset_.settings; }
  bool IsLasso() const { return preset_.settings.needsFilling; }
  float TailLength() const { return sliders_.TailLength(); }
  bool ErasesWetPaint() const;  // an eraser that leaves paint wet, and there is some
  BrushTraits Traits() const;

  void SetFilteringEnabled(bool on) { filtering_ = on; }
  bool IsFilteringEnabled() const { return filtering_; }
  void SetColor(float r, float g, float b);
  Color GetColor() const { return color_; }
  void PushColorToBrush();
  void SetFillingTextures(const std::string& names);
  void SetFillingRotation(float radians);
  void SetViewRotation(float radians);
  void SetStrokeCompositingMode(int mode);
  int GetStrokeCompositingMode() const { return strokeCompositingMode_; }
  void SetEraseMode(bool on);
  bool GetEraseMode() const { return erase_; }
  float GetSize() const { return sliders_.GetSize(); }
  void SetSize(float value);
  void SetWidth(float canvasPoints) { sliders_.SetWidth(canvasPoints); }
  void SetOpacity(float value);     // of the stroke as a whole, unless the preset wants that of its dabs driven
  void SetBrushAlpha(float value);  // of the dabs, unless it wants the other
  float GetBrushRotation() const;   // of the dab, -π to π
  float GetTexture() const { return std::clamp(sliders_.GetTexture(), 0.f, 1.f); }
  void SetTexture(float value);
  bool HasTexture() const;
  void SetTextureEnabled(bool on);
  float GetContrast() const { return brush().GetContrast(); }
  void SetContrast(float value);
  float GetZoomExponent() const { return 0.5f; }
  float GetDryAutoTimer() const { return dryAutoTimer_; }

  // How a stroke of this tool is laid down now. The drawing layer has this look, or that of other wet paint on it.
  StrokeLook Look(bool tap = false) const;
  void ConfigureDrawingLayer(bool tap = false);
  void ChooseGrains();  // other pictures for the next stroke
  void PaperChanged();
  void DescribeSheet();  // tells brushes what they draw on

 private:
  bool IsLocked() const;  // the current layer's alpha

  DrawingRenderer& renderer_;
  Preset preset_;
  BrushSliders sliders_;
  std::string path_;
  Color color_{0, 0, 0, 1};
  int strokeCompositingMode_ = 0;
  bool erase_ = false, filtering_ = true;

  // What follows from the settings, and changes apart from them.
  bool wet_ = false;
  float opacity_ = 1, dryAutoTimer_ = 0;
  std::string fillings_;
  float fillingRotation_ = 0;
  std::string grains_[2];  // chosen for the next stroke
};

}  // namespace engine
