/*
 * Turns a finished building model into a ghost by removing its particles, hiding parts that do not
 * belong and repainting the others.
 */
#include "game/view/ghost_material.h"

#include "engine/motion/particles.h"
#include "engine/scene/world.h"

namespace game {

void MakeGhost(engine::SceneObject& building, bool others, const std::function<void(engine::MeshRenderer&)>& paint) {
  building.each<engine::ParticleSystem>([](engine::ParticleSystem& smoke) { engine::destroy(smoke.object()); },
                                        engine::Search::All);
  const bool marked = building.below<GhostedHouse>(engine::Search::All) != nullptr;
  for (engine::MeshRenderer* part : building.all<engine::MeshRenderer>(engine::Search::All)) {
    const auto* mark = part->object().get<GhostedHouse>();
    // One mark anywhere changes the rule for the whole building: unmarked parts are then hidden,
    // unless `others` keeps and paints them.
    if (marked && !mark && !others)
      part->setEnabled(false);
    else if (!mark || !mark->preserveMaterial)
      paint(*part);
  }
}

}  // namespace game
