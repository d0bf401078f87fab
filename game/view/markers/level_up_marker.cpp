// A park in which enough animals live can grow: a star says so, and a tap brings its next look.
#include "game/city/planning/build_mode_model.h"
#include "game/data/records/building.h"
#include "game/shell/model_root.h"
#include "game/view/markers/collect_marker.h"
#include "game/view/markers/guitar_pick.h"
#include "game/view/markers/tap_target.h"

namespace game {

namespace {

// Each handle's tile is kept in `tiles_` under the handle's address: UpdatePick writes it, and
// HandleClick takes it out to know what to upgrade.
class LevelUpPicks final : public IBuildingPickType {
 public:
  explicit LevelUpPicks(const BoardModels& models) : models_(models) {}
  bool CanSpawn() const override { return !models_.board.visiting(); }

  std::vector<int32_t> GetTileIndices() const override {
    std::vector<int32_t> ready;
    for (const auto& [index, tile] : models_.board.City()->TileDict.Items()) {
      // Without the test for positive Xp, a plan with UpgradeXp 0 would mark a tile that has
      // earned nothing.
      if (!tile || tile->Xp <= 0) continue;
      const auto& plan = ProtoBuilding::Find(models_.db, tile->Id.value_or("")).ConstructionData;
      // The threshold itself counts: with UpgradeXp 50, a tile at 49 is left out and one at 50 is
      // listed.
      if (!plan.UpgradeTo.empty() && tile->Xp >= plan.UpgradeXp) ready.push_back(index);
    }
    return ready;
  }
  void AttachDataController(engine::SceneObject& handle) override {
    // The lambda refers to this object and to the handle, so both must live as long as the tap can
    // come.
    handle.add<TapTarget>().Tapped = [this, &handle] { HandleClick(handle); };
  }
  GuitarPick* SpawnPickVisual(engine::SceneObject&) override { return &GuitarPick::Spawn("LevelUpGuitarPick"); }
  void UpdatePick(engine::SceneObject& handle, int32_t tile) override { tiles_[&handle] = tile; }
  bool HandleClick(engine::SceneObject& handle) override {
    // Taking the entry out makes a second tap return false, until UpdatePick names a tile for this
    // handle again.
    const auto found = tiles_.extract(&handle);
    if (!found) return false;
    models_.plan.UpgradeBuildingLevel(TileCoordinates(found.mapped()));
    return true;
  }
  void Dismiss(engine::SceneObject&) override {}

 private:
  const BoardModels models_;
  std::map<const engine::SceneObject*, int32_t> tiles_;
};

}  // namespace

std::unique_ptr<IBuildingPickType> makeLevelUpMarkers(const BoardModels& models) {
  return std::make_unique<LevelUpPicks>(models);
}

}  // namespace game
