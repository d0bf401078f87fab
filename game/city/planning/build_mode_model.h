// A plan over the city while the player edits it. This class shows the city as if the plan were carried out; nothing is
// built before it is applied (applying.cpp).
//
// The tool in the player's hand, and changes that need no plan, are subjects of their own, in its base classes.
#pragma once

#include "game/city/planning/building_changes.h"
#include "game/city/planning/tool_selection.h"

namespace game {

class BuildModeModel final : public ITileGetter, public BuildingChanges, public ToolSelection {
 public:
  using BuildingChanges::BuildingChanges;

  // ---- the city with the plan ----
  TilePtr GetInternal(int32_t tileIndex) const;  // the tile itself, even if it is not the building's first
  using ITileGetter::Get;
  TilePtr Get(int32_t tileIndex) const override;  // first tile of the building that covers this one
  bool AnyChanges(TileCoordinates tile) const { return changes_.contains(tile.index); }
  bool AnyPlanningChanges() const;  // true if the plan differs from the board
  // The same for subscribers, except that `Erase` and `Revert` do not update it. If these count, too, ask
  // `AnyPlanningChanges` at `TilesChanged`.
  Observable<bool> AnyPlanning;
  static bool AreTilesEqual(const TileData& planned, const TileData* onBoard);

  int32_t GetPlanningCost() const;  // in coins; negative if the player gets money back
  int32_t GetPlanningCount(const base::OptText& id = {}) const;
  int32_t GetExactZoneCount(std::string_view id) const;
  int32_t GetZoneCount(ZoneType type) const;
  bool WouldStompTiles() const;  // true if it would replace something; for external callers

  // ---- planning ----
  // `tile` becomes the building's first tile. A negative rotation turns it towards a road.
  void Set(TileCoordinates tile, std::shared_ptr<TileData> building);
  // Removes the whole building that covers the tile. With effects it leaves empty ground; without, a hole, so that the
  // building can be moved.
  void Erase(TileCoordinates tile, bool doVfx = true);
  void Revert(TileCoordinates tile, bool doVfx = true);  // drops the plan for this tile
  void ClearPlanning();
  // A copy of the plan for undo.
  using Changes = base::OrderedMap<int32_t, TilePtr>;
  const Changes& Planned() const { return changes_; }
  void Restore(Changes changes);

  // ---- applying the plan ----
  struct HowToApply {
    // When the buildings are finished. Each of these overrides the one below it; without any, construction takes time.
    bool preserveConstruction = false;  // as planned
    bool preBuilt = false;              // at once
    bool constructionComplete = false;  // at once, but they wait to be unwrapped
    bool skipEqualityCheck = false;     // also commit unchanged tiles
  };
  // `callback` is called afterwards, or at once if the plan changes nothing.
  void ApplyPlanning(Done callback, const HowToApply& options);
  void ApplyPlanning(Done callback) { ApplyPlanning(std::move(callback), HowToApply()); }
  std::function<base::OptText(ZoneType zone, int32_t subType)> RandomPalette;  // for new buildings

  std::optional<TileSet> EnabledTiles;  // a lesson limits touches and tools to these tiles

  base::Event<TileCoordinates, int32_t> OnChanged;  // a tile near a change, and its distance
  base::Event<> TilesChanged;
  base::Event<TileCoordinates, bool> Demolish;  // the tile is cleared; true: the building was worth nothing

 private:
  struct Part {
    TileCoordinates tile;
    TileReference part;
  };
  std::vector<Part> partsOf(TileCoordinates origin, const TileData& building) const;
  TileCoordinates plannedOriginOf(TileCoordinates tile) const;
  int32_t rotationToRoad(TileCoordinates tile) const;
  int32_t costOf(const TileData* before, const TileData* after) const;
  std::shared_ptr<TileData> makePlot(const ProtoBuilding* kind, int32_t tileIndex) const;
  void notify(TileCoordinates tile) const;

  std::shared_ptr<TileData> prepareTile(int32_t tileIndex, const TileData& planned,
                                        base::OrderedMap<std::string, int32_t>& newDecorations,
                                        const base::OffsetDate& now, int32_t& siteCount,
                                        const HowToApply& options) const;
  void announce(TileCoordinates tile, const TileData& building) const;

  Changes changes_;
};

}  // namespace game
