// Sets of colours for simple objects: lawn tiles, coats and cars. An object keeps its colour as long as it stays in the
// same place, or belongs to the same house.
//
//   Palettes/coats.json      {"type": "SingleColorPalette", "Colors": ["#F2694F", "#2A9D97"]}
//   Profiles/coats.json      {"type": "ColorProfile", "Palette": {"asset": "Palettes/coats"}}
//   {"name": "Parasol", "use": "models/parasol", "MeshColorProfile": {"ColorProfile": {"asset": "Profiles/coats"}}}
#pragma once

#include <optional>
#include <vector>

#include "engine/draw/mesh_renderer.h"
#include "game/view/animation/random_start.h"

namespace game {

class ColorPalette : public engine::Asset {
 public:
  using Variation = std::optional<uint32_t>;  // null: random
  // Magenta if the palette is empty.
  virtual engine::Color GetColorFromPalette(Variation variation, bool useSecondary) const = 0;
};

class SingleColorPalette final : public ColorPalette {
 public:
  std::vector<engine::Color> Colors;
  engine::Color GetFirstColor() const { return Colors.empty() ? engine::Color() : Colors.front(); }
  engine::Color GetColorFromPalette(Variation variation, bool useSecondary) const override;
};

class PairedColorPalette final : public ColorPalette {
 public:
  struct ColorPair {
    engine::Color PrimaryColor, SecondaryColor;
  };
  std::vector<ColorPair> ColorPairs;
  engine::Color GetColorFromPalette(Variation variation, bool useSecondary) const override;
};

class ColorProfile final : public engine::Asset {
 public:
  engine::Ref<ColorPalette> Palette;
  void AssignColorsToMesh(ColorPalette::Variation variation, engine::MeshRenderer& mesh, bool useSecondary) const;
};

class MeshColorProfile final : public engine::Component {
 public:
  engine::Ref<game::ColorProfile> ColorProfile;
  bool UseSecondaryColor = false;
  TileCoordinates::RandomType randomType = TileCoordinates::RandomType::RANDOM;
  int32_t randomOffset = 0;           // to vary objects at the same place
  ColorPalette::Variation Variation;  // set it before the start to choose; otherwise the place decides

  void onStarted() override;
};

// A piece of empty land, coloured alternately like a chess board.
class Ground final : public engine::Component {
 public:
  engine::Ref<engine::MeshRenderer> GroundRenderer;
  void ApplyGroundColor(const engine::Ref<ColorProfile>& profile, TileCoordinates tile) const;
};

}  // namespace game

AUTHORED(SingleColorPalette, Colors);
AUTHORED(PairedColorPalette::ColorPair, PrimaryColor, SecondaryColor);
AUTHORED(PairedColorPalette, ColorPairs);
AUTHORED(ColorProfile, Palette);
AUTHORED(MeshColorProfile, ColorProfile, UseSecondaryColor, randomType, randomOffset);
AUTHORED(Ground, GroundRenderer);
