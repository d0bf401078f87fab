// Plans roads and buildings by taps and strokes over the board. Nothing is built before `Apply`; the plan shows how the
// city would look.
#pragma once

#include <set>

#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"

namespace game {

class BuildTool {
 public:
  BuildTool(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan, const LandSubdivisionSystem& land)
      : db_(db), board_(board), plan_(plan), land_(land) {}

  // ROAD, ERASE, or ZONE with the zone to build. This drops a plan with changes, so ask the player first.
  void SelectTool(BuildModeType mode, ZoneType zone = ZoneType::EMPTY);
  void PutAway() { SelectTool(BuildModeType::NONE); }

  void Tap(TileCoordinates tile);
  // A stroke that starts on a matching tile lays more of the same. False if the tile does not match; the camera can
  // then use the drag.
  bool BeginStroke(TileCoordinates tile);
  void Stroke(TileCoordinates tile);
  void EndStroke();

  void Undo();  // undoes the last tap or stroke

  // False if the player cannot pay; the plan stays. `preserveConstructionTime`: buildings keep their finish times.
  bool Apply(BuildModeModel::Done onDone, bool preserveConstructionTime = false);

  base::Event<Refusal, TileCoordinates> Refused;  // a tap or a stroke that the player may have expected to work

 private:
  BuildModeType mode() const { return plan_.BuildMode.Value(); }
  ZoneType zone() const { return plan_.BuildZone.Value(); }
  bool mayPlace() const;
  const ProtoBuilding* building() const;
  std::shared_ptr<TileData> makeTile(const ProtoBuilding& building, int32_t rotation) const;
  void applyTool(TileCoordinates tile);
  void tapRoad(TileCoordinates tile, const TileData& shownTile);
  void tapZone(TileCoordinates tile, const TileData& shownTile);
  void planTile(TileCoordinates tile);
  void refuse(Refusal refusal, TileCoordinates tile);
  void addUndoStep(BuildModeModel::Changes before);

  const IProtoDatabase& db_;
  GameboardModel& board_;
  BuildModeModel& plan_;
  const LandSubdivisionSystem& land_;
  std::optional<TileCoordinates> lastStrokeTile_;  // last tile of the current stroke
  BuildModeModel::Changes beforeStroke_;
  std::set<Refusal> reportedRefusals_;            // each is reported once per stroke
  std::vector<BuildModeModel::Changes> history_;  // the plan before each step
};

}  // namespace game
