/*
 * Loads, stores and copies one tile of a city. Serialize leaves out values that the constructor
 * fills in by itself, such as rotation 0, which keeps saves short; a default changed on one side
 * must change on the other. The id leads to the building's record, from which the zone is looked
 * up once and then kept.
 */
#include "game/data/save/tile_data.h"

#include "base/text/text.h"
#include "game/data/records/building.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/save_values.h"
#include "sdk/core/json.h"

namespace game {
namespace {

// The first homes had other ids.
base::OptText currentId(base::OptText id) {
  // A tile stored without an id is an empty plot, which is how Serialize writes one.
  if (!id || id->empty()) return TileData::kEmptyPlotId;
  if (!id->starts_with("BuildingHome_")) return id;
  // "BuildingHome_A" becomes "BuildingHomeBasic_A". The new id lacks the old prefix, so it passes
  // unchanged when loaded again.
  return base::replaceAll(*id, "BuildingHome_", "BuildingHomeBasic_");
}

}  // namespace

// An offset name that is unknown or absent falls back to TileReference::O.
TileData::TileData(const base::Value& json)
    : Offset(
          base::parseName<TileReference>(SaveValues::ExtractString(json, "o").value_or("")).value_or(TileReference::O)),
      ConstructionTime(SaveValues::ExtractDateTimeOffset(json, "c").value_or(base::OffsetDate())),
      Id(currentId(SaveValues::ExtractString(json, "n"))),
      Rotation(SaveValues::ExtractInt(json, "r").value_or(0)),
      Seed(SaveValues::ExtractInt(json, "s").value_or(0)),
      PaletteId(SaveValues::ExtractString(json, "p")),
      CritterId(SaveValues::ExtractString(json, "cr")),
      Xp(SaveValues::ExtractInt(json, "x").value_or(0)),
      Population(SaveValues::ExtractInt(json, "u").value_or(0)) {}

void TileData::Serialize(sdk::JsonObject& out) const {
  // A new member that is stored raises `PlayerBlob::kVersion`, and has a row in the table below: otherwise a building
  // would lose it when it moves.
  const auto& [offset, siteEnd, id, rotation, seed, palette, critter, xp, population, moved, rebuild, bonus, zoneType] =
      *this;
  if (offset != TileReference::O) out.Member("o", base::nameOf(offset));
  // The seed of an empty plot is dropped together with its id and loads as 0.
  if (!IsEmptyPlot()) {
    out.Member("n", id);
    out.Member("s", seed);
  }
  if (rotation != 0) out.Member("r", rotation);
  if (!siteEnd.isNone()) out.Member("c", DateText(siteEnd));
  if (palette && !palette->empty()) out.Member("p", palette);
  if (critter && !critter->empty()) out.Member("cr", critter);
  if (xp > 0) out.Member("x", xp);
  if (population > 0) out.Member("u", population);
}

// The three flags describe the original tile and are not stored, so a copy starts without them.
std::shared_ptr<TileData> TileData::Clone() const {
  auto clone = std::make_shared<TileData>(*this);
  clone->Moved = clone->Rebuild = clone->Bonus = false;
  return clone;
}

const ProtoBuilding& TileData::Building(const IProtoDatabase& db) const {
  return ProtoBuilding::Find(db, Id.value_or(""));
}

// The first answer is kept in zoneType_; a later call uses neither `db` nor a changed Id.
game::ZoneType TileData::ZoneType(const IProtoDatabase& db) const {
  if (!zoneType_) {
    const std::string id = Id.value_or("");
    // An empty plot takes its zone from its own record. Other ids go through a lookup whose result
    // may be null, which ends as FROSTING below.
    const auto* building = id.empty() || IsEmptyPlot() ? &Building(db) : db.GetDataByTypeAndId<ProtoBuilding>(id);
    // A building that only newer content has must not look like a free plot.
    zoneType_ = building && building->ZoneData ? building->ZoneData->Type : game::ZoneType::FROSTING;
  }
  return *zoneType_;
}

// Bit r of `neighbors` allows rotation r, and a value below 1 allows all four. With neighbors 5
// (binary 101), rand 6 gives rotation 2, whose bit is set, but rand 5 gives 1, whose bit is not,
// so the result is -1. `rand` must not be negative, because % keeps the sign and the shift would
// be invalid.
int32_t TileData::PickRotation(int32_t neighbors, int32_t rand) {
  const int32_t rotation = rand % 4;
  return neighbors < 1 || (neighbors >> rotation & 1) ? rotation : -1;
}

}  // namespace game

// The rows cover the same nine members that Serialize writes. Moved, Rebuild, Bonus and the kept
// zone have none.
CITY_TABLE(TileData, field<&T::Offset>("Offset").wire(4), field<&T::ConstructionTime>("ConstructionTime").wire(5),
           field<&T::Id>("Id").wire(9), field<&T::Rotation>("Rotation").wire(10), field<&T::Seed>("Seed").wire(11),
           field<&T::PaletteId>("PaletteId").wire(12), field<&T::CritterId>("CritterId").wire(20),
           field<&T::Xp>("Xp").wire(21), field<&T::Population>("Population").wire(22));
