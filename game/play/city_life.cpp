#include "game/play/city_life.h"

#include <cmath>

#include "game/city/agents/city_sim.h"
#include "game/shell/model_root.h"

namespace game {

static constexpr float kRoad = 0.004f, kDegrees = 57.29578f;

void CityLife::follow(ModelRoot& root) {
  root_ = &root;
  gone_ = root.CitySim->OnAgentGone.on([this](const Agent& agent) { forget(agent); });
}

void CityLife::onLateUpdate() {
  if (!root_) return;
  for (const CitySim::AgentPtr& agent : root_->CitySim->Agents()) {
    const auto [place, fresh] = agents_.try_emplace(&*agent);
    if (fresh) place->second = pool_.Get(agent->TemplatePath(), object());
    engine::SceneObject* shown = place->second.get();
    if (!shown) continue;
    shown->setActive(!agent->IsHidden());
    const Trip::Pose pose = agent->Sample();
    shown->transform().setLocalPosition({pose.position.x, kRoad, pose.position.y});
    shown->transform().setLocalEuler({0, std::atan2(pose.heading.x, pose.heading.y) * kDegrees, 0});
  }
}

void CityLife::forget(const Agent& agent) {
  const auto shown = agents_.extract(&agent);
  if (shown && shown.mapped()) pool_.Release(agent.TemplatePath(), *shown.mapped());
}

}  // namespace game
