/*
 * Owns the shared events and the registry of long-lived objects. Each is a static inside a
 * function, made at its first use, so it exists however early another part subscribes or
 * registers. The managers by type are a cache that GetManager fills from the object list.
 */
#include "game/shell/engine_notices.h"

#include <algorithm>

#include "engine/device/facts.h"
#include "sdk/core/device_info.h"

namespace game {

base::Event<float, bool>& JXEngineNotifications::CalibrationRefreshed() {
  static base::Event<float, bool> event;
  return event;
}

base::Event<const AudioRequest&>& JXEngineNotifications::AudioRequested() {
  static base::Event<const AudioRequest&> event;
  return event;
}

base::Event<>& UIGameNotifications::OrientationChanged() {
  static base::Event<> event;
  return event;
}

std::string JXPlugin::GetBundleVersion() { return engine::deviceFacts().appVersion; }
std::string JXPlugin::GetModel() { return sdk::DeviceInfo::DeviceModel(); }

std::vector<engine::Ref<engine::SceneObject>>& JXGlobals::objects() {
  static std::vector<engine::Ref<engine::SceneObject>> registered;
  return registered;
}

std::unordered_map<std::type_index, engine::Ref<engine::Component>>& JXGlobals::managersByType() {
  static std::unordered_map<std::type_index, engine::Ref<engine::Component>> managers;
  return managers;
}

void JXGlobals::Register(engine::SceneObject& object) {
  const engine::Ref<engine::SceneObject> reference(object);
  // Registering twice has no effect. The order is kept, as GetManager returns the first match.
  if (std::find(objects().begin(), objects().end(), reference) == objects().end()) objects().push_back(reference);
}

void JXGlobals::removeObject(engine::SceneObject* object) {
  if (object) std::erase(objects(), engine::Ref<engine::SceneObject>(*object));
}

void JXGlobals::Reset() {
  objects().clear();
  // Cleared along with the objects, or GetManager could still return a manager whose object is no
  // longer registered.
  managersByType().clear();
}

}  // namespace game
