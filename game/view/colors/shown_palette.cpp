/*
 * Finds the palette id in which a tile is shown: its own if it has one, otherwise the first
 * palette for the building's zone that the plan's IsDefaultPalette accepts.
 */
#include "game/view/colors/shown_palette.h"

#include <algorithm>

#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/view/colors/color_palette.h"

namespace game {

std::string ShownPaletteId(const IProtoDatabase& db, const BoardTiles& board, const BuildModeModel& plan,
                           TileCoordinates tile) {
  const TilePtr currentTile = board.Get(tile);
  // Past this test, an existing tile has a non-empty PaletteId, so the dereference holds. A
  // missing tile gives "".
  if (!currentTile || !currentTile->PaletteId.value_or("").empty()) return currentTile ? *currentTile->PaletteId : "";
  const ProtoBuilding& building = currentTile->Building(db);
  const auto& isDefault = plan.IsDefaultPalette;
  if (!building.ZoneData || !isDefault) return "";
  const auto palettes = GetPalettesForBuilding(db, building.ZoneData->Type, building.ZoneData->SubType);
  const auto found = std::ranges::find_if(palettes, [&](const std::string& id) { return isDefault(tile, id); });
  return found == palettes.end() ? "" : *found;
}

}  // namespace game
