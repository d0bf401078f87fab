/*
 * Animates the plants on a tile of land when it appears, is cleared or is drawn again. `PlantsOn`
 * selects the objects, and the other functions work on its list. Growth goes through the `Growing`
 * cause of the combined scale, which `Replant` reads back to continue from the size that a former
 * plant had reached.
 */
#include "game/view/board/land_plants.h"

#include <glm/geometric.hpp>

#include "engine/draw/mesh_renderer.h"
#include "game/view/animation/faces_eye.h"
#include "game/view/buildings/combined_scale.h"
#include "game/view/tween/grow.h"
#include "game/view/tween/tween.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

static constexpr float kPlantGrowsSeconds = 0.34f;

static void setGrown(const Ref<SceneObject>& plant, float share) {
  // The tween calls this on later frames, so the reference is tested each time. The limit keeps
  // the scale above zero.
  constexpr float kSmallestScale = 0.001f;
  if (plant) CombinedScale::Set(*plant, CombinedScale::Cause::Growing, glm::vec3(std::max(kSmallestScale, share)));
}

// The result is a separate list, so callers may move plants to another parent while they go
// through it.
std::vector<SceneObject*> PlantsOn(const SceneObject& land) {
  std::vector<SceneObject*> plants;
  for (SceneObject* child : land.children()) {
    const bool isSign = child->get<FacesEye>();
    if (child->below<engine::MeshRenderer>() && child->name() != "Model" && !isSign) plants.push_back(child);
  }
  return plants;
}

void GrowPlants(const SceneObject& land, float delaySeconds) {
  // Overshoots to 1.16 at 60% of the time, then settles at 1: a share of 0.3 gives 0.58, and 0.8
  // gives 1.08.
  const auto scaleAt = [](float share) {
    return share < 0.6f ? 1.16f * share / 0.6f : 1.16f - 0.16f * (share - 0.6f) / 0.4f;
  };
  for (SceneObject* child : PlantsOn(land)) {
    const Ref<SceneObject> plant(child);
    setGrown(plant, 0);
    QTween::Instance().Custom(
        plant, kPlantGrowsSeconds, {}, [plant, scaleAt](float share) { setGrown(plant, scaleAt(share)); },
        delaySeconds);
  }
}

void ClearPlants(const std::vector<SceneObject*>& plants, SceneObject& parent) {
  for (SceneObject* plant : plants) {
    plant->setParent(&parent, engine::Keep::World);
    ShrinkAway(Ref<SceneObject>(plant));
  }
}

void Replant(const SceneObject* before, const SceneObject& land, SceneObject& parent) {
  constexpr float kSamePlaceTiles = 1e-3f;
  std::vector<SceneObject*> oldPlants = before ? PlantsOn(*before) : std::vector<SceneObject*>();
  for (SceneObject* child : PlantsOn(land)) {
    const auto found = std::ranges::find_if(oldPlants, [&](const SceneObject* old) {
      return old->name() == child->name() &&
             glm::distance(old->transform().localPosition(), child->transform().localPosition()) < kSamePlaceTiles;
    });
    // This must be read before the erase, which invalidates `found`. A plant without a match
    // starts from 0.
    const float formerScale =
        found == oldPlants.end() ? 0 : CombinedScale::Get(**found, CombinedScale::Cause::Growing).y;
    // Each old plant can match only once, and those left in the list at the end are cleared.
    if (found != oldPlants.end()) oldPlants.erase(found);
    if (formerScale == 1) continue;
    const Ref<SceneObject> plant(child);
    setGrown(plant, formerScale);
    QTween::Instance().Custom(plant, kPlantGrowsSeconds, {}, [plant, formerScale](float share) {
      setGrown(plant, Eased(Ease::EaseOutBack, formerScale, 1, share));
    });
  }
  ClearPlants(oldPlants, parent);
}

}  // namespace game
