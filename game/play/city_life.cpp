/*
 * Mirrors the simulation in scene objects once a frame. An agent gets its object from a pool on
 * the first frame it is seen and gives it back when the simulation reports it gone, while coins
 * are matched anew against the waiting rewards each frame. Nothing is shown until follow has
 * supplied the model and the city.
 */
#include "game/play/city_life.h"

#include <cmath>

#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/agents/city_sim.h"
#include "game/shell/model_root.h"

namespace game {

using engine::SceneObject;

namespace {
constexpr float kRoad = 0.004f, kDegrees = 57.29578f;
constexpr float kRoof = 0.35f, kBob = 0.06f, kTurn = 90;  // degrees a second
constexpr const char* kCoin = "Prefabs/Blips/Coin";
}  // namespace

void CityLife::follow(ModelRoot& root, GameboardViewCity& city) {
  root_ = &root;
  // Agents are keyed by address, so an entry has to go with its agent; otherwise a later agent at
  // the same address would inherit the old object.
  gone_ = root.CitySim->OnAgentGone.on([this](const Agent& agent) { forget(agent); });
  city_ = &city;
}

SceneObject* CityLife::make(const std::string& path) {
  const auto original = engine::load<SceneObject>(path);
  return original ? &engine::copy(*original, &object()) : nullptr;
}

void CityLife::onLateUpdate() {
  if (!root_) return;
  showAgents();
  showMoney();
}

void CityLife::showAgents() {
  for (const CitySim::AgentPtr& agent : root_->CitySim->Agents()) {
    const auto [place, fresh] = agents_.try_emplace(&*agent);
    if (fresh) place->second = pool_.Get(agent->TemplatePath(), object());
    SceneObject* shown = place->second.get();
    if (!shown) continue;
    shown->setActive(!agent->IsHidden());
    const Trip::Pose pose = agent->Sample();
    shown->transform().setLocalPosition({pose.position.x, kRoad, pose.position.y});
    // A heading of (0, 1) gives 0 degrees and (1, 0) gives 90, as the second component runs along
    // z.
    shown->transform().setLocalEuler({0, std::atan2(pose.heading.x, pose.heading.y) * kDegrees, 0});
  }
}

void CityLife::forget(const Agent& agent) {
  const auto shown = agents_.extract(&agent);
  if (shown && shown.mapped()) pool_.Release(agent.TemplatePath(), *shown.mapped());
}

void CityLife::showMoney() {
  // Coins still wanted move from money_ into this map. What stays behind has lost its reward,
  // building or anchor, and is destroyed below.
  Shown still;
  const auto time = static_cast<float>(engine::frameTime().now);
  for (const auto& [tile, rewards] : root_->GameboardModel->TapToCollectData) {
    if (rewards->Items().empty()) continue;
    const SceneObject* building = city_->GetBuilding(TileCoordinates(tile));
    const SceneObject* anchor = building ? building->find("CoinAnchor") : nullptr;
    if (!anchor) continue;
    auto found = money_.extract(tile);
    engine::Ref<SceneObject> shown = found ? found.mapped() : engine::Ref<SceneObject>(make(kCoin));
    if (!shown) continue;
    shown->transform().setPosition(anchor->transform().position() + glm::vec3(0, kRoof + kBob * std::sin(time * 3), 0));
    shown->transform().setLocalEuler({0, std::fmod(time * kTurn, 360.0f), 0});
    shown->transform().setLocalScale(glm::vec3(1.6f));
    still.emplace(tile, shown);
  }
  for (const auto& [tile, gone] : money_) engine::destroy(gone);
  money_ = std::move(still);
}

}  // namespace game
