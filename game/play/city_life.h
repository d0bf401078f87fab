// Shows who moves in the city, and the money that waits on roofs for a tap.
#pragma once

#include "engine/draw/camera.h"
#include "game/city/agents/agent_pool.h"
#include "game/view/gameboard_view_city.h"

namespace game {

class Agent;
struct ModelRoot;

class CityLife final : public engine::Component {
 public:
  void follow(ModelRoot& root, GameboardViewCity& city);  // both outlive this
  void onLateUpdate() override;
  // False when nobody is near that place of the screen.
  bool Tap(const engine::Camera& eye, const glm::vec2& point);

 private:
  using Shown = std::unordered_map<int32_t, engine::Ref<engine::SceneObject>>;
  void showAgents();
  void forget(const Agent& agent);
  void answer(Agent& agent, engine::SceneObject& shown);
  void showMoney();
  engine::SceneObject* make(const std::string& path);

  ModelRoot* root_ = nullptr;
  GameboardViewCity* city_ = nullptr;
  CityAgentPool pool_;
  std::unordered_map<const Agent*, engine::Ref<engine::SceneObject>> agents_;
  base::Subscription gone_;
  Shown money_;
};

}  // namespace game

template <>
struct base::Fields<game::CityLife> {
  static constexpr std::span<const Entry> list{};
};
