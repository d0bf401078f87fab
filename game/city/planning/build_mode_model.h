// A plan that lies over the city while the player edits it. Whoever asks here sees the city with the plan carried out;
// nothing is built before it is applied.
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

  // ---- what one sees ----
  TilePtr GetInternal(int32_t index) const;  // the tile itself, also a further part of a building
  using ITileGetter::Get;
  TilePtr Get(int32_t index) const override;  // where the building begins that covers the tile
  bool AnyChanges(TileCoordinates tile) const { return changes_.contains(tile.index); }
  bool AnyPlanningChanges() const;  // differs the plan from the board?
  static bool AreTilesEqual(const TileData& planned, const TileData* onBoard);

  int32_t GetPlanningCost() const;  // in coins; negative when it gives more back
  int32_t GetPlanningCount(const base::OptText& id = {}) const;
  int32_t GetExactZoneCount(std::string_view id) const;
  int32_t GetZoneCount(ZoneType type) const;
  bool WouldStompTiles() const;

  // ---- planning ----
  // The building begins here. A negative rotation turns it towards a road.
  void Set(TileCoordinates tile, TilePtr building);
  // The whole building that covers the tile; with effects it leaves empty ground, without a hole to move it from.
  void Erase(TileCoordinates tile, bool doVfx);
  void Revert(TileCoordinates tile, bool doVfx);  // forgets what is planned there
  void ClearPlanning();
  // For taking steps back: the plan as it is now, and again later.
  using Changes = base::OrderedMap<int32_t, TilePtr>;
  const Changes& Planned() const { return changes_; }
  void Restore(Changes planned);

  // ---- carrying it out ----
  using Done = std::function<void()>;
  struct HowToApply {
    bool preserveConstruction = false;  // buildings keep the times at which they are finished
    bool preBuilt = false;              // whatever would take time stands at once
    bool constructionComplete = false;  // its time is over, and it waits to be unwrapped
    bool skipEqualityCheck = false;     // also what the plan leaves as it is
  };
  // `callback` comes afterwards, or at once when the plan changes nothing.
  void ApplyPlanning(Done callback, const HowToApply& how);
  void ApplyPlanning(Done callback) { ApplyPlanning(std::move(callback), HowToApply()); }
  void Merge(std::vector<int32_t> mergeTargets, Done callback);
  void ChangeBuildingPalette(TileCoordinates tile, const std::string& paletteId);
  void ChangeBuildingCritter(TileCoordinates tile, const std::string& critterId);
  void AddCritterXP(TileCoordinates tile, const std::string& critterId, bool updateCritterVisual);
  void UpgradeBuildingLevel(TileCoordinates tile);

  Observable<bool> AnyPlanning, IsBuildPanel;
  Observable<BuildModeType> BuildMode;
  Observable<ZoneType> BuildZone{ZoneType::HOME};
  // The tool that is asked for by a button; whoever shows the tools switches to it.
  struct Target {
    BuildModeType mode = BuildModeType::NONE;
    ZoneType zone = ZoneType::EMPTY;
    friend bool operator==(const Target&, const Target&) = default;
  };
  Observable<std::optional<Target>> BuildModeTarget;
  // The building that is taken into the hand next: one of the board, or a new one.
  struct Focus {
    TileCoordinates Coord;
    TilePtr Data;             // none: it stands there
    std::string Effect = {};  // around it, while it is in the hand
  };
  std::optional<Focus> TargetBuilding;
  std::string LastTargetBuildingId;
  std::optional<TileSet> EnabledTiles;  // the tutorial allows only these

  // When a dragged building snaps to the grid.
  struct SnapRules {
    bool MatchingBuildingCanAfford = true, MatchingBuildingCannotAfford = false, NonMatchingBuilding = false,
         EmptyPlot = false;
  };
  const SnapRules& DragSnappingRules() const { return snapRules_; }
  void SetDragSnappingRules(const SnapRules& rules);

  base::Event<TileCoordinates, int32_t> OnChanged;  // a tile near a change, and how near
  base::Event<> TilesChanged, OnSnapRulesChanged;
  base::Event<> OnBuildTap, OnBuildScribble;                      // a tap, or a stroke, has placed something
  base::Event<TileCoordinates, const ProtoBuilding&> Discovered;  // the player's first of its kind
  base::Event<TileCoordinates> Upgraded;
  base::Event<TileCoordinates, bool> Demolish;  // what stood here goes; true: it was worth nothing
  std::function<base::OptText(ZoneType zone, int32_t subType)> RandomPalette;  // for buildings that go up
  // The building there would look as it does anyway, as long as nobody has painted it.
  std::function<bool(TileCoordinates building, const std::string& palette)> IsDefaultPalette;

 private:
  struct Part {
    TileCoordinates tile;
    TileReference part;
  };
  std::vector<Part> footprint(TileCoordinates origin, const TileData& building) const;
  TileCoordinates originOf(TileCoordinates tile, bool planned) const;
  int32_t turnedToRoad(TileCoordinates tile) const;
  int32_t costOf(const TileData* before, const TileData* after) const;
  TilePtr ground(const ProtoBuilding* kind, int32_t index) const;
  void notify(TileCoordinates tile) const;

  TilePtr prepared(int32_t index, const TilePtr& planned, base::OrderedMap<std::string, int32_t>& extra,
                   const base::OffsetDate& now, int32_t& timed, const HowToApply& how) const;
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
