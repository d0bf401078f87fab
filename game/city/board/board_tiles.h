// The tiles of the current city and everything derived from them: which are roads, homes or sources of happiness, and
// what each adds to the city's score. Other systems read these tables instead of iterating over the tiles.
#pragma once

#include "base/data/event.h"
#include "game/city/board/current_city.h"
#include "game/city/board/gameboard_random.h"
#include "game/city/board/tile_getter.h"
#include "game/data/records/zones.h"

namespace game {

struct ProtoBuilding;

class BoardTiles : public ITileGetter {
 public:
  using Tiles = ObservableDictionary<int32_t, TilePtr>;

  BoardTiles(const IProtoDatabase& db, const CurrentCity& current) : db_(db), current_(current) {}

  using ITileGetter::Get;
  TilePtr Get(int32_t tileIndex) const override;
  const ProtoBuilding& BuildingAt(TileCoordinates tile) const;  // that of an empty plot outside the city
  TilePtr GetWithOffsets(TileCoordinates tile) const;           // the first tile of the building that covers this tile
  // The coordinates of that first tile; for a broken building, of the last part found.
  TileCoordinates GetOriginTile(TileCoordinates tile) const;

  // Fast, as every step of every trip calls it.
  bool IsRoad(int32_t tileIndex) const { return zoneCodeAt(tileIndex) == static_cast<uint8_t>(ZoneType::ROAD); }
  bool IsRoad(TileCoordinates tile) const { return IsRoad(tile.index); }
  bool Has(int32_t tileIndex) const { return zoneCodeAt(tileIndex) != kNoTile; }
  // Only for existing tiles.
  ZoneType ZoneAt(int32_t tileIndex) const { return static_cast<ZoneType>(zoneCodeAt(tileIndex)); }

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

  // Random numbers by tile, the same on each run; without an argument, for buildings that are not on the board.
  GameboardRandom GetRNG(int32_t tileIndex) const;
  GameboardRandom GetRNG(const TileData& building) const;  // by building, independent of its place
  static GameboardRandom GetRNG();

  Observable<int32_t> cityScoreBuildingTotal;
  base::Event<const ProtoBuilding&, int32_t> BuildingScored;  // the city's score has changed by that much

  base::Event<TileCoordinates> OnChanged;  // the tile's look has changed
  base::Event<> TilesChanged;              // raised after everything derived was updated
  void NotifyNeighborhoodChanged(TileCoordinates tile, int32_t radius) const;

  // ---- for the systems that depend on the board, in the order in which they are raised ----
  base::Event<> TilesReset;                              // all tiles are counted again
  base::Event<TileCoordinates> PlotFilled;               // the tile is no longer open land
  base::Event<TileCoordinates, bool, bool> ParkCounted;  // whether it is a park for critters, and whether it has one
  // A different building, or the same one in another state, but not when only its colour or rotation has changed.
  // Either pointer may be null.
  base::Event<TileCoordinates, const TileData*, const TileData*> BuildingReplaced;
  base::Event<> RoadsChanged;
  enum class EconomyChange : uint8_t { Rates, OnlyResidents };
  base::Event<EconomyChange> EconomyChanged;

  const Tiles* AllTiles() const { return current_.City() ? &current_.City()->TileDict : nullptr; }

 protected:
  void follow();    // counts all tiles of the current city
  void unfollow();  // call while it is still the current one

 private:
  static const std::vector<int32_t>& sorted(const TileSet& set, std::optional<std::vector<int32_t>>& list);
  void onTileChanged(const Tiles::ModifiedEventArgs& change);
  void applyTileChange(int32_t tileIndex, const TileData* before, const TileData* now);
  enum class Cause : uint8_t { Load, Change };
  void updateCounts(int32_t tileIndex, const TileData& tileData, Cause cause);
  void countScore(int32_t tileIndex, const TileData& tileData, const ProtoBuilding& building, Cause cause);
  void countPeople(int32_t tileIndex, const TileData* tileData);
  void countTargets(int32_t tileIndex, const ProtoBuilding& building);

  static constexpr uint8_t kNoTile = 0xFF;
  static constexpr size_t kTileCount = size_t{TileCoordinates::maxSize} * TileCoordinates::maxSize;
  uint8_t zoneCodeAt(int32_t tileIndex) const {
    const auto slot = static_cast<size_t>(tileIndex);
    return slot < zones_.size() ? zones_[slot] : kNoTile;
  }

  const IProtoDatabase& db_;
  const CurrentCity& current_;
  std::vector<uint8_t> zones_ = std::vector<uint8_t>(kTileCount, kNoTile);  // by packed index
  int32_t buildingCount_ = 0, people_ = 0;
  base::Subscription tilesSubscription_;
  base::OrderedMap<std::string, TileSet> tilesById_;
  std::unordered_map<int32_t, std::string> countedIds_;
  std::unordered_map<int32_t, int32_t> scoreByTile_;
  int32_t scoreTotal_ = 0;
  std::unordered_map<int32_t, int32_t> peopleByTile_;  // finished buildings with residents only
  base::OrderedMap<RoutingTag, TileSet> routingTargets_;
  mutable std::optional<std::vector<int32_t>> outingTargetsList_, outingSourcesList_;
  std::vector<int32_t> randomData_;
};

}  // namespace game
