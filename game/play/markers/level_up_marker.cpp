// A park with enough animals can grow: shows a star, and a tap upgrades the park.
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/records/building.h"
#include "game/play/markers/marker_types.h"
#include "game/play/markers/tap_markers.h"

namespace game {

namespace {

class LevelUpMarkers final : public TapMarkers {
 public:
  explicit LevelUpMarkers(const MarkerContext& context) : TapMarkers(context, "LevelUpGuitarPick") {}

  std::vector<MarkedTile> GetTiles() override {
    std::vector<MarkedTile> ready;
    for (const auto& [index, tileData] : systems_.GameboardModel->City()->TileDict.Items()) {
      if (!tileData || tileData->Xp <= 0) continue;  // only a building's first tile has points
      const auto& construction = tileData->Building(systems_.Session.ProtoDB).ConstructionData;
      if (!construction.UpgradeTo.empty() && tileData->Xp >= construction.UpgradeXp) ready.push_back(index);
    }
    return ready;
  }

 private:
  void OnTapped(TileCoordinates tile) override { systems_.BuildModeModel->UpgradeBuildingLevel(tile); }
};

}  // namespace

std::unique_ptr<IMarkerKind> MakeLevelUpMarkers(const MarkerContext& context) {
  return std::make_unique<LevelUpMarkers>(context);
}

}  // namespace game
