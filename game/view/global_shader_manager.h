// The light of the scene, authored on its sun, and how the whole board answers what the player does: it pales around
// what he looks at or holds, and sinks a little under the building in his hand.
//
//   {"name": "Sun", "rotation": [35, 121, 0], "Light": {"color": "#FFDCA1"}, "GlobalShaderManager":
//   {"DiffuseIntensity": 1.5}}
#pragma once

#include <glm/vec2.hpp>

#include "base/data/field_table.h"
#include "engine/draw/texture.h"
#include "engine/motion/color.h"
#include "engine/scene/asset.h"
#include "game/data/observable/observable.h"
#include "game/view/tween/tween.h"

namespace game {

class GlobalShaderManager final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Globals;
  // Of the scene on show. One without its own gets the evening light of the board.
  static GlobalShaderManager& Instance();
  static GlobalShaderManager* Find();  // none: nobody has asked yet

  // ---- authored ----
  engine::Ref<engine::SharedAsset<engine::Texture>> SpecularCube;
  engine::Color rimLight{0.10f, 0.065f, 0.04f}, ambientLight{0.46f, 0.44f, 0.70f}, shadowLight{0.44f, 0.31f, 0.29f};
  engine::Color CannotAffordMergeTint{1, 0.35f, 0.35f, 0.7f};
  float mergeDarkening = 0;  // what is left of the colours while a building is in the hand
  float MasterIntensity = 1, AmbientIntensity = 1.5f, DiffuseIntensity = 1.5f, SpecularIntensity = 0.5f,
        CameraExposure = 1;

  // The ground that keeps its colour: its middle, its sides, and how much the rest has paled.
  void SetSpotLight(glm::vec2 middle, glm::vec2 sides, float power);
  void SetBend(glm::vec2 place);
  void SetFootprintOffset(const glm::vec3& offset);      // from where a building is held to where it would stand
  void ShowGrid(engine::SceneObject& city, bool shown);  // the tiles, while something is planned on them
  Observable<float> MergeFade{1};                        // 0: a building is in the hand
  void FadeTo(engine::SceneObject& city, float merge, float seconds, std::function<void()> then = {});
  void Reset();

  static glm::vec4 StandardizeColorTint(const engine::Color& color, float intensity);  // as light counts it
  void UpdateConstants() const;                                                        // to all shaders

  void onCreated() override;
  void onLateUpdate() override { UpdateConstants(); }
  void onDestroyed() override;

 private:
  glm::vec4 spotLight_{0}, bend_{0}, footprint_{0};
  Sequence fading_, grid_;
  float gridNow_ = 0;
};

}  // namespace game

CITY_FIELDS_OF(game, GlobalShaderManager);
