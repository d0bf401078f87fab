// Open while the player holds a building or the storage is shown, until the building is placed or returned.
#pragma once

#include "game/play/tools/planning_controller.h"

namespace game {

class MergeHandleViewModel;
class MergeModeViewModel;

class MergeController final : public PlanningController {
 public:
  explicit MergeController(CityRoot& root);
  const CityRoot& GetCityRoot() const { return root_; }

  // Carries out the plan. `preserveConstructionTime`: buildings keep their finish times.
  void Apply(bool preserveConstructionTime = false);
  void TryApply(bool preserveConstructionTime = false);  // and closes, unless the player has too few coins
  void TryClose();                                       // discards the plan
  using PlanningController::CarryOut;
  // Puts the held building down, or back. Call it before looking for a place for another one.
  void ReleaseHeldBuilding();
  // Takes a building out of the storage; the same touch continues with it.
  MergeHandleViewModel& TakeFromStorage(TilePtr tileData, TileCoordinates tile,
                                        std::optional<glm::vec2> startPlace = {});

  void OnHandEmptied();                   // the hand is empty again
  void HideTip() { tipHold_.release(); }  // about the held building
  void MarkTwin(TileCoordinates tile);    // marks its building if that can merge with the held one
  // Set by the handle: the position and footprint of the held building.
  void SetPosition(const glm::vec3& point) { heldPlace_.position = point; }
  void SetFootprint(int32_t x, int32_t z) { heldPlace_.footprint = {x, z}; }
  struct HeldPlace {
    glm::vec3 position{0};  // world coordinates
    glm::ivec2 footprint{0};
  };
  const HeldPlace& GetHeldPlace() const { return heldPlace_; }

  void Suspend() override;
  bool OnBackButton() override;

 private:
  void Initialize(engine::SceneObject& object) override;
  void Leave() override;
  void Forget() override;
  void pickUp(TileCoordinates tile);
  MergeHandleViewModel& holdNewBuilding(TilePtr tileData, TileCoordinates tile,
                                        std::optional<glm::vec2> startPlace = {});
  void markTwins(TileCoordinates heldTile);
  void track(const char* action, const base::OptText& family = {}, int64_t value = 1) const;

  engine::Ref<MergeModeViewModel> view_;
  engine::Ref<MergeHandleViewModel> handle_;
  HeldPlace heldPlace_;
  struct HeldKind {
    std::string id;
    TileCoordinates heldTile;
  };
  std::optional<HeldKind> heldKind_;
  base::Subscription spawnSubscription_;  // marks matching buildings once they are finished
};

}  // namespace game
