#pragma once
// The loaded preset: its brush, filter and animator, its settings, and what the interface's sliders do to them.

#include <string>

#include "engine/brush/preset.h"
#include "engine/host.h"

namespace engine {

class DrawingRenderer;

class PresetApplication {
 public:
  explicit PresetApplication(DrawingRenderer& renderer) : renderer_(renderer) {}

  void LoadPreset(const std::string& path, const HostHandler& handler);  // runs inside a frame
  void Reset();

  BrushBase* brush() const { return preset_.brush.get(); }
  InputFilter* filter() const { return preset_.filter.get(); }
  Animator* animator() const { return preset_.animator.get(); }
  const PresetSettings& settings() const { return preset_.settings; }
  bool IsLasso() const { return preset_.settings.needsFilling; }

  void SetFilteringEnabled(bool on) { filtering_ = on; }
  bool IsFilteringEnabled() const { return filtering_; }
  void SetColor(float r, float g, float b);
  Color GetColor() const { return color_; }
  void PushColorToBrush();
  void SetFillingTextures(const std::string& names);
  void SetFillingRotation(float radians);
  void SetStrokeCompositingMode(int mode) { strokeCompositingMode_ = mode; }
  int GetStrokeCompositingMode() const { return strokeCompositingMode_; }
  void SetEraseMode(bool on);
  bool GetEraseMode() const { return erase_; }
  float GetSize() const;
  void SetSize(float value);
  void SetOpacity(float value);
  float GetTexture() const;
  void SetTexture(float value);
  bool HasTexture() const;
  void SetTextureEnabled(bool on);
  float GetContrast() const;
  void SetContrast(float value);
  float GetZoomExponent() const { return 0.5f; }
  float GetDryAutoTimer() const;

 private:
  DrawingRenderer& renderer_;
  Preset preset_;
  std::string path_;
  Color color_{0, 0, 0, 1};
  int strokeCompositingMode_ = 0;
  bool erase_ = false, filtering_ = true;
};

}  // namespace engine
