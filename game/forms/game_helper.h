// Small calls over scene objects, times and names.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "base/text/date.h"
#include "engine/draw/camera.h"
#include "engine/scene/object.h"

namespace game {

struct GameHelper {
  static constexpr uint32_t DEFAULT_LAYER = 1;  // its bit in a mask
  static constexpr const char* PlatformId = "Android";
  static base::Date UnixTimeStampToDateTime(double unixTimeStamp);  // of this device's clock

  template <class... T>
  static void Raise(const std::function<void(T...)>& action, std::type_identity_t<T>... arguments) {
    if (action) action(arguments...);
  }

  // On the object and all below it; none: nothing.
  static void DisableGraphics(engine::SceneObject* object);
  static void SetEffectColor(engine::SceneObject* object, const engine::Color& color);
  // A camera that drew layer 0 draws the new one in its place.
  static void SetLayer(engine::SceneObject& object, int layer, bool changeCullingMask = false);
  static engine::Camera* FindCameraForLayer(int layer, std::span<engine::Camera* const> cameras);
  static engine::Camera* FindCameraForLayer(int layer) { return FindCameraForLayer(layer, engine::Camera::all()); }

  static void MatchLocal(engine::Transform& transform, const engine::Transform& other);
  static void MatchWorld(engine::Transform& transform, const engine::Transform& other);

  // "Canvas/Panel/Button": the object is called so, and so are those above it, copies included.
  static bool IsValidPath(const engine::SceneObject& object, const std::string& elementName, bool startsWith = false);
  static std::vector<engine::SceneObject*> FindObjectsByName(const std::string& name, bool startsWith = false);
};

}  // namespace game
