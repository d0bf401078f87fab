/*
 * Hands values for the whole board to the shaders as global properties. The grid and the paling
 * each have their own sequence, which is stopped before a new fade starts from the present value,
 * so a change of direction does not jump.
 */
#include "game/view/global_shader_manager.h"

#include <algorithm>

#include "base/data/per_run.h"
#include "engine/draw/light.h"
#include "engine/scene/safely.h"

namespace game {

static base::PerRun<GlobalShaderManager> managers;
GlobalShaderManager& GlobalShaderManager::Instance() { return *managers; }

static void send(std::string_view name, const glm::vec4& value) {
  engine::globalValues().set(engine::propertyId(name), value);
}

GlobalShaderManager::GlobalShaderManager() {
  // Whoever sets `MergeFade` reaches the shaders through this. Only the value sent is clamped.
  faded_ = MergeFade.Changed.on(engine::safely([this] {
    engine::globalValues().set(engine::propertyId("_MergeFade"), std::clamp(MergeFade.Value(), 0.0f, 1.0f));
  }));
}

void GlobalShaderManager::SetSpotLight(glm::vec2 middle, glm::vec2 sides, float power) {
  // Packs both sides into one number: 3 and 4 become 3.2. They can be told apart again only if the
  // first is whole and the second above 0.
  send("_SpotLight", {middle, sides.x + 1 / (sides.y + 1), power});
}

void GlobalShaderManager::SetBend(glm::vec2 place) { send("_BendParams", {place, 0, 0}); }

void GlobalShaderManager::ShowGrid(engine::SceneObject& city, bool shown) {
  constexpr float kSeconds = 0.25f;
  grid_.Reset();
  grid_.Number(engine::Ref<engine::SceneObject>(&city), gridNow_, shown ? 1.0f : 0.0f, kSeconds, Ease::EaseInOutSine,
               [this](float now) { engine::globalValues().set(engine::propertyId("_GridFade"), gridNow_ = now); });
}

void GlobalShaderManager::FadeTo(engine::SceneObject& city, float merge, float seconds, std::function<void()> then) {
  fading_.Reset();
  fading_.Number(
      engine::Ref<engine::SceneObject>(&city), MergeFade.Value(), merge, seconds, Ease::EaseInOutSine,
      [this](float now) { MergeFade.SetValue(now); }, 0, std::move(then));
}

void GlobalShaderManager::Reset() {
  // Running fades must stop first, or they would overwrite the values set below.
  fading_.Reset();
  grid_.Reset();
  engine::globalValues().set(engine::propertyId("_GridFade"), gridNow_ = 0);
  MergeFade.SetValue(1);
  SetSpotLight({0, 0}, {1, 1}, 0);
}

}  // namespace game
