// A plan over the city while the player edits it. This class shows the city as if the plan were carried out; nothing is
// built before it is applied.
//
// applying.cpp turns plans, merges and changes of single buildings into actions.
#pragma once

#include "game/city/board/gameboard_model.h"

namespace game {

enum class BuildModeType : int32_t { NONE, STORAGE, ROAD, ZONE, ERASE, UNDO, MERGE };

class BuildModeModel final : public ITileGetter {
 public:
  BuildModeModel(const CitySession& session, GameboardModel& board)
      : db_(session.ProtoDB), board_(board), session_(session) {}

  // ---- the city with the plan ----
  TilePtr GetInternal(int32_t index) const;  // the tile itself, even if it is not the building's first
  using ITileGetter::Get;
  TilePtr Get(int32_t index) const override;  // first tile of the building that covers this one
  bool AnyChanges(TileCoordinates tile) const { return changes_.contains(tile.index); }
  bool AnyPlanningChanges() const;  // true if the plan differs from the board
  static bool AreTilesEqual(const TileData& planned, const TileData* onBoard);

  int32_t GetPlanningCost() const;  // in coins; negative if the player gets money back
  int32_t GetPlanningCount(const base::OptText& id = {}) const;
  int32_t GetExactZoneCount(std::string_view id) const;
  int32_t GetZoneCount(ZoneType type) const;
  bool WouldStompTiles() const;

  // ---- planning ----
  // `tile` becomes the building's first tile. A negative rotation turns it towards a road.
  void Set(TileCoordinates tile, TilePtr building);
  // Removes the whole building that covers the tile. With effects it leaves empty ground; without, a hole, so that the
  // building can be moved.
  void Erase(TileCoordinates tile, bool doVfx);
  void Revert(TileCoordinates tile, bool doVfx);  // drops the plan for this tile
  void ClearPlanning();
  // A copy of the plan for undo.
  using Changes = base::OrderedMap<int32_t, TilePtr>;
  const Changes& Planned() const { return changes_; }
  void Restore(Changes changes);

  // ---- applying the plan ----
  using Done = std::function<void()>;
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
  void Merge(std::vector<int32_t> mergeTargets, Done callback);
  void ChangeBuildingPalette(TileCoordinates tile, const std::string& paletteId);
  void ChangeBuildingCritter(TileCoordinates tile, const std::string& critterId);
  void AddCritterXP(TileCoordinates tile, const std::string& critterId, bool updateCritterVisual);
  void UpgradeBuildingLevel(TileCoordinates tile);

  // Follows what is planned, not what is erased or taken back: for that, ask `AnyPlanningChanges` at `TilesChanged`.
  Observable<bool> AnyPlanning;
  Observable<bool> IsBuildPanel;
  Observable<BuildModeType> BuildMode;
  Observable<ZoneType> BuildZone{ZoneType::HOME};
  // The tool that a button requests; the build panel then switches to it.
  struct Target {
    BuildModeType mode = BuildModeType::NONE;
    ZoneType zone = ZoneType::EMPTY;
    friend bool operator==(const Target&, const Target&) = default;
  };
  Observable<std::optional<Target>> BuildModeTarget;
  // The building to hold next: one from the board, or a new one.
  struct Focus {
    TileCoordinates Coord;
    TilePtr Data;             // null if on the board
    std::string Effect = {};  // shown around it while it is held
  };
  std::optional<Focus> TargetBuilding;
  std::string LastTargetBuildingId;
  std::optional<TileSet> EnabledTiles;  // limits the player to these tiles, for tutorials

  // Where a dragged building snaps to the grid.
  struct SnapRules {
    bool MatchingBuildingCanAfford = true, MatchingBuildingCannotAfford = false, NonMatchingBuilding = false,
         EmptyPlot = false;
  };
  const SnapRules& DragSnappingRules() const { return snapRules_; }
  void SetDragSnappingRules(const SnapRules& rules);

  base::Event<TileCoordinates, int32_t> OnChanged;  // a tile near a change, and its distance
  base::Event<> TilesChanged, OnSnapRulesChanged;
  base::Event<> OnBuildTap, OnBuildScribble;                      // a tap, or a stroke, has placed something
  base::Event<TileCoordinates, const ProtoBuilding&> Discovered;  // the player's first building of this kind
  base::Event<TileCoordinates> Upgraded;
  base::Event<TileCoordinates, bool> Demolish;  // the tile is cleared; true: the building was worth nothing
  std::function<base::OptText(ZoneType zone, int32_t subType)> RandomPalette;  // for new buildings
  // True if the palette is the one that the building would have unpainted.
  std::function<bool(TileCoordinates building, const std::string& palette)> IsDefaultPalette;

 private:
  struct Part {
    TileCoordinates tile;
    TileReference part;
  };
  std::vector<Part> partsOf(TileCoordinates origin, const TileData& building) const;
  TileCoordinates plannedOriginOf(TileCoordinates tile) const;
  int32_t rotationToRoad(TileCoordinates tile) const;
  int32_t costOf(const TileData* before, const TileData* after) const;
  TilePtr makePlot(const ProtoBuilding* kind, int32_t index) const;
  void notify(TileCoordinates tile) const;

  TilePtr prepareTile(int32_t index, const TilePtr& planned, base::OrderedMap<std::string, int32_t>& extra,
                      const base::OffsetDate& now, int32_t& siteCount, const HowToApply& options) const;
  void announce(TileCoordinates tile, const TileData& building) const;

  const IProtoDatabase& db_;
  GameboardModel& board_;
  const CitySession& session_;
  Changes changes_;
  SnapRules snapRules_;
};

}  // namespace game

template <>
struct base::Names<game::BuildModeType> {
  using enum game::BuildModeType;
  static constexpr EnumName list[] = {{"NONE", NONE},   {"STORAGE", STORAGE}, {"ROAD", ROAD},  {"ZONE", ZONE},
                                      {"ERASE", ERASE}, {"UNDO", UNDO},       {"MERGE", MERGE}};
};
