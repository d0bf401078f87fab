// Shows the people and cars of the city.
#pragma once

#include <set>
#include <unordered_map>

#include "engine/draw/camera.h"
#include "game/play/city/gates.h"
#include "game/shell/bindable.h"
#include "game/view/life/agent_pool.h"

namespace game {

class Mover;
struct CityRoot;
struct Tappable;

// Each late update walks the simulation's agents, asks the pool for a view of each new one, and
// then moves and shows the views. The maps are keyed by the agent's address, so forget() must
// clear them when an agent goes, or a later one at the same address would inherit its entries.
class CityLife final : public engine::Component {
 public:
  void Initialize(CityRoot& root);  // `root` must outlive this
  void onLateUpdate() override;
  void AddTappable(std::vector<Tappable>& found);
  void Tap(const Agent& agent);
  engine::SceneObject* ViewOf(const Agent& agent) const {  // null until it has been shown
    const auto found = views_.find(&agent);
    return found == views_.end() ? nullptr : found->second.get();
  }

 private:
  uint64_t appearanceSeedOf(const Agent& agent) const;
  void forget(const Agent& agent);
  void keepInSight(const glm::vec2& position);
  void updateOfferBubble(const std::shared_ptr<Agent>& agent, engine::SceneObject& view);
  void reactToTap(Agent& agent, engine::SceneObject& view);
  void showMoney(const Agent& agent, const engine::SceneObject& view);
  void passGate(const Agent& agent, Mover& mover);
  void prepareInteractions(Agent& agent, engine::SceneObject& view);

  CityRoot* root_ = nullptr;
  CityAgentPool pool_;
  std::optional<Gates> gates_;
  std::unordered_map<const Agent*, engine::Ref<engine::SceneObject>> views_;
  // Heroes who have a bubble now. Comparing this with their offers spawns or kills a bubble only
  // when the offer changes.
  std::set<const Agent*> markedHeroes_;
  std::unordered_map<const Agent*, engine::Ref<engine::SceneObject>> coins_;
  // One car can pass several buildings, hence several entries for a key.
  std::unordered_multimap<const Agent*, engine::Ref<engine::SceneObject>> interactions_;
};

}  // namespace game

AUTHORED(CityLife);
