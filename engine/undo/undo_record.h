#pragma once
// The names of undo records. The host follows the layers by them, so every parameter is in them: "move#3#1" is layer 3
// that went to place 1.

#include <array>
#include <bit>
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

struct UndoRecord {
  enum Kind {
    Other,                    // nothing that a host follows
    LayerPixels,              // layer, whether it can be redone
    ColorMap,                 // whether it can be redone
    Paper,                    //
    AddLayer,                 // width, height; on top
    DeleteLayer,              // layer
    MoveLayer,                // layer, its new place
    MergeLayers,              // layer, the one that it is merged onto
    DuplicateLayer,           // layer
    FlipLayerHorizontally,    // layer
    FlipLayerVertically,      // layer
    HideLayer,                // layer, whether it was hidden, whether it is
    SetLayerOpacity,          // layer, old and new opacity from 0 to 1
    SetLayerCompositingMode,  // layer, old and new mode
  };

  template <class... Values>
  explicit UndoRecord(Kind kind, Values... values) : kind(kind), fields_{FieldOf(values)...} {}
  explicit UndoRecord(std::string_view name);
  std::string Name() const;

  int Layer(int field = 0) const;  // −1: one of the engine's own
  int Number(int field) const { return int(fields_[std::size_t(field)]); }
  float Fraction(int field) const { return std::bit_cast<float>(fields_[std::size_t(field)]); }

  Kind kind = Other;

 private:
  static std::uint32_t FieldOf(std::integral auto value) { return std::uint32_t(value); }
  static std::uint32_t FieldOf(float value) { return std::bit_cast<std::uint32_t>(value); }

  std::array<std::uint32_t, 3> fields_{};
};
