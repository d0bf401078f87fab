// Plans roads and buildings by taps and strokes over the board. Nothing is built before `Apply`; the plan shows how the
// city would look.
#pragma once

#include <set>

#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"

namespace game {

class BuildTool {
 public:
  // Why a tap or a stroke did nothing that the player may have expected.
  enum class Trouble : uint8_t { NoRoad, Taken, Locked, AtZoneLimit, CannotAfford };

  BuildTool(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan, const LandSubdivisionSystem& land)
      : db_(db), board_(board), plan_(plan), land_(land) {}

  // ROAD, ERASE, or ZONE with what to build. Ask the player first when the plan has changes: it is dropped.
  void Take(BuildModeType mode, ZoneType zone = ZoneType::EMPTY);
  void PutAway() { Take(BuildModeType::NONE); }

  void Tap(TileCoordinates tile);
  // A stroke that begins on a matching tile goes on laying such tiles; false: it is none, the camera may have it.
  bool BeginStroke(TileCoordinates tile);
  void Stroke(TileCoordinates tile);
  void EndStroke();

  void Undo();  // the last tap or stroke
  bool CanUndo() const { return !history_.empty(); }

  // False when the player cannot pay: the plan stays. `preserveConstructionTime`: buildings keep their finish times.
  bool Apply(BuildModeModel::Done done, bool preserveConstructionTime = false);

  base::Event<Trouble, TileCoordinates> InTrouble;

 private:
  BuildModeType mode() const { return plan_.BuildMode.Value(); }
  ZoneType zone() const { return plan_.BuildZone.Value(); }
  bool mayPlace() const;
  const ProtoBuilding* building() const;
  TilePtr fresh(const ProtoBuilding& building, int32_t rotation) const;
  void use(TileCoordinates tile);
  void tapRoad(TileCoordinates tile, const TileData& seen);
  void tapZone(TileCoordinates tile, const TileData& seen);
  void lay(TileCoordinates tile);
  void refuse(Trouble trouble, TileCoordinates tile);
  void remember(BuildModeModel::Changes before);

  const IProtoDatabase& db_;
  GameboardModel& board_;
  BuildModeModel& plan_;
  const LandSubdivisionSystem& land_;
  std::optional<TileCoordinates> last_;  // of the running stroke
  BuildModeModel::Changes beforeStroke_;
  std::set<Trouble> told_;                        // a stroke says each once
  std::vector<BuildModeModel::Changes> history_;  // the plan before each step
};

}  // namespace game
