#include "game/transactions/actions/late_building.h"

#include <map>
#include <numeric>

#include "base/text/number.h"
#include "game/transactions/actions/buildings.h"

namespace game {

namespace {

std::string idOf(const TilePtr& tileData) { return tileData ? tileData->Id.value_or("") : ""; }
// The building whose first tile this is; empty for plots, and for the other tiles of large buildings.
std::string buildingOn(const TilePtr& tileData) {
  const bool isNone = !tileData || tileData->Offset != TileReference::O || tileData->IsEmptyPlot();
  return isNone ? "" : idOf(tileData);
}

// The same house, not only one of its kind: it keeps its seed for ever.
bool isSame(const TilePtr& a, const TilePtr& b) {
  if (idOf(a) != idOf(b)) return false;
  return !a || !b || (a->Offset == b->Offset && (buildingOn(a).empty() || a->Seed == b->Seed));
}

// What the player has changed about a building, on top of what has become of it since. What another device has changed
// stays, such as its paint: this device may only have chosen a random one.
std::shared_ptr<TileData> mergeChanges(const TileData& now, const TileData& over, const TileData& data) {
  const auto tileData = data.Clone();
  for (const base::Record::Member& field : base::recordOf<TileData>().members) {
    const base::Type& type = field.entry->type();
    if (!type.equal(field.value(&now), field.value(&over))) type.assign(field.value(tileData.get()), field.value(&now));
  }
  if (data.Rotation != over.Rotation) tileData->Rotation = data.Rotation;
  if (data.ConstructionTime != over.ConstructionTime) tileData->ConstructionTime = data.ConstructionTime;
  const auto add = [&](auto field) {
    tileData.get()->*field =
        std::max(base::saturated<int32_t>(static_cast<double>(now.*field) + data.*field - over.*field), 0);
  };
  add(&TileData::Xp);
  add(&TileData::Population);
  return tileData;
}

class Plan {
 public:
  Plan(Turn& turn, const CityData& cityData, std::vector<ModifyCityAction> changes)
      : turn_(turn), planned_(std::move(changes)) {
    for (const ModifyCityAction& change : planned_) currentTiles_.push_back(TileDataAt(cityData, change.Coord().index));
    droppedGroups_.assign(planned_.size(), false);
    findSources();
    findGroups();
  }

  // How many landmarks, which are won and not bought, will stand beyond the number that the player owns.
  int32_t excessCount() const {
    int32_t total = 0;
    for (const auto& [id, count] : excess()) total += count;
    return total;
  }

  void dropWhatHasChanged() {
    for (size_t i = 0; i < planned_.size(); ++i) {
      if (isSame(currentTiles_[i], planned_[i].Over)) continue;
      // The building that a new one was meant to replace is gone by now.
      if (currentTiles_[i] && currentTiles_[i]->IsEmptyPlot() && !sources_[i] && !isMoved_[i])
        planned_[i].Over = currentTiles_[i];
      else
        droppedGroups_[groupOf(i)] = true;
    }
  }

  // A landmark that was placed on another device meanwhile must not stand twice.
  void dropWhatIsNotOwned(int32_t allowedExcess) {
    auto tooMany = excess();
    int32_t left = excessCount() - allowedExcess;
    for (size_t i = planned_.size(); i-- > 0 && left > 0;) {
      const auto kind = tooMany.find(buildingOn(planned_[i].Data));
      if (isDropped(i) || sources_[i] || kind == tooMany.end() || kind->second-- <= 0) continue;
      droppedGroups_[groupOf(i)] = true;
      --left;
    }
  }

  std::vector<ModifyCityAction> remainingChanges() const {
    std::vector<ModifyCityAction> changes;
    for (size_t i = 0; i < planned_.size(); ++i) {
      if (isDropped(i)) continue;
      changes.push_back(planned_[i]);
      if (const auto from = sources_[i])
        changes.back().Data = mergeChanges(*currentTiles_[*from], *planned_[*from].Over, *planned_[i].Data);
    }
    return changes;
  }

