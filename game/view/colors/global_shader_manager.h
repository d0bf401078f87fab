// The scene's light, authored on its sun, and effects on the whole board: it pales around what the player looks at or
// holds, and bends slightly under the building they hold.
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
  // The current scene's. A scene without one gets the board's default evening light.
  static GlobalShaderManager& Instance();
  static GlobalShaderManager* Find();  // null if there is none yet

  // ---- authored ----
  engine::Ref<engine::SharedAsset<engine::Texture>> SpecularCube;
  engine::Color rimLight{0.10f, 0.065f, 0.04f}, ambientLight{0.46f, 0.44f, 0.70f}, shadowLight{0.44f, 0.31f, 0.29f};
  engine::Color CannotAffordMergeTint{1, 0.35f, 0.35f, 0.7f};
  float mergeDarkening = 0;  // remaining colour while a building is held
  float MasterIntensity = 1, AmbientIntensity = 1.5f, DiffuseIntensity = 1.5f, SpecularIntensity = 0.5f,
        CameraExposure = 1;

  // A rectangle of ground that keeps its colours: centre, side lengths, and how much everything else pales.
  void SetSpotLight(glm::vec2 middle, glm::vec2 sides, float power);
  void SetSpotLight(glm::vec2 middle, float size, float power) { SetSpotLight(middle, glm::vec2(size), power); }
  void SetBend(glm::vec2 position);
  // Offset from a held building to the place where it would be put down.
  void SetFootprintOffset(const glm::vec3& offset);
  // `owner`: the change ends with this object.
  void ShowGrid(engine::SceneObject& owner, bool isShown);  // tile lines, shown while planning
  Observable<float> MergeFade{1};                           // 0: a building is held
  void FadeTo(engine::SceneObject& owner, float merge, float seconds, std::function<void()> then = {});
  void Reset();

  static glm::vec4 StandardizeColorTint(const engine::Color& color, float intensity);  // in linear colour space
  void UpdateConstants() const;                                                        // passes the values on

  void onCreated() override;
  void onLateUpdate() override { UpdateConstants(); }
  void onDestroyed() override;

 private:
  glm::vec4 spotLight_{0}, bend_{0}, footprint_{0};
  Sequence fading_, gridSequence_;
  float gridOpacity_ = 0;
};

}  // namespace game

CITY_FIELDS_OF(game, GlobalShaderManager);
