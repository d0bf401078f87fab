// The tiles of the city on show and all that follows from them: which are roads, homes, sources of happiness, what each
// adds to the city's score. Others read these tables instead of walking the tiles.
#pragma once

#include "base/data/event.h"
#include "game/city/board/tile_getter.h"
#include "game/data/records/city.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/zones.h"
#include "game/data/save/city_data.h"

namespace game {

struct ProtoBuilding;

class BoardTiles : public ITileGetter {
 public:
  using Tiles = ObservableDictionary<int32_t, TilePtr>;

  explicit BoardTiles(const IProtoDatabase& db) : db_(db) {}

  using ITileGetter::Get;
  TilePtr Get(int32_t index) const override;
  TilePtr GetWithOffsets(TileCoordinates tile) const;  // where the building begins that covers the tile
  TileCoordinates GetOriginTile(
      TileCoordinates tile) const;  // the same place; for a broken building the last part found

  // Read at every step of every trip.
  bool IsRoad(int32_t index) const { return zoneAt(index) == static_cast<uint8_t>(ZoneType::ROAD); }
  bool IsRoad(TileCoordinates tile) const { return IsRoad(tile.index); }
  bool Has(int32_t index) const { return zoneAt(index) != kNoTile; }
  ZoneType ZoneAt(int32_t index) const { return static_cast<ZoneType>(zoneAt(index)); }  // of a tile that is there

  // ---- by what stands there ----
  TileSet roads, empty;
  TileSet happinessSources, blightSources, happinessTargets, carSources;
  TileSet constructing;
  TileSet outingTargets, outingSources;
  const std::vector<int32_t>& OutingTargets() const { return sorted(outingTargets, outingTargetsList_); }
  const std::vector<int32_t>& OutingSources() const { return sorted(outingSources, outingSourcesList_); }
  bool AnyConstructing() const { return !constructing.empty(); }
  bool AnyBuildings() const;

  const TileSet* GetTilesById(std::string_view id) const { return counts_.find(id); }  // where such buildings begin
  int32_t GetExactZoneCount(std::string_view id) const;
  int32_t GetZoneCount(ZoneType type) const;
  TileSet GetTilesByType(ZoneType type) const;
  int32_t GetBuildingCount() const { return buildings_; }
  TileSet GetDeliveryTargets(int32_t targetTags) const;
  static std::string GetDeliveryTargetName(int32_t targetTags);  // a text key

  Observable<int32_t> cityScoreBuildingTotal;

  base::Event<TileCoordinates> OnChanged;  // this tile looks different now
  base::Event<> TilesChanged;              // all that follows from a change is done
  void NotifyNeighborhoodChanged(TileCoordinates tile, int32_t radius) const;

  // ---- for the systems that follow the board, in the order in which it raises them ----
  base::Event<> Forgotten;                  // every tile is counted anew
  base::Event<TileCoordinates> PlotFilled;  // open land no longer
  // Another building, or the same one in another state; not one that was only painted or turned. Either may be none.
  base::Event<TileCoordinates, const TileData*, const TileData*> BuildingReplaced;
  base::Event<TileCoordinates, bool, bool> ParkCounted;  // is it a park for critters, and has it one?
  base::Event<> RoadsChanged;
  base::Event<bool> EconomyChanged;  // false: only who lives there

  const Tiles* data() const { return city_ ? &city_->TileDict : nullptr; }

 protected:
  // Counts every tile anew.
  void follow(std::shared_ptr<CityData> city);
  void unfollow();
  virtual void tellScore(std::string phylum, std::string buildingClass, int32_t change) = 0;

  const IProtoDatabase& db_;
  int32_t peopleTotal_ = 0;

 private:
  static const std::vector<int32_t>& sorted(const TileSet& set, std::optional<std::vector<int32_t>>& list);
  void onTileChanged(const Tiles::ModifiedEventArgs& change);
  void tileChanged(int32_t index, const TileData* before, const TileData* now);
  void updateCounts(int32_t index, const TileData& tile, bool initialLoad);
  void countScore(int32_t index, const TileData& tile, const ProtoBuilding& building, bool initialLoad);
  void countPeople(int32_t index, const TileData* tile);
  void countTargets(int32_t index, const ProtoBuilding& building);

  static constexpr uint8_t kNoTile = 0xFF;
  static constexpr size_t kTiles = size_t{TileCoordinates::maxSize} * TileCoordinates::maxSize;
  uint8_t zoneAt(int32_t index) const {
    const auto place = static_cast<size_t>(index);
    return place < zones_.size() ? zones_[place] : kNoTile;
  }

  std::vector<uint8_t> zones_ = std::vector<uint8_t>(kTiles, kNoTile);  // by packed index
  int32_t buildings_ = 0;
  std::shared_ptr<CityData> city_;
  base::Subscription tilesSubscription_;
  base::OrderedMap<std::string, TileSet> counts_;
  std::unordered_map<int32_t, std::string> countedAs_;
  std::unordered_map<int32_t, int32_t> cityScore_;
  int32_t scoreTotal_ = 0;
  std::unordered_map<int32_t, int32_t> people_;  // of finished buildings, where there are any
  base::OrderedMap<RoutingTag, TileSet> routingTargets_;
  mutable std::optional<std::vector<int32_t>> outingTargetsList_, outingSourcesList_;
};

}  // namespace game
