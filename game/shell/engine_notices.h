// Events between parts of the game that do not know each other, and facts about the program itself.
#pragma once

#include <string>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "base/data/event.h"
#include "engine/scene/object.h"
#include "game/shell/sound.h"

namespace game {

struct JXEngineNotifications {
  // Average frames per second of the last measured stretch, and whether to report it.
  static base::Event<float, bool>& CalibrationRefreshed();
  static void RaiseCalibrationRefreshed(float calibrationIntervalFPS, bool reportStats) {
    CalibrationRefreshed().raise(calibrationIntervalFPS, reportStats);
  }
  // Sounds that animations request. Nothing plays them yet; subscribe here to do so.
  static base::Event<const AudioRequest&>& AudioRequested();
  static void RaiseAudio(const AudioRequest& request) { AudioRequested().raise(request); }
};

struct UIGameNotifications {
  static base::Event<>& OrientationChanged();  // the picture was rotated, not the device
};

struct JXPlugin {
  static std::string GetBundleVersion();
  static std::string GetManufacturer() { return {}; }
  static std::string GetModel();
};

struct JXGameManager {
  static constexpr bool CloudSyncIsBusy = false;
  static constexpr int32_t ReloadCount = 0;  // reloads of what was looked up in templates
};

// Long-lived objects, and the managers that are components of them.
class JXGlobals {
 public:
  static void Register(engine::SceneObject& object);
  template <class T>
  static void Unregister(engine::SceneObject* object) {
    managersByType().erase(typeid(T));
    removeObject(object);
  }
  static void Reset();
  template <class T>
  static T* GetManager() {
    auto& cached = managersByType()[typeid(T)];
    if (cached) return static_cast<T*>(cached.get());
    for (const auto& object : objects()) {
      T* manager = object ? object->template get<T>() : nullptr;
      if (!manager) continue;
      cached = engine::Ref<engine::Component>(manager);
      return manager;
    }
    return nullptr;
  }
  // The manager whose class has this name, if it is a T.
  template <class T>
  static T* GetManager(std::string_view managerName) {
    auto& cached = managersByType()[typeid(T)];
    if (cached) return dynamic_cast<T*>(cached.get());
    for (const auto& object : objects()) {
      if (!object) continue;
      for (const auto& component : object->components()) {
        T* manager = component->type().name == managerName ? dynamic_cast<T*>(component.get()) : nullptr;
        if (!manager) continue;
        cached = engine::Ref<engine::Component>(manager);
        return manager;
      }
      break;  // only the first object is asked
    }
    return nullptr;
  }
  template <class T>
  static std::vector<T*> GetManagers(const engine::SceneObject* object) {
    std::vector<T*> managers;
    for (size_t i = 0; object && i < object->components().size(); ++i) {
      if (T* manager = dynamic_cast<T*>(object->components()[i].get())) managers.push_back(manager);
    }
    return managers;
  }
  template <class T>
  static std::vector<T*> GetManagers() {
    std::vector<T*> managers;
    for (const auto& object : objects()) {
      const std::vector<T*> found = GetManagers<T>(object.get());
      managers.insert(managers.end(), found.begin(), found.end());
    }
    return managers;
  }

 private:
  static std::vector<engine::Ref<engine::SceneObject>>& objects();
  static std::unordered_map<std::type_index, engine::Ref<engine::Component>>& managersByType();
  static void removeObject(engine::SceneObject* object);
};

}  // namespace game
