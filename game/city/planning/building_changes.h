// Changes to finished buildings. They need no plan: each is an action that runs at once.
#pragma once

#include <functional>

#include "game/city/board/gameboard_model.h"

namespace game {

class BuildingChanges {
 public:
  BuildingChanges(const CitySession& session, GameboardModel& board)
      : db_(session.ProtoDB), board_(board), session_(session) {}

  using Done = std::function<void()>;
  void Merge(std::vector<int32_t> mergeTargets, Done callback);
  void ChangeBuildingPalette(TileCoordinates tile, const std::string& paletteId);
  void ChangeBuildingCritter(TileCoordinates tile, const std::string& critterId);  // for external callers
  void AddCritterXP(TileCoordinates tile, const std::string& critterId, bool updateCritterVisual);
  void UpgradeBuildingLevel(TileCoordinates tile);

  base::Event<TileCoordinates, const ProtoBuilding&> Discovered;  // the player's first building of this kind
  base::Event<TileCoordinates> Upgraded;
  // True if the palette is the one that the building would have unpainted.
  std::function<bool(TileCoordinates building, const std::string& palette)> IsDefaultPalette;

 protected:
  const IProtoDatabase& db_;
  GameboardModel& board_;
  const CitySession& session_;
};

}  // namespace game
