/*
 * Picks a colour for a simple object from a palette and writes it to the object's mesh. The number
 * that chooses the entry comes from a preset Variation, from the object's position or, failing
 * both, from a random draw. MeshColorProfile does this once at its start, while Ground passes 0 or
 * 1 depending on its tile. Both go through ColorProfile to SetMeshColor.
 */
#include "game/view/colors/color_profile.h"

#include <cmath>

#include "base/data/random.h"
#include "game/view/colors/mesh_painter.h"

namespace game {

template <class T>
static const T* entryOf(const std::vector<T>& entries, ColorPalette::Variation variation) {
  if (entries.empty()) return nullptr;
  const uint32_t number = variation ? *variation : static_cast<uint32_t>(base::random().next());
  // The remainder keeps every number within the list: 7 with 3 entries gives entry 1.
  return &entries[number % entries.size()];
}

static constexpr engine::Color kMissingColor{1, 0, 1};

engine::Color SingleColorPalette::GetColorFromPalette(Variation variation, bool) const {
  const engine::Color* color = entryOf(Colors, variation);
  return color ? *color : kMissingColor;
}

engine::Color PairedColorPalette::GetColorFromPalette(Variation variation, bool useSecondary) const {
  const ColorPair* pair = entryOf(ColorPairs, variation);
  return !pair ? kMissingColor : useSecondary ? pair->SecondaryColor : pair->PrimaryColor;
}

void ColorProfile::AssignColorsToMesh(ColorPalette::Variation variation, engine::MeshRenderer& mesh,
                                      bool useSecondary) const {
  if (Palette) SetMeshColor(mesh, Palette->GetColorFromPalette(variation, useSecondary));
}

void MeshColorProfile::onStarted() {
  auto* mesh = object().get<engine::MeshRenderer>();
  if (!mesh || !ColorProfile || !ColorProfile->Palette) return;
  using enum TileCoordinates::RandomType;
  if (!Variation) {
    auto numbers = RandomAt(transform().position(), randomType == TILE_COORD ? TILE_COORD : WORLD_COORD);
    // Draws randomOffset + 1 numbers and keeps the last, so an offset of 2 takes the third.
    // Without numbers, or with a negative offset, Variation stays null and the palette picks at
    // random.
    for (int32_t drawn = 0; numbers && drawn <= randomOffset; ++drawn)
      Variation = static_cast<uint32_t>(numbers->Next());
  }
  ColorProfile->AssignColorsToMesh(Variation, *mesh, UseSecondaryColor);
}

void Ground::ApplyGroundColor(const engine::Ref<ColorProfile>& profile, TileCoordinates tile) const {
  // The remainder of a negative sum is negative in C++, hence abs: tile (-2, -1) gives -1, which
  // becomes 1.
  if (profile && GroundRenderer)
    profile->AssignColorsToMesh(static_cast<uint32_t>(std::abs(tile.x + tile.y) % 2), *GroundRenderer, false);
}

}  // namespace game
