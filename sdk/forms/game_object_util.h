// Shortcuts to create and arrange scene objects.
#pragma once

#include <glm/gtc/quaternion.hpp>
#include <glm/vec3.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "engine/scene/world.h"
#include "sdk/forms/sprite_renderer.h"
#include "sdk/forms/vector_util.h"

namespace sdk {

// A saved local pose that can be restored.
struct Xform {
  glm::vec3 Position{0}, Scale{1};
  glm::quat Rotation{1, 0, 0, 0};

  Xform() = default;
  explicit Xform(const engine::Transform& transform) { Set(transform); }
  explicit Xform(engine::SceneObject& object) { Set(object.transform()); }
  void Set(const engine::Transform& transform);
  void ApplyTo(engine::SceneObject& object) const;
  static void SetParent(engine::SceneObject& object, engine::SceneObject& parent);  // keeps the local pose
  static void Reset(engine::SceneObject& object) { Xform().ApplyTo(object); }
};

struct GameObjectUtil {
  // A copy of the template at this path; null if there is none. Without a name, the copies are called "Tree_0",
  // "Tree_1" and so on.
  static engine::SceneObject* CreateFromPrefab(std::string_view prefabName, engine::SceneObject* parent = nullptr,
                                               const std::optional<std::string>& name = std::nullopt);
  // The same, but without a name it keeps the template's.
  static engine::SceneObject* CreatePrefabObject(std::string_view prefab,
                                                 const std::optional<std::string>& name = std::nullopt);
  template <class T>
  static T* CreatePrefabScript(std::string_view prefab, const std::optional<std::string>& name = std::nullopt) {
    engine::SceneObject* object = CreatePrefabObject(prefab, name);
    return object ? object->get<T>() : nullptr;
  }
  // A new object with this component, at its parent's place, but not turned with it.
  template <class T>
  static T& CreateObjectScript(std::string_view name, engine::SceneObject* parent = nullptr) {
    engine::SceneObject& object = engine::makeObject(name);
    if (parent) {
      object.setParent(parent, engine::Keep::World);
      object.transform().setLocalPosition({});
      object.transform().setLocalScale(glm::vec3(1));
    }
    return object.add<T>();
  }
  static void DestroyChildren(engine::SceneObject& parent);  // immediately, from the last to the first

  // Gives `newObject` the same sprite, parent and pose.
  static SpriteRenderer* CloneSprite(engine::SceneObject& sourceObject, engine::SceneObject& newObject);

  // Hides all visible effects; `Enable` shows those again that the last call has hidden.
  static void DisableParticleSystems();
  static void EnableParticleSystems();

  // Parents first, inactive ones too.
  template <class T>
  static void GetComponentsInChildren(engine::SceneObject& object, std::vector<T*>& components) {
    object.each<T>([&](T& one) { components.push_back(&one); }, engine::Search::All);
  }
  template <class F>
  static void RecurseGameObjects(engine::SceneObject& object, F&& action) {
    action(object);
    for (size_t i = 0; i < object.children().size(); ++i) RecurseGameObjects(*object.children()[i], action);
  }
};

// Places flat pictures in depth by their height: |y / 25| - 2.4, plus their layer.
struct SpriteUtil {
  static constexpr float RESOLUTION_SCALE = 25, STARTING_ZDEPTH_OFFSET = -2.4f;

  static float GetZSortingOrder(float yPos, float offset = 0);
  static glm::vec3 GetSlopeLocalPosition(const glm::vec3& localPosition, int sortingOrder, float offset = 0);
  static void SetSortingOrder(const engine::Ref<engine::SceneObject>& sprite, int sortingOrder, float offset = 0);
  static void SetPositionWithSortingOrder(engine::Transform& transform, int sortingOrder);  // adds the layer unscaled
  static int GetSortingOrder(const engine::Ref<engine::SceneObject>& sprite);

  static SpriteRenderer& CreateSpriteRendererObject(const engine::Sprite& sprite);
  static void SetColor(const engine::Ref<engine::SceneObject>& sprite, const engine::Color& color);
  // Fits the sprite into the rectangle, from its pivot to its upper corner; does nothing without a sprite.
  static void FitSpriteToRect(engine::SceneObject& sprite, const Rect& rect, float z);
};

}  // namespace sdk
