#include "game/forms/game_helper.h"

#include "base/text/text.h"
#include "engine/draw/visible.h"
#include "engine/motion/animator.h"
#include "engine/motion/particles.h"
#include "engine/scene/world.h"
#include "engine/ui/rect.h"

namespace game {

using engine::SceneObject;
using engine::Transform;

base::Date GameHelper::UnixTimeStampToDateTime(double unixTimeStamp) {
  const base::TimeSpan since = base::TimeSpan::exact(unixTimeStamp);
  return base::Date{base::OffsetDate::fromUnixSeconds(0).ticks + since.ticks, base::DateKind::Utc}.toLocal();
}

void GameHelper::DisableGraphics(SceneObject* object) {
  if (!object) return;
  const auto hide = [](engine::Component& one) {
    if (dynamic_cast<engine::Animator*>(&one) || dynamic_cast<engine::Visible*>(&one)) one.enable(false);
  };
  object->each<engine::Component>(hide, engine::Search::All);
}

void GameHelper::SetEffectColor(SceneObject* object, const engine::Color& color) {
  if (!object) return;
  object->each<engine::ParticleSystem>([&](engine::ParticleSystem& one) { one.startColor = color; });
}

void GameHelper::SetLayer(SceneObject& object, int layer, bool changeCullingMask) {
  object.setLayer(layer);
  auto* camera = object.get<engine::Camera>();
  if (changeCullingMask && camera && (camera->mask & DEFAULT_LAYER) != 0)
    camera->mask = (camera->mask & ~DEFAULT_LAYER) | 1u << layer;
  for (SceneObject* child : object.children()) SetLayer(*child, layer, changeCullingMask);
}

engine::Camera* GameHelper::FindCameraForLayer(int layer, std::span<engine::Camera* const> cameras) {
  for (engine::Camera* camera : cameras) {
    if (camera->draws(layer)) return camera;
  }
  return nullptr;
}

void GameHelper::MatchLocal(Transform& transform, const Transform& other) {
  auto* to = transform.object().get<engine::Rect>();
  const auto* from = other.object().get<engine::Rect>();
  if (to) {
    to->setAnchored(from ? from->anchored() : glm::vec3(glm::vec2(other.localPosition()), to->anchored().z));
  } else {
    transform.setLocalPosition(from ? glm::vec3(glm::vec2(from->anchored()), 0) : other.localPosition());
  }
  transform.setLocalRotation(other.localRotation());
  transform.setLocalScale(other.localScale());
}

void GameHelper::MatchWorld(Transform& transform, const Transform& other) {
  transform.setPosition(other.position());
  transform.setRotation(other.rotation());
  transform.setLocalScale(glm::vec3(1));
  transform.setLocalScale(other.scale() / transform.scale());
}

bool GameHelper::IsValidPath(const SceneObject& object, const std::string& elementName, bool startsWith) {
  const auto is = [](const SceneObject& one, const std::string& name) {
    return one.name() == name || one.name() == name + "(Clone)";
  };
  const std::vector<std::string> path = base::split(elementName, "/");
  if (startsWith ? !object.name().starts_with(path.back()) : !is(object, path.back())) return false;
  const SceneObject* above = object.parent();
  for (size_t i = path.size() - 1; i-- > 0; above = above->parent()) {
    if (!above || !is(*above, path[i])) return false;
  }
  return true;
}

std::vector<SceneObject*> GameHelper::FindObjectsByName(const std::string& name, bool startsWith) {
  std::vector<SceneObject*> found;
  const std::function<void(SceneObject&)> look = [&](SceneObject& object) {
    if (!object.active()) return;
    if (IsValidPath(object, name, startsWith)) found.push_back(&object);
    for (SceneObject* child : object.children()) look(*child);
  };
  for (SceneObject* root : engine::World::current().roots()) look(*root);
  return found;
}

}  // namespace game
