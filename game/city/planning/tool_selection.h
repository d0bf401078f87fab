// What the player builds with: the tool in use, the tool or building that a button has asked for, and where a dragged
// building snaps to the grid.
#pragma once

#include "base/data/names.h"
#include "game/city/board/tile_getter.h"
#include "game/data/observable/observable.h"
#include "game/data/records/zones.h"

namespace game {

enum class BuildModeType : int32_t { NONE, STORAGE, ROAD, ZONE, ERASE, UNDO, MERGE };

// Why nothing can be built or put down on a tile. `Unfinished`: the matching building there is still being
// built. `Lesson`: a tutorial allows only other tiles.
enum class Refusal : uint8_t { None, NoRoad, Taken, Locked, AtZoneLimit, CannotAfford, Unfinished, Lesson };

class ToolSelection {
 public:
  Observable<bool> IsBuildPanel;
  Observable<BuildModeType> BuildMode;
  Observable<ZoneType> BuildZone{ZoneType::HOME};
  base::Event<> OnBuildTap, OnBuildScribble;  // a tap, or a stroke, has placed something

  // The tool that a button requests; the build panel then switches to it.
  struct Target {
    BuildModeType mode = BuildModeType::NONE;
    ZoneType zone = ZoneType::EMPTY;
    friend bool operator==(const Target&, const Target&) = default;
  };
  Observable<std::optional<Target>> BuildModeTarget;
  // The building that the player holds once the merge screen opens: one from the board, or a new one.
  struct Focus {
    TileCoordinates Coord;
    TilePtr Data;             // null if on the board
    std::string Effect = {};  // shown around it while it is held
  };
  std::optional<Focus> TargetBuilding;
  std::string LastTargetBuildingId;  // of the building that the player has held last

  struct SnapRules {
    bool MatchingBuildingCanAfford = true, MatchingBuildingCannotAfford = false, NonMatchingBuilding = false,
         EmptyPlot = false;
  };
  const SnapRules& DragSnappingRules() const { return snapRules_; }
  // For external callers, as is its event: the game keeps the rules above.
  void SetDragSnappingRules(const SnapRules& rules) {
    snapRules_ = rules;
    OnSnapRulesChanged.raise();
  }
  base::Event<> OnSnapRulesChanged;

 private:
  SnapRules snapRules_;
};

}  // namespace game

template <>
struct base::Names<game::BuildModeType> {
  using enum game::BuildModeType;
  static constexpr EnumName list[] = {{"NONE", NONE},   {"STORAGE", STORAGE}, {"ROAD", ROAD},  {"ZONE", ZONE},
                                      {"ERASE", ERASE}, {"UNDO", UNDO},       {"MERGE", MERGE}};
};
