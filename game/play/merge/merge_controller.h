// A building is in the hand, or the store is open: until it has a place, or is back where it was.
#pragma once

#include "game/play/merge/planning_controller.h"

namespace game {

class MergeHandleViewModel;
class MergeModeViewModel;

class MergeController final : public PlanningController {
 public:
  explicit MergeController(ModelRoot& root);

  // What is planned becomes the city. `preserveConstructionTime`: buildings keep their finish times.
  void Apply(bool preserveConstructionTime = false);
  void TryClose();  // the city stays as it is
  using PlanningController::CarryOut;
  // Out of the store; the finger that holds it goes on with it.
  MergeHandleViewModel& TakeOut(TilePtr building, TileCoordinates tile, std::optional<glm::vec2> hangs = {});

  void Dropped();  // nothing is in the hand any more
  void Suspend() override;
  bool OnBackButton() override;

 private:
  void Initialize(engine::SceneObject& object) override;
  void Leave() override;
  void Forget() override;
  void pickUp(TileCoordinates tile);
  MergeHandleViewModel& place(TilePtr building, TileCoordinates tile, std::optional<glm::vec2> hangs = {});
  void markTwins(TileCoordinates held);
  void count(const char* what, const base::OptText& family = {}, int64_t value = 1) const;

  engine::Ref<MergeModeViewModel> view_;
  engine::Ref<MergeHandleViewModel> handle_;
  base::Subscription finished_;  // twins that were being built
};

}  // namespace game
