/*
 * Turns an object and what is below it into a ghost: destroys its particle objects, then hides,
 * repaints or keeps each mesh according to its GhostedHouse mark. The caller supplies the
 * repainting.
 */
#include "game/view/colors/ghost_material.h"

#include "engine/motion/particles.h"
#include "engine/scene/world.h"

namespace game {

void MakeGhost(engine::SceneObject& object, UnmarkedParts others,
               const std::function<void(engine::MeshRenderer&)>& paint) {
  object.each<engine::ParticleSystem>([](engine::ParticleSystem& smoke) { engine::destroy(smoke.object()); },
                                      engine::Search::All);
  // Determined before the loop, as Hide takes effect only if there is at least one mark; without
  // marks every part is painted.
  const bool hasMarks = object.below<GhostedHouse>(engine::Search::All) != nullptr;
  for (engine::MeshRenderer* part : object.all<engine::MeshRenderer>(engine::Search::All)) {
    const auto* mark = part->object().get<GhostedHouse>();
    if (hasMarks && !mark && others == UnmarkedParts::Hide)
      part->setEnabled(false);
    else if (!mark || !mark->preserveMaterial)
      paint(*part);
  }
}

}  // namespace game
