/*
 * Looks up named tiles, steps through population milestones and describes the records of a city's
 * land. The milestone list may be in any order, as the next one is found by comparing and not by
 * position. The tables below give the fields their names and wire numbers.
 */
#include "game/data/records/city.h"

#include "game/data/records/building.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/i_proto_database.h"

std::optional<game::TileCoordinates> game::FindNamedTile(const IProtoDatabase& db, std::string_view id) {
  const auto* named = db.GetDataByTypeAndId<ProtoNamedCoordinate>(id);
  // An unknown id and a record without a coordinate look the same to the caller.
  if (!named || !named->TileCoordinate) return std::nullopt;
  return named->TileCoordinate->ToTileCoordinates();
}

// In a list that is sorted by population, this is the next entry.
const game::ProtoPopulationMilestoneData* game::ProtoPopulationMilestones::After(int32_t index) const {
  // A negative index has no successor either: After(-1) gives null, not the first milestone.
  if (index < 0 || index >= std::ssize(Milestones)) return nullptr;
  // The address breaks ties between equal populations by place in the list, so that none is
  // skipped or returned twice.
  const auto rankOf = [](const ProtoPopulationMilestoneData* one) { return std::pair(one->Population, one); };
  const ProtoPopulationMilestoneData *last = &Milestones[static_cast<size_t>(index)], *next = nullptr;
  for (const ProtoPopulationMilestoneData& one : Milestones) {
    // Keeps the lowest rank above the last one. With populations 50, 20, 50 and 80, index 1 leads
    // to index 0, then 2, then 3, then null.
    if (rankOf(&one) > rankOf(last) && (!next || rankOf(&one) < rankOf(next))) next = &one;
  }
  return next;
}

CITY_TABLE(ProtoStartingBuilding, field<&T::BuildingId>("BuildingId").wire(1).about(&kRefersTo<ProtoBuilding>),
           field<&T::Tile>("Tile").wire(2));

CITY_TABLE(ProtoSubdivision, field<&T::SubdivisionId>("SubdivisionId").wire(1),
           field<&T::UnlockAmount>("UnlockAmount").wire(2), field<&T::LandType>("LandType").wire(3),
           field<&T::Tiles>("Tiles").wire(4), field<&T::SignCoordinate>("SignCoordinate").wire(5),
           field<&T::BuildingAssetPath>("BuildingAssetPath").wire(7));

CITY_TABLE(ProtoCity, field<&T::Width>("Width").wire(1), field<&T::Height>("Height").wire(2),
           field<&T::StartingBuildings>("StartingBuildings").wire(3), field<&T::Subdivisions>("Subdivisions").wire(4));

CITY_TABLE(ProtoNamedCoordinate, field<&T::TileCoordinate>("TileCoordinate").wire(1));

// BuildingReward is marked as the id of a building, while LootPackReward is a plain string to this
// table.
CITY_TABLE(ProtoPopulationMilestoneData, field<&T::Population>("Population").wire(1), field<&T::LocId>("LocId").wire(2),
           field<&T::Icon>("Icon").wire(3), field<&T::LootPackReward>("LootPackReward").wire(10),
           field<&T::BuildingReward>("BuildingReward").wire(15).about(&kRefersTo<ProtoBuilding>),
           field<&T::GoldReward>("GoldReward").wire(16));

CITY_TABLE(ProtoPopulationMilestones, field<&T::Milestones>("Milestones").wire(1));
