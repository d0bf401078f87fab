// An agent on foot: one of the player's heroes, who wander and can be sent on errands, or one of the people from a
// moving truck, on the way to a new home.
#pragma once

#include "game/city/agents/agent.h"
#include "game/data/records/agents.h"
#include "game/data/save/player_records.h"

namespace game {

class Citizen;

// What sends people out, and hears from them.
class CitizenSender {
 public:
  virtual bool IsWandering(int32_t) const { return false; }  // a hero who is still out can't set out again
  virtual void OnSetOut(std::shared_ptr<Citizen>) {}
  virtual void OnReturned(const Citizen& citizen) = 0;

 protected:
  ~CitizenSender() = default;
};

class Citizen final : public Agent {
 public:
  // `indexHint`: the hero's position in the player's list.
  static std::shared_ptr<Citizen> Make(AgentContext& context, CitizenSender& sender,
                                       std::shared_ptr<const CitizenData> data, game::Route route, int32_t indexHint);

  AgentKind Kind() const override { return isHero() ? AgentKind::Hero : AgentKind::Walker; }
  const std::string& TemplatePath() const override { return record_.Prefab; }
  const std::string& TapSound() const override { return record_.TapSound; }
  int32_t Number() const { return data_->Number; }
  const CitizenData& Data() const { return *data_; }
  const ProtoCitizen& Record() const { return record_; }

  // Ids of the errands that this hero offers to run for the player.
  const std::vector<std::string>& Errands() const { return errands_; }
  void SetErrands(std::vector<std::string> errands);
  bool OffersErrands() const { return !errands_.empty(); }
  base::Event<> ErrandsChanged;

  void Reroute(game::Route route);  // makes the hero run
  bool IsRunning() const { return isRunning_; }

  bool ShouldDelaySpawn() const override;
  bool ShouldCull() const override { return false; }
  void Spawn() override;
  void Cull() override {}

 private:
  Citizen(AgentContext& context, CitizenSender& sender, std::shared_ptr<const CitizenData> data,
          const ProtoCitizen& record, game::Route route, int32_t indexHint);
  bool isHero() const { return record_.Type == CitizenType::HERO; }
  void planTrip();
  void scheduleEvents() override;

  CitizenSender& sender_;
  const std::shared_ptr<const CitizenData> data_;
  const ProtoCitizen& record_;
  const int32_t indexHint_;
  std::vector<std::string> errands_;
  bool isRunning_ = false, hasSpawned_ = false;
};

}  // namespace game
