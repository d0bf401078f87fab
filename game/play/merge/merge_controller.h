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

  void Dropped();                       // nothing is in the hand any more
  void HideTip() { tip_.release(); }    // about what was in it
  void MarkTwin(TileCoordinates tile);  // if what covers it can merge with the building that was picked up
  // The handle tells where the building hangs, and how much ground it takes.
  void SetPosition(const glm::vec3& point) { hangs_.position = point; }
  void SetFootprint(int32_t x, int32_t z) { hangs_.footprint = {x, z}; }
  struct Hanging {
    glm::vec3 position{0};  // in the world
    glm::ivec2 footprint{0};
  };
  const Hanging& Hangs() const { return hangs_; }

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
  Hanging hangs_;
  struct Twins {
    std::string id;
    TileCoordinates held;
  };
  std::optional<Twins> twins_;
  base::Subscription finished_;  // those that were being built
};

}  // namespace game
