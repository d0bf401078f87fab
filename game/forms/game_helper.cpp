/*
 * Small helpers for scene objects, their transforms and lookup by name, with shortcuts to
 * localization and the player's name. They keep no state of their own and work on the objects
 * passed in or on the current world. Many take pointers and do nothing on null; those that take
 * references need an existing object.
 */
#include "game/forms/game_helper.h"

#include "base/text/text.h"
#include "engine/draw/visible.h"
#include "engine/motion/animator.h"
#include "engine/motion/particles.h"
#include "engine/scene/world.h"
#include "engine/ui/rect.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "sdk/localization/qloc.h"

namespace game {

using engine::SceneObject;
using engine::Transform;

base::Date GameHelper::UnixTimeStampToDateTime(double unixTimeStamp) {
  // The span is added to the ticks of the Unix epoch and the sum is tagged as UTC before toLocal()
  // converts it to local time.
  const base::TimeSpan since = base::TimeSpan::exactSeconds(unixTimeStamp);
  return base::Date{base::OffsetDate::fromUnixSeconds(0).ticks + since.ticks, base::DateKind::Utc}.toLocal();
}

std::string GameHelper::T2(const std::string& package, const std::string& key,
                           const std::vector<base::Any>& replacements) {
  return sdk::localization::QLoc::T2(package, key, replacements);
}

sdk::localization::TokenPtr GameHelper::TN(const std::string& name, std::optional<sdk::localization::Gender> gender) {
  // Gives null while there is no localization, so callers must check the token.
  return Localization() ? Localization()->Translator().TN(name, gender) : nullptr;
}

std::string GameHelper::GetValidPlayerName() {
  const ModelRoot* root = ModelRoot::Current();
  return game::GetValidPlayerName(root && root->LocalPlayerInfo ? &root->LocalPlayerInfo->Blob : nullptr);
}

std::string GameHelper::TraceSource(const Transform& transform) {
  std::string path;
  // Climbs from the object to its root and puts each name in front: C under B under A gives
  // "/A/B/C".
  for (const SceneObject* one = &transform.object(); one; one = one->parent()) path = "/" + one->name() + path;
  return path;
}

SceneObject& GameHelper::AddChild(SceneObject* parent) {
  SceneObject& made = engine::makeObject("GameObject", parent);
  if (parent) made.setLayer(parent->layer());
  return made;
}

// Returns a pointer because a null prefab gives null, while the overload above makes an object in
// any case. The layer is not taken from the parent here.
SceneObject* GameHelper::AddChild(SceneObject* parent, const SceneObject* prefab) {
  if (!prefab) return nullptr;
  return &engine::copy(*prefab, parent, parent ? engine::Attach::Fresh : engine::Attach::AsIs);
}

void GameHelper::Reset(Transform& transform) {
  auto* rect = transform.object().get<engine::Rect>();
  rect ? rect->setAnchored(glm::vec3(0)) : transform.setLocalPosition(glm::vec3(0));
  transform.setLocalRotation(glm::quat(1, 0, 0, 0));
  transform.setLocalScale(glm::vec3(1));
}

void GameHelper::SetParentAndReset(SceneObject* object, SceneObject* parent) {
  if (!object || !parent) return;
  // The parent is set before the reset, because the reset values are relative to it.
  object->setParent(parent);
  Reset(object->transform());
  object->setLayer(parent->layer());
}

void GameHelper::DisableGraphics(SceneObject* object) {
  if (!object) return;
  const auto hide = [](engine::Component& one) {
    if (dynamic_cast<engine::Animator*>(&one) || dynamic_cast<engine::Visible*>(&one)) one.setEnabled(false);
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
  // DEFAULT_LAYER is used as a mask but `layer` as a bit number: layer 5 adds the bit 32. The
  // camera's other bits stay, and a camera that does not draw the default layer keeps its mask.
  if (changeCullingMask && camera && (camera->mask & DEFAULT_LAYER) != 0)
    camera->mask = (camera->mask & ~DEFAULT_LAYER) | 1u << layer;
  for (SceneObject* child : object.children()) SetLayer(*child, layer, changeCullingMask);
}

engine::Camera* GameHelper::FindCameraForLayer(int layer, std::span<engine::Camera* const> cameras) {
  // The first match wins, so the order of the cameras decides when several draw the layer. The
  // entries must not be null.
  for (engine::Camera* camera : cameras) {
    if (camera->draws(layer)) return camera;
  }
  return nullptr;
}

void GameHelper::MatchLocal(Transform& transform, const Transform& other) {
  auto* to = transform.object().get<engine::Rect>();
  const auto* from = other.object().get<engine::Rect>();
  // Objects with and without a Rect can be mixed. A Rect that follows a plain transform takes x
  // and y and keeps its own z; a plain transform that follows a Rect gets z = 0.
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
  // With a local scale of 1, scale() shows what the parents contribute, and dividing by it gives
  // the local scale needed. Under a parent scaled by 2, a world scale of 6 needs 3.
  transform.setLocalScale(glm::vec3(1));
  transform.setLocalScale(other.scale() / transform.scale());
}

// Compares the path from its end upwards: for "Menu/Panel/Button" the object must be Button, its
// parent Panel and the next one Menu. The path need not begin at a root, and startsWith loosens
// the last name alone.
bool GameHelper::IsValidPath(const SceneObject& object, const std::string& elementName, bool startsWith) {
  const auto isNamed = [](const SceneObject& one, const std::string& name) {
    return one.name() == name || one.name() == name + "(Clone)";
  };
  const std::vector<std::string> path = base::split(elementName, "/");
  if (startsWith ? !object.name().starts_with(path.back()) : !isNamed(object, path.back())) return false;
  const SceneObject* above = object.parent();
  // The test lowers i before the body runs, so three parts check places 1 and 0 and the unsigned
  // index does not wrap inside the loop.
  for (size_t i = path.size() - 1; i-- > 0; above = above->parent()) {
    if (!above || !isNamed(*above, path[i])) return false;
  }
  return true;
}

SceneObject* GameHelper::FindObjectByName(const std::string& name, bool startsWith) {
  // A plain name goes to the world's own search, where startsWith has no effect; the name with
  // "(Clone)" is the second choice.
  if (name.find(ELEMENT_PATH_DELIMITER) == std::string::npos) {
    SceneObject* found = engine::World::current().find(name);
    return found ? found : static_cast<SceneObject*>(engine::World::current().find(name + "(Clone)"));
  }
  const std::vector<SceneObject*> all = FindObjectsByName(name, startsWith);
  return all.empty() ? nullptr : all.front();
}

std::vector<SceneObject*> GameHelper::FindObjectsByName(const std::string& name, bool startsWith) {
  std::vector<SceneObject*> found;
  const std::function<void(SceneObject&)> look = [&](SceneObject& object) {
    // An inactive object hides its whole subtree from the search.
    if (!object.active()) return;
    if (IsValidPath(object, name, startsWith)) found.push_back(&object);
    for (SceneObject* child : object.children()) look(*child);
  };
  // Parents are entered before their children and roots in their given order, which decides what
  // FindObjectByName() returns for a path.
  for (SceneObject* root : engine::World::current().roots()) look(*root);
  return found;
}

}  // namespace game
