#include "game/view/animation/attached.h"

#include <algorithm>
#include <cctype>

#include "base/data/random.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/shell/model_root.h"

namespace game {

using engine::SceneObject;

static bool sameName(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, [](unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); });
}

static void change(engine::ParticleSystem& system, const ParticleOverride& with) {
  if (with.StartDelayOverride) system.startDelay = with.StartDelay;
  // Whoever changes only the colour forgets the opacity easily.
  if (with.StartColorOverride)
    system.startColor = with.StartColor.a < 0.001f ? with.StartColor.withAlpha(1) : with.StartColor;
  if (!with.ColorOverLifetimeOverride) return;
  system.colorOverLife = with.Gradient;
  auto& alphas = system.colorOverLife.alphas;
  if (std::ranges::none_of(alphas, [](const auto& key) { return key.alpha >= 0.001f; })) alphas.clear();
}

void AttachParticle::onEnabled() {
  if (!Prefab) return;
  SceneObject& made = engine::copy(*Prefab, &object());
  made_ = engine::Ref<SceneObject>(&made);
  made.transform().setLocalPosition(glm::vec3(0));
  if (OverrideScale) made.transform().setLocalScale(transform().localScale());
  if (OverrideLayers) made.setLayers(object().layer());
  made.each<engine::ParticleSystem>(
      [this](engine::ParticleSystem& system) {
        for (const ParticleOverride& one : Overrides) {
          if (sameName(one.ObjName, system.object().name())) change(system, one);
        }
      },
      engine::Search::All);
  auto* main = made.below<engine::ParticleSystem>();
  if (!main) return;
  stopped_ = main->stopped().on([this] { engine::destroy(made_); });
  main->play();
}

void AttachParticle::onDisabled() {
  stopped_ = {};
  engine::destroy(made_);
  made_ = {};
}

void AttachRandomPrefab::onStarted() {
  const ModelRoot* root = ModelRoot::Current();
  const auto count = static_cast<uint32_t>(Prefabs.size());
  if (count == 0) return;
  uint32_t variation = 0;
  if (randomType == RandomType::RANDOM || !root || !root->GameboardModel) {
    variation = static_cast<uint32_t>(base::chance().between(0, static_cast<int32_t>(count)));
  } else {
    const glm::vec3 at = transform().position();
    const auto index = [&](float scale) {
      return TileCoordinates::Index(static_cast<int32_t>(at.x * scale), static_cast<int32_t>(at.z * scale));
    };
    const int32_t seed = index(1) + (randomType == RandomType::WORLD_COORD ? std::abs(index(1000)) : 0);
    GameboardRandom random = root->GameboardModel->GetRNG(seed);
    for (int32_t i = 0; i <= randomOffset; ++i) variation = static_cast<uint32_t>(random.Next());
  }
  if (const auto& chosen = Prefabs[variation % count]) {
    SceneObject& made = engine::copy(*chosen, &object(), engine::Attach::Fresh);
    if (ReplaceSelfWithAttached) made.setParent(object().parent(), engine::Keep::World);
  }
  if (ReplaceSelfWithAttached)
    engine::destroy(engine::Ref<SceneObject>(&object()));
  else
    Prefabs.clear();  // once is enough
}

void BillboardVideo::onEnabled() {
  if (_videoPath.empty()) return FinishedPlaying.raise(true);
  auto& player = object().getOrAdd<engine::VideoPlayer>();
  player.path = _videoPath;
  told_ = false;
  stopFollowing();
  follow(player.prepared(), [this, &player] { show(player); });
  follow(player.ended(), [this] {
    if (!std::exchange(told_, true)) FinishedPlaying.raise(true);
  });
  player.prepare();
}

void BillboardVideo::show(engine::VideoPlayer& player) {
  auto* model = dynamic_cast<engine::MeshRenderer*>(_targetRenderer.get());
  if (!model) return;
  auto materials = model->materials();
  const auto slot = static_cast<size_t>(_rendererMaterialIndex);
  if (slot >= materials.size()) return;
  player.play();
  auto screen = std::make_shared<engine::Material>(*materials[slot]);
  screen->setMainTexture(player.texture());
  materials[slot] = screen;
  model->setMaterials(std::move(materials));
}

void BillboardVideo::Stop() {
  if (auto* player = object().get<engine::VideoPlayer>()) player->stop();
  FinishedPlaying.raise(false);
}

}  // namespace game
