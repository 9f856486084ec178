#include "engine/preset_apply.h"

#include "engine/renderer.h"

namespace engine {

void PresetApplication::LoadPreset(const std::string& path, const HostHandler& handler) {}
void PresetApplication::Reset() {}
void PresetApplication::SetColor(float r, float g, float b) {}
void PresetApplication::PushColorToBrush() {}
void PresetApplication::SetFillingTextures(const std::string& names) {}
void PresetApplication::SetFillingRotation(float radians) {}
void PresetApplication::SetEraseMode(bool on) {}
float PresetApplication::GetSize() const { return 0; }
void PresetApplication::SetSize(float value) {}
void PresetApplication::SetOpacity(float value) {}
float PresetApplication::GetTexture() const { return 0; }
void PresetApplication::SetTexture(float value) {}
bool PresetApplication::HasTexture() const { return false; }
void PresetApplication::SetTextureEnabled(bool on) {}
float PresetApplication::GetContrast() const { return 0; }
void PresetApplication::SetContrast(float value) {}
float PresetApplication::GetDryAutoTimer() const { return 0; }

}  // namespace engine
