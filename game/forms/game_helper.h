// Small helpers for texts, times, scene objects and paths.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "base/text/date.h"
#include "engine/draw/camera.h"
#include "engine/scene/world.h"
#include "game/shell/sound.h"
#include "game/shell/translate.h"

namespace game {

// Gathers static helpers that keep no state, so that callers reach the text functions, the scene
// tree and the cameras through one name. The short text and time calls hand their arguments on to
// the functions of the same name in the namespace. The searches written out here take pointers
// that may be null and go up through `above`, or down through `find` and the children. The typed
// `AddChild` builds on the untyped one, and the camera search without a list passes all cameras to
// the one that takes it.
struct GameHelper {
  static constexpr uint32_t DEFAULT_LAYER = 1;  // bit mask of layer 0
  static constexpr const char* PlatformId = "Android";
  static constexpr std::string_view ELEMENT_PATH_DELIMITER = "/";
  static constexpr int32_t SECONDS_IN_A_DAY = 86400, SECONDS_IN_A_HOUR = 3600, SECONDS_IN_A_MIN = 60;

  // ---- texts ----
  static std::string T(const std::string& package, const std::string& key,
                       const sdk::localization::NamedReplacements& words = {}) {
    // The `game::` prefix is needed here and in the other forwarding calls: inside the struct the
    // plain name finds the static member first, which would then call itself without end.
    return game::T(package, key, words);
  }
  static std::string T2(const std::string& package, const std::string& key,
                        const std::vector<base::Any>& replacements = {});  // names and values, alternating
  static sdk::localization::TokenPtr TK(const std::string& package, const std::string& key,
                                        std::optional<double> count = {}) {
    return game::TK(package, key, count);
  }
  static sdk::localization::TokenPtr TN(const std::string& name, std::optional<sdk::localization::Gender> gender = {});
  static bool LocKeyExists(const std::string& package, const std::string& key) {
    return game::LocKeyExists(package, key);
  }
  static std::string SecondsAsFormattedString(int32_t seconds, int32_t partLimit = INT32_MAX, bool allowDays = true) {
    return game::SecondsAsFormattedString(seconds, partLimit, allowDays);
  }
  static std::string GetValidPlayerName();                          // the current player's
  static base::Date UnixTimeStampToDateTime(double unixTimeStamp);  // in local time

  // `std::type_identity_t` keeps the arguments out of the deduction, so the types come from the
  // action alone: with a `std::function<void(float)>`, the argument 5 is converted to float
  // instead of causing a conflict. An empty action is skipped, since calling it would throw
  // `std::bad_function_call`.
  template <class... T>
  static void Raise(const std::function<void(T...)>& action, std::type_identity_t<T>... arguments) {
    if (action) action(arguments...);
  }
  // An empty function gives the default instead of throwing. The caller builds that default in
  // either case, so it should be cheap and without side effects.
  template <class T>
  static T Raise(const std::function<T()>& function, std::type_identity_t<T> defaultValue) {
    return function ? function() : defaultValue;
  }
  static float ShiftAudioPitch(int32_t step) { return game::ShiftAudioPitch(step); }

  // ---- parents and children; null gives null ----
  static std::string TraceSource(const engine::Transform& transform);  // "/Canvas/Panel/Button"
  template <class T>
  static T* FindInParents(const engine::SceneObject* object) {
    return object ? object->above<T>() : nullptr;
  }
  template <class T>
  static T* GetComponentInParents(const engine::Transform* transform) {
    return transform ? transform->object().above<T>() : nullptr;
  }
  // Asks the object itself first, then goes down child by child, depth first, and each level tries
  // the whole name again from its own position. If several places match, the object's own `find`
  // wins, then the earliest child whose branch has a match.
  static engine::SceneObject* FindInChildren(const engine::SceneObject* object, std::string_view name) {
    if (!object) return nullptr;
    engine::SceneObject* found = object->find(name);
    for (const engine::SceneObject* child : object->children()) {
      // Once something is found, the remaining children are still visited but no longer searched,
      // so a later match cannot replace an earlier one.
      if (!found) found = FindInChildren(child, name);  // a path may begin anywhere
    }
    return found;
  }
  static bool IsAncestor(const engine::Transform& ancestor, const engine::Transform& test) {
    return test.object().isBelow(ancestor.object());
  }
  static void RemoveAllChildren(engine::SceneObject& object) { engine::destroyChildren(object); }
  static engine::SceneObject& AddChild(engine::SceneObject* parent);
  static engine::SceneObject* AddChild(engine::SceneObject* parent, const engine::SceneObject* prefab);
  // Null has two meanings here: no copy was made, or the copy has no T. In the second case the new
  // object exists all the same, and the caller holds no pointer to it.
  template <class T>
  static T* AddChild(engine::SceneObject* parent, const engine::SceneObject* prefab) {
    engine::SceneObject* made = AddChild(parent, prefab);
    return made ? made->get<T>() : nullptr;
  }
  static void Reset(engine::Transform& transform);
  static void SetParentAndReset(engine::SceneObject* object, engine::SceneObject* parent);

  // Includes all children. Null does nothing.
  static void DisableGraphics(engine::SceneObject* object);
  static void SetEffectColor(engine::SceneObject* object, const engine::Color& color);
  // With `changeCullingMask`, a camera that drew layer 0 draws the new layer instead.
  static void SetLayer(engine::SceneObject& object, int layer, bool changeCullingMask = false);
  // Takes the cameras as a list, so that a caller can limit the search to some of them.
  static engine::Camera* FindCameraForLayer(int layer, std::span<engine::Camera* const> cameras);
  static engine::Camera* FindCameraForLayer(int layer) { return FindCameraForLayer(layer, engine::Camera::all()); }

  static void MatchLocal(engine::Transform& transform, const engine::Transform& other);
  static void MatchWorld(engine::Transform& transform, const engine::Transform& other);

  // Whether the names of the object and its parents match a path like "Canvas/Panel/Button". Copies match, too.
  static bool IsValidPath(const engine::SceneObject& object, const std::string& elementName, bool startsWith = false);
  static engine::SceneObject* FindObjectByName(const std::string& name, bool startsWith = false);
  static std::vector<engine::SceneObject*> FindObjectsByName(const std::string& name, bool startsWith = false);
};

}  // namespace game
