/*
 * Holds the light and the board-wide effects of a scene and passes them to the shaders as global
 * values. The setters for spotlight, bend and footprint only store their value; UpdateConstants
 * sends the whole state on each late update. The merge fade takes the same path through MergeFade,
 * whereas the grid's opacity is sent directly by its own tween. The component registers itself as
 * the singleton when it is created, and Instance builds a sun with default light if none is
 * registered.
 */
#include "game/view/colors/global_shader_manager.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/draw/light.h"
#include "engine/scene/world.h"

namespace game {

GlobalShaderManager* GlobalShaderManager::Find() { return engine::singleton<GlobalShaderManager>.get(); }

GlobalShaderManager& GlobalShaderManager::Instance() {
  if (!Find()) {
    engine::SceneObject& sun = engine::makeObject("Sun");
    sun.transform().setEuler({35.4f, 121, 0});
    sun.add<engine::Light>().color = {1, 0.8627f, 0.6314f};
    sun.add<GlobalShaderManager>().AmbientIntensity = 1;
  }
  // Relies on onCreated having registered the new component while it was being added; otherwise
  // Find would still return null.
  return *Find();
}

void GlobalShaderManager::onCreated() {
  engine::singleton<GlobalShaderManager> = this;
  UpdateConstants();
}

// The global values do not belong to this component and would outlast it, so the fades, the
// spotlight and the grid are switched off here.
void GlobalShaderManager::onDestroyed() { Reset(); }

// Squaring approximates the step from display colours to linear ones: a channel of 0.5 at
// intensity 2 becomes 0.25 * 2 = 0.5. The colour's own alpha is ignored.
glm::vec4 GlobalShaderManager::StandardizeColorTint(const engine::Color& color, float intensity) {
  return {color.r * color.r * intensity, color.g * color.g * intensity, color.b * color.b * intensity, 1};
}

void GlobalShaderManager::UpdateConstants() const {
  engine::ValueBlock& values = engine::globalValues();
  const auto send = [&values](engine::PropertyId id, const glm::vec4& value) { values.set(id, value); };
  const auto color = [](const engine::Color& value) { return glm::vec4(value.r, value.g, value.b, value.a); };
  static const engine::PropertyId kCube = engine::propertyId("_SpecCube"), kExposure = engine::propertyId("_Exposure"),
                                  kLightDir = engine::propertyId("_LightDir"),
                                  kLightColor = engine::propertyId("_LightColor"),
                                  kAmbient = engine::propertyId("_AmbientColor"),
                                  kRim = engine::propertyId("_RimColor"), kShadow = engine::propertyId("_ShadowColor"),
                                  kSpot = engine::propertyId("_SpotLight"), kBend = engine::propertyId("_BendParams"),
                                  kFade = engine::propertyId("_MergeFade"), kGlow = engine::propertyId("_MergeGlow"),
                                  kTint = engine::propertyId("_TintColor"),
                                  kFootprint = engine::propertyId("_FootprintOffset");
  // Without a cube, the texture that was set before stays in place.
  if (SpecularCube) values.set(kCube, SpecularCube->value);
  // MasterIntensity scales the ambient, diffuse and specular parts together; CameraExposure
  // travels in the fourth component and is not scaled.
  send(kExposure, {MasterIntensity * AmbientIntensity, MasterIntensity * DiffuseIntensity,
                   MasterIntensity * SpecularIntensity, CameraExposure});
  const auto* light = object().get<engine::Light>();
  // Negated, so that the vector points towards the light. Without a light the old direction
  // remains, but the colour sent next is zero.
  if (light) send(kLightDir, glm::vec4(-glm::normalize(transform().forward()), 0));
  send(kLightColor, light ? StandardizeColorTint(light->color, light->intensity) : glm::vec4(0));
  send(kAmbient, color(ambientLight));
  send(kRim, color(rimLight));
  send(kShadow, color(shadowLight));
  send(kSpot, spotLight_);
  send(kBend, bend_);
  const float merge = std::clamp(MergeFade.Value(), 0.0f, 1.0f);
  // Maps the fade from 0..1 to mergeDarkening..1. With a mergeDarkening of 0.2, a fade of 0.5
  // gives 0.2 + 0.8 * 0.5 = 0.6. The glow runs the opposite way, from 1 down to 0.
  values.set(kFade, mergeDarkening + (1 - mergeDarkening) * merge);
  values.set(kGlow, 1 - merge);
  send(kTint, color(CannotAffordMergeTint));
  send(kFootprint, footprint_);
}

void GlobalShaderManager::SetSpotLight(glm::vec2 middle, glm::vec2 sides, float power) {
  // Packs both side lengths into one number to fit the vector: 3 by 4 becomes 3 + 1 / 5 = 3.2. The
  // two can be told apart only while sides.x is whole and sides.y is above 0.
  spotLight_ = {middle, sides.x + 1 / (sides.y + 1), power};
}

void GlobalShaderManager::SetBend(glm::vec2 position) { bend_ = {position, 0, 0}; }
void GlobalShaderManager::SetFootprintOffset(const glm::vec3& offset) { footprint_ = glm::vec4(offset, 0); }

void GlobalShaderManager::ShowGrid(engine::SceneObject& owner, bool isShown) {
  constexpr float kSeconds = 0.25f;
  gridSequence_.Reset();
  // Starts from the present opacity, so that switching back halfway continues without a jump. Each
  // step stores the opacity as well as sending it, because UpdateConstants does not include it.
  gridSequence_.Number(
      engine::Ref<engine::SceneObject>(&owner), gridOpacity_, isShown ? 1.0f : 0.0f, kSeconds, Ease::EaseInOutSine,
      [this](float now) { engine::globalValues().set(engine::propertyId("_GridFade"), gridOpacity_ = now); });
}

void GlobalShaderManager::FadeTo(engine::SceneObject& owner, float merge, float seconds, std::function<void()> then) {
  fading_.Reset();
  // Starts from the present value for the same reason as the grid. The steps reach the shaders
  // with the next UpdateConstants.
  fading_.Number(
      engine::Ref<engine::SceneObject>(&owner), MergeFade.Value(), merge, seconds, Ease::EaseInOutSine,
      [this](float now) { MergeFade.SetValue(now); }, 0, std::move(then));
}

void GlobalShaderManager::Reset() {
  // Both tweens are reset before the values are set, or a running one could overwrite them with
  // its next step.
  fading_.Reset();
  gridSequence_.Reset();
  engine::globalValues().set(engine::propertyId("_GridFade"), gridOpacity_ = 0);
  MergeFade.SetValue(1);
  SetSpotLight({0, 0}, {1, 1}, 0);
  UpdateConstants();
}

}  // namespace game

CITY_TABLE_OF(game, GlobalShaderManager, field<&T::SpecularCube>("SpecularCube"), field<&T::rimLight>("rimLight"),
              field<&T::ambientLight>("ambientLight"), field<&T::shadowLight>("shadowLight"),
              field<&T::CannotAffordMergeTint>("CannotAffordMergeTint"), field<&T::mergeDarkening>("mergeDarkening"),
              field<&T::MasterIntensity>("MasterIntensity"), field<&T::AmbientIntensity>("AmbientIntensity"),
              field<&T::DiffuseIntensity>("DiffuseIntensity"), field<&T::SpecularIntensity>("SpecularIntensity"),
              field<&T::CameraExposure>("CameraExposure"));