 private:
  // Where each building stood before. New ones have stood nowhere.
  void findSources() {
    isMoved_.assign(planned_.size(), false);
    std::multimap<std::pair<std::string, int32_t>, size_t> before;  // by id and seed
    for (size_t i = 0; i < planned_.size(); ++i) {
      if (const std::string id = buildingOn(planned_[i].Over); !id.empty())
        before.emplace(std::pair(id, planned_[i].Over->Seed), i);
    }
    for (size_t i = 0; i < planned_.size(); ++i) {
      sources_.emplace_back();
      const std::string id = buildingOn(planned_[i].Data);
      if (id.empty()) continue;
      for (auto [it, end] = before.equal_range({id, planned_[i].Data->Seed}); it != end; ++it) {
        if (sources_[i] != i) sources_[i] = it->second;
      }
      if (sources_[i]) isMoved_[*sources_[i]] = true;
    }
  }

  // Changes that are made together or not at all: both ends of a move, and the tiles of a large building.
  void findGroups() {
    groups_.resize(planned_.size());
    std::iota(groups_.begin(), groups_.end(), size_t{0});
    const auto join = [&](size_t a, size_t b) { groups_[groupOf(a)] = groupOf(b); };
    for (size_t i = 0; i < planned_.size(); ++i) {
      if (sources_[i]) join(i, *sources_[i]);
    }
    std::map<int32_t, size_t> places;
    for (size_t i = 0; i < planned_.size(); ++i) places[planned_[i].Coord().index] = i;
    for (size_t i = 0; i < planned_.size(); ++i) {
      for (const auto& tileData : {planned_[i].Over, TilePtr(planned_[i].Data)}) {
        const auto part = static_cast<int32_t>(tileData ? tileData->Offset : TileReference::O);
        if (part == 0) continue;
        const auto next = places.find((planned_[i].Coord() + TileCoordinates(-(part & 1), -(part >> 1))).index);
        if (next != places.end()) join(i, next->second);
      }
    }
  }

  size_t groupOf(size_t change) const {
    while (groups_[change] != change) change = groups_[change] = groups_[groups_[change]];
    return change;
  }
  bool isDropped(size_t change) const { return droppedGroups_[groupOf(change)]; }

  // Landmarks that will stand beyond the number that the player owns.
  std::map<std::string, int32_t> excess() const {
    std::map<std::string, int32_t> counts;
    for (size_t i = 0; i < planned_.size(); ++i) {
      if (isDropped(i)) continue;
      if (const std::string id = buildingOn(planned_[i].Data); !id.empty()) ++counts[id];
      if (const std::string id = buildingOn(planned_[i].Over); !id.empty()) --counts[id];
    }
    std::erase_if(counts, [&](const auto& entry) { return !BelongsInStorage(turn_.ProtoDB, entry.first); });
    for (auto& [id, count] : counts) {
      for (const auto& [cityId, city] : turn_.Blob.Cities) count += city->Placed.Items().valueOr(id, 0);
      count = std::max(count - turn_.Blob.GetStorageAmount(id), 0);
    }
    return counts;
  }

  Turn& turn_;
  std::vector<ModifyCityAction> planned_;
  std::vector<TilePtr> currentTiles_;
  std::vector<std::optional<size_t>> sources_;  // where the building stood before
  std::vector<bool> isMoved_;                   // what stood here is still in the plan
  mutable std::vector<size_t> groups_;          // leads to the change that stands for the group
  std::vector<bool> droppedGroups_;             // by the change that stands for the group
};

}  // namespace

std::vector<ModifyCityAction> FindPossibleChanges(Turn& turn, const CityData& cityData,
                                                  std::vector<ModifyCityAction>& planned) {
  if (!turn.WasAccepted()) {
    for (ModifyCityAction& change : planned) change.Over = TileDataAt(cityData, change.Coord().index);
    turn.RecordOrCheckLate(std::to_string(Plan(turn, cityData, planned).excessCount()));
    return planned;
  }
  Plan plan(turn, cityData, planned);
  int32_t allowed = 0;
  base::parse(turn.Found(), allowed);
  plan.dropWhatHasChanged();
  plan.dropWhatIsNotOwned(allowed);
  return plan.remainingChanges();
}

}  // namespace game
