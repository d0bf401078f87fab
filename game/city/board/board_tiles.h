// The tiles of the current city and everything derived from them: which are roads, homes or sources of happiness, and
// what each adds to the city's score. Other systems read these tables instead of iterating over the tiles.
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
  TilePtr GetWithOffsets(TileCoordinates tile) const;  // the first tile of the building that covers this tile
  // The coordinates of that first tile; for a broken building, of the last part found.
  TileCoordinates GetOriginTile(TileCoordinates tile) const;

  // Fast, as every step of every trip calls it.
  bool IsRoad(int32_t index) const { return zoneAt(index) == static_cast<uint8_t>(ZoneType::ROAD); }
  bool IsRoad(TileCoordinates tile) const { return IsRoad(tile.index); }
  bool Has(int32_t index) const { return zoneAt(index) != kNoTile; }
  ZoneType ZoneAt(int32_t index) const { return static_cast<ZoneType>(zoneAt(index)); }  // only for existing tiles

  // ---- tiles by use ----
  TileSet roads, empty;
  TileSet happinessSources, blightSources, happinessTargets, carSources;
  TileSet constructing;
  TileSet outingTargets, outingSources;  // changed by the board; those who choose one read the sorted lists
  const std::vector<int32_t>& OutingTargets() const { return sorted(outingTargets, outingTargetsList_); }
  const std::vector<int32_t>& OutingSources() const { return sorted(outingSources, outingSourcesList_); }
  bool AnyConstructing() const { return !constructing.empty(); }
  bool AnyBuildings() const;

  // The first tile of a building of that kind; null if there is none.
  std::optional<TileCoordinates> TryFindBuilding(std::string_view id) const;
  std::optional<TileCoordinates> TryFindBuildingByZoneType(int32_t zoneBits) const;
  const TileSet* GetTilesById(std::string_view id) const { return tilesById_.find(id); }  // their first tiles
  int32_t GetExactZoneCount(std::string_view id) const;
  int32_t GetZoneCount(ZoneType type) const;
  TileSet GetTilesByType(ZoneType type) const;
  int32_t GetBuildingCount() const { return buildingCount_; }
  int32_t People() const { return people_; }  // in finished buildings
  TileSet GetDeliveryTargets(int32_t targetTags) const;
  static std::string GetDeliveryTargetName(int32_t targetTags);  // a text key

  Observable<int32_t> cityScoreBuildingTotal;

  base::Event<TileCoordinates> OnChanged;  // the tile's look has changed
  base::Event<> TilesChanged;              // raised after everything derived was updated
  void NotifyNeighborhoodChanged(TileCoordinates tile, int32_t radius) const;

  // ---- for the systems that depend on the board, in the order in which they are raised ----
  base::Event<> TilesReset;                 // all tiles are counted again
  base::Event<TileCoordinates> PlotFilled;  // the tile is no longer open land
  // A different building, or the same one in another state, but not when only its colour or rotation has changed.
  // Either pointer may be null.
  base::Event<TileCoordinates, const TileData*, const TileData*> BuildingReplaced;
  base::Event<TileCoordinates, bool, bool> ParkCounted;  // whether it is a park for critters, and whether it has one
  base::Event<> RoadsChanged;
  base::Event<bool> EconomyChanged;  // false: only the residents have changed

  const Tiles* AllTiles() const { return city_ ? &city_->TileDict : nullptr; }

 protected:
  // Counts all tiles of the city.
  void follow(std::shared_ptr<CityData> city);
  void unfollow();
  virtual void reportScore(std::string phylum, std::string buildingClass, int32_t change) = 0;

 private:
  static const std::vector<int32_t>& sorted(const TileSet& set, std::optional<std::vector<int32_t>>& list);
  void onTileChanged(const Tiles::ModifiedEventArgs& change);
  void applyTileChange(int32_t index, const TileData* before, const TileData* now);
  enum class Cause : uint8_t { Load, Change };
  void updateCounts(int32_t index, const TileData& tile, Cause cause);
  void countScore(int32_t index, const TileData& tile, const ProtoBuilding& building, Cause cause);
  void countPeople(int32_t index, const TileData* tile);
  void countTargets(int32_t index, const ProtoBuilding& building);

  static constexpr uint8_t kNoTile = 0xFF;
  static constexpr size_t kTileCount = size_t{TileCoordinates::maxSize} * TileCoordinates::maxSize;
  uint8_t zoneAt(int32_t index) const {
    const auto slot = static_cast<size_t>(index);
    return slot < zones_.size() ? zones_[slot] : kNoTile;
  }

  const IProtoDatabase& db_;
  std::vector<uint8_t> zones_ = std::vector<uint8_t>(kTileCount, kNoTile);  // by packed index
  int32_t buildingCount_ = 0, people_ = 0;
  std::shared_ptr<CityData> city_;
  base::Subscription tilesSubscription_;
  base::OrderedMap<std::string, TileSet> tilesById_;
  std::unordered_map<int32_t, std::string> countedIds_;
  std::unordered_map<int32_t, int32_t> scoreByTile_;
  int32_t scoreTotal_ = 0;
  std::unordered_map<int32_t, int32_t> peopleByTile_;  // finished buildings with residents only
  base::OrderedMap<RoutingTag, TileSet> routingTargets_;
  mutable std::optional<std::vector<int32_t>> outingTargetsList_, outingSourcesList_;
};

}  // namespace game
