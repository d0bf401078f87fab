// What templates leave open until the object is on the board: an effect with other colours, one of several things, a
// moving picture.
#pragma once

#include "engine/draw/video.h"
#include "engine/motion/particles.h"
#include "game/shell/bindable.h"

namespace game {

// What an effect changes for the systems of one name below it.
struct ParticleOverride {
  std::string ObjName;  // in any case
  bool StartDelayOverride = false, StartColorOverride = false, ColorOverLifetimeOverride = false;
  float StartDelay = 0;
  engine::Color StartColor;
  engine::Gradient Gradient;
};

// Plays an effect at its object each time that is switched on.
class AttachParticle final : public engine::Component {
 public:
  engine::Ref<engine::SceneObject> Prefab;
  bool OverrideScale = false, OverrideLayers = false;
  std::vector<ParticleOverride> Overrides;
  void onEnabled() override;
  void onDisabled() override;

 private:
  engine::Ref<engine::SceneObject> made_;
  base::Subscription stopped_;
};

// Takes the place of a thing that may look differently at each place of the board, but always the same at one place.
class AttachRandomPrefab final : public engine::Component {
 public:
  enum class RandomType : int32_t { RANDOM, TILE_COORD, WORLD_COORD };
  std::vector<engine::Ref<engine::SceneObject>> Prefabs;
  RandomType randomType = RandomType::WORLD_COORD;
  int32_t randomOffset = 0;
  bool ReplaceSelfWithAttached = true;
  void onStarted() override;
};

// Shows a video on one part of a model, such as the screen of a cinema.
class BillboardVideo final : public engine::Component {
 public:
  std::string _videoPath;
  engine::Ref<engine::Component> _targetRenderer;  // a MeshRenderer
  int32_t _rendererMaterialIndex = 0;
  base::Event<bool> FinishedPlaying;  // true: to its end, or there is nothing to play
  void Stop();
  void onEnabled() override;

 private:
  void show(engine::VideoPlayer& player);
  bool told_ = false;
};

}  // namespace game

template <>
struct base::Names<game::AttachRandomPrefab::RandomType> {
  using E = game::AttachRandomPrefab::RandomType;
  static constexpr EnumName list[] = {
      {"RANDOM", E::RANDOM}, {"TILE_COORD", E::TILE_COORD}, {"WORLD_COORD", E::WORLD_COORD}};
};
AUTHORED(ParticleOverride, ObjName, StartDelayOverride, StartColorOverride, ColorOverLifetimeOverride, StartDelay,
         StartColor, Gradient);
AUTHORED(AttachParticle, Prefab, OverrideScale, OverrideLayers, Overrides);
AUTHORED(AttachRandomPrefab, Prefabs, randomType, randomOffset, ReplaceSelfWithAttached);
AUTHORED(BillboardVideo, _videoPath, _targetRenderer, _rendererMaterialIndex, Stop);
