/*
 * Keeps a stack of hidden objects for each template path, from which `Get` takes the last one
 * before it copies the template.
 */
#include "game/view/life/agent_pool.h"

#include "engine/scene/assets.h"
#include "engine/scene/faults.h"
#include "engine/scene/world.h"

namespace game {

engine::SceneObject* CityAgentPool::Get(const std::string& templatePath, engine::SceneObject& parent) {
  Pool& pool = pools_[templatePath];
  // If loading fails, the template known so far stays in use.
  if (const auto original = engine::load<engine::SceneObject>(templatePath); original != pool.original && original) {
    for (const auto& old : std::exchange(pool.unused, {})) {  // a new release has replaced the template
      if (old) engine::destroy(old);
    }
    pool.original = original;
  }
  while (!pool.unused.empty()) {
    const engine::Ref<engine::SceneObject> object = pool.unused.back();
    pool.unused.pop_back();
    if (!object) continue;  // destroyed with its scene
    object->setParent(&parent, engine::Keep::Local);
    // The last agent left it somewhere else.
    object->transform().reset();
    object->setActive(true);
    return &*object;
  }
  // The flag is set only when the template is missing, so each path warns once.
  if (!pool.original && !std::exchange(pool.wasReportedMissing, true))
    engine::reportWarning("There is no template \"" + templatePath + "\" for agents.");
  return pool.original ? &engine::copy(*pool.original, &parent) : nullptr;
}

void CityAgentPool::Release(const std::string& templatePath, engine::SceneObject& object) {
  // It keeps its parent and may be destroyed along with it, hence the check in `Get`.
  object.setActive(false);
  pools_[templatePath].unused.push_back(object);
}

}  // namespace game
