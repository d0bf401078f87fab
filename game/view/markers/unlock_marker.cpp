// Land that the city's score opens: a bubble on its sign says so, and a tap opens it.
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/city.h"
#include "game/data/save/player_blob.h"
#include "game/shell/statistics.h"
#include "game/view/markers/collect_marker.h"
#include "game/view/markers/guitar_pick.h"
#include "game/view/markers/tap_target.h"

namespace game {

namespace {

class UnlockPicks final : public IBuildingPickType {
 public:
  explicit UnlockPicks(const BoardModels& models) : models_(models) {}
  bool CanSpawn() const override { return !models_.board.visiting(); }

  std::vector<int32_t> GetTileIndices() const override {
    std::vector<int32_t> ready;
    for (const ProtoSubdivision* area : models_.land.GetActiveSignSubdivisions()) {
      if (area->SignCoordinate && models_.board.CityScore.Value() >= area->UnlockAmount)
        ready.push_back(area->SignCoordinate->GetIndex());
    }
    return ready;
  }
  void AttachDataController(engine::SceneObject& handle) override {
    handle.add<TapTarget>().Tapped = [this, &handle] { HandleClick(handle); };
  }
  GuitarPick* SpawnPickVisual(engine::SceneObject&) override { return &GuitarPick::Spawn("UnlockGuitarPick"); }
  void UpdatePick(engine::SceneObject& handle, int32_t tile) override { tiles_[&handle] = tile; }
  bool HandleClick(engine::SceneObject& handle) override {
    const auto found = tiles_.find(&handle);
    const ProtoSubdivision* area = found == tiles_.end() ? nullptr : models_.land.GetSubdivision(found->second);
    if (!area) return false;
    const auto& blob = models_.board.Blob();
    TrackCount({.counter = "game_action",
                .kingdom = "expansion",
                .phylum = area->SubdivisionId,
                .class_ = "unlock",
                .genus = std::to_string(blob ? DailyTaskHelper::CalculateCityScore(models_.db, *blob) : 0)});
    models_.land.TryUnlockSubdivision(TileCoordinates(found->second));
    return true;
  }
  void Dismiss(engine::SceneObject&) override {}

 private:
  const BoardModels models_;
  std::map<const engine::SceneObject*, int32_t> tiles_;
};

}  // namespace

std::unique_ptr<IBuildingPickType> makeUnlockMarkers(const BoardModels& models) {
  return std::make_unique<UnlockPicks>(models);
}

}  // namespace game
