/*
 * Hands a building's palette to its models as two matrices of four colours, and finds the palettes
 * that suit a building. The lookups go from records to assets: a record is chosen by zone and
 * subtype, and its path leads to the palette. GetRandomPaletteByType draws from the list that
 * GetPalettesForBuilding collects.
 */
#include "game/view/color_palette.h"

#include "base/data/random.h"
#include "engine/draw/models_below.h"
#include "engine/scene/assets.h"
#include "game/data/records/presentation.h"

namespace game {

void BuildingColorPalette::paint(engine::SceneObject& building) const {
  glm::mat4 colors[2] = {glm::mat4(0), glm::mat4(0)};
  for (size_t i = 0; i < std::min<size_t>(Colors.size(), 8); ++i) {
    const engine::Color32 color = Colors[i].Color;
    const uint8_t channels[] = {color.r, color.g, color.b, color.a};
    // A colour fills a row and its channels the columns: index 5 goes to row 1 of the second
    // matrix. Dividing by 256 turns 128 into 0.5 and 255 into just under 1. Unused rows stay zero,
    // alpha included.
    for (int c = 0; c < 4; ++c) colors[i / 4][c][static_cast<int>(i % 4)] = static_cast<float>(channels[c]) / 256;
  }
  setValue(building, "_ColorSetA", colors[0]);
  setValue(building, "_ColorSetB", colors[1]);
}

engine::Ref<BuildingColorPalette> GetPaletteByProtoId(const IProtoDatabase& db, std::string_view id) {
  const auto* palette = db.GetDataByTypeAndId<ProtoColorPalette>(id);
  return palette ? engine::load<BuildingColorPalette>(palette->PaletteAssetPath) : engine::Ref<BuildingColorPalette>();
}

static int32_t targetOf(ZoneType zone) {
  switch (zone) {
    case ZoneType::HOME:
      return static_cast<int32_t>(ColorTarget::HOME);
    case ZoneType::SHOP:
      return static_cast<int32_t>(ColorTarget::SHOP);
    case ZoneType::OFFICE:
      return static_cast<int32_t>(ColorTarget::OFFICE);
    case ZoneType::FACTORY:
      return static_cast<int32_t>(ColorTarget::FACTORY);
    default:
      // No bits, so such a zone matches no palette.
      return 0;
  }
}

std::vector<std::string> GetPalettesForBuilding(const IProtoDatabase& db, ZoneType zone, int32_t subType) {
  std::vector<std::string> fitting;
  for (const ProtoColorPalette& palette : db.GetDataByType<ProtoColorPalette>()) {
    // The asset is loaded last, only for records that fit, and a record whose asset does not load
    // is left out.
    if (palette.ValidTargets & targetOf(zone) && palette.SubType == subType &&
        engine::load<BuildingColorPalette>(palette.PaletteAssetPath))
      fitting.push_back(palette.id);
  }
  return fitting;
}

base::OptText GetRandomPaletteByType(const IProtoDatabase& db, ZoneType zone, int32_t subType) {
  const std::vector<std::string> fitting = GetPalettesForBuilding(db, zone, subType);
  if (fitting.empty()) return std::nullopt;
  return fitting[static_cast<size_t>(base::chance().between(0, static_cast<int32_t>(fitting.size())))];
}

}  // namespace game

CITY_TABLE_OF(game, BuildingColor, field<&T::Color>("Color"), field<&T::Type>("Type"));

CITY_TABLE_OF(game, BuildingColorPalette, field<&T::Colors>("Colors"));
