// Promised names for the definitions.
#pragma once

#include <set>
#include <string_view>

#include "game/data/definitions/experiment_overrides.h"
#include "game/data/definitions/field_access.h"
#include "game/data/expressions/expression.h"
#include "game/data/progress/chest_loot_table_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/quest.h"
#include "game/data/records/zone_buildings.h"
#include "sdk/services/track/calls.h"
#include "sdk/services/track/tracker.h"

namespace game::forms {

namespace ProtoExpressionExtensions = game;  // `EvaluateOrDefault` and `IsNullOrEmpty`

struct DailyTaskHelper : game::DailyTaskHelper {
  // A missing id equals an empty one.
  static bool CompareIds(const base::OptText& a, const base::OptText& b) { return a.value_or("") == b.value_or(""); }
};

// Remembers which buildings were requested, and those that they refer to. Copies nothing.
class FilledBuildings {
 public:
  // This class has to stay above the `ProtoBuilding` of this namespace, as the plain name would
  // otherwise mean that one. A record whose id differs from the requested one is returned, but
  // neither marked nor followed.
  const ProtoBuilding& Find(const IProtoDatabase& db, std::string_view id) {
    const ProtoBuilding& building = ProtoBuilding::Find(db, id);
    if (building.id == id) FillDefaults(db, building);
    return building;
  }
  void FillDefaults(const IProtoDatabase& db, const ProtoBuilding& data) {
    // Marking a building before following its reference is what ends loops. If A refers to B and B
    // to A, A is marked, then B, and the second visit to A stops because it is already in the set.
    if (filled_.insert(&data).second && !data.Reference.empty()) Find(db, data.Reference);
  }
  bool filled(const ProtoBuilding& data) const { return filled_.contains(&data); }

 private:
  // Buildings are told apart by address, so the records must stay where they are while this object
  // is in use.
  std::set<const ProtoBuilding*> filled_;
};

struct OriginalValue : ExperimentOverrides::OriginalValue {
  // Writes the kept value back to its path in the object, which must still exist.
  void Restore() const { GeneratedSerializerOverrides::OverrideValue(*Obj, Path, Value); }
};
// What `ExperimentOverrides::ValidationFailed` tells.
struct OverrideEventArgs {
  const ProtoDataOverride& Override;
  // Not explicit, so an override can be passed where these arguments are expected. Only a
  // reference is kept, so the override must live longer.
  OverrideEventArgs(const ProtoDataOverride& failed) : Override(failed) {}
};

// Chooses the building that fills land of a zone, among those that the caller passes.
struct ProtoBuilding : game::ProtoBuilding {
  using Buildings = Records<game::ProtoBuilding>;
  using Chosen = const game::ProtoBuilding*;
  // The base type is written with its namespace throughout, as the plain name means this struct
  // here. The three methods below are this search with a fixed type and level 0.
  static Chosen GetCake2(const IProtoDatabase& db, ZoneType type, int32_t level, Buildings buildings) {
    return ZoneBuildings{db, std::move(buildings)}.First(type, level);
  }
  static Chosen GetCakeEmpty(const IProtoDatabase& db, Buildings buildings) {
    return GetCake2(db, ZoneType::EMPTY, 0, std::move(buildings));
  }
  static Chosen GetCakeHole(const IProtoDatabase& db, Buildings buildings) {
    return GetCake2(db, ZoneType::HOLE, 0, std::move(buildings));
  }
  static Chosen GetCakeRoads(const IProtoDatabase& db, Buildings buildings) {
    return GetCake2(db, ZoneType::ROAD, 0, std::move(buildings));
  }
  static Chosen GetCakeRandom(const IProtoDatabase& db, ZoneType type, int32_t density, int32_t rnd, bool onlyCommons,
                              Buildings buildings) {
    return ZoneBuildings{db, std::move(buildings)}.Random(type, density, rnd, onlyCommons);
  }
  // Without a density the first number is `rnd`: a call with 7 there means density 0 and `rnd` 7.
  static Chosen GetCakeRandom(const IProtoDatabase& db, ZoneType type, int32_t rnd, bool onlyCommons,
                              Buildings buildings) {
    return GetCakeRandom(db, type, 0, rnd, onlyCommons, std::move(buildings));
  }
};

struct ChestLootTableHelper : game::ChestLootTableHelper {
  static void ProtoExpressionInit(FunctionTable&) {}  // chests add no functions
};

struct ProtoTrackStatTaxonomy : game::ProtoTrackStatTaxonomy {
  // The levels are passed by position, so their order has to match the fields of
  // `sdk::track::Taxonomy`.
  sdk::track::Taxonomy ToTaxonomy() const { return {Kingdom, Phylum, Class, Family, Genus}; }
};
struct ProtoTrackStatCount : game::ProtoTrackStatCount {
  void Track(sdk::track::Tracker& trackService) const {
    // A count without a taxonomy is sent with a default one instead of being skipped.
    const ProtoTrackStatTaxonomy levels{Taxonomy.value_or(game::ProtoTrackStatTaxonomy())};
    // An empty attribute is sent as a missing one, not as empty text.
    trackService.Log(sdk::track::Count{.Counter = Counter,
                                       .Value = Value,
                                       .Levels = levels.ToTaxonomy(),
                                       .Attribute = Attribute.empty() ? std::nullopt : base::OptText(Attribute)});
  }
};

}  // namespace game::forms
