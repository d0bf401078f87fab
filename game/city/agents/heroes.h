// The player's heroes on the streets: which of them go out, and which errands they offer to run for the player. Those
// who have been at home longest go first. Names that others know call an errand a `CitizenAction`.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/city/agents/citizen.h"
#include "game/city/board/tile_getter.h"

namespace game {

struct ProtoCitizenAction;

class Heroes final : public CitizenSender {
 public:
  explicit Heroes(AgentContext& context) : context_(context) {}

  void CheckSoon() { checksSoon_ = true; }  // call when more heroes may be needed
  void Update();
  void Reset();

  void OnSetOut(std::shared_ptr<Citizen> hero) override;
  void OnReturned(const Citizen& hero) override;
  bool IsWandering(int32_t number) const override { return wandering_.contains(number); }
  const base::OrderedMap<int32_t, std::shared_ptr<Citizen>>& Wandering() const { return wandering_; }

  // The errand's target tile for this hero, or null if there is none now.
  std::optional<int32_t> GetCitizenActionTarget(const Citizen& hero, const ProtoCitizenAction& errand);
  // Sends the hero on the errand. False if it has no target now.
  bool ExecuteCitizenAction(Citizen& hero, const ProtoCitizenAction& errand);

  // Gives the player what a hero has brought back from an errand (`LootAmount`). Show it arriving before this call.
  // `onEnd` is called even if the action is refused.
  void Collect(int32_t errandNumber, std::function<void()> onEnd);

  // Developer settings: heroes offer all their errands equally often; every hero offers some.
  bool EquallyWeightCitizenActions = false, PickAllCitizens = false;

 private:
  struct Choice {
    std::shared_ptr<CitizenData> data;
    const ProtoCitizen* record = nullptr;
    int32_t index = 0;
  };
  void spawn();
  Choice chooseHero() const;
  TileSet sourceBuildings(const ProtoCitizen& record) const;
  void makeOffer();
  void makeOffers(int32_t count);  // now, and one more after each pause
  std::vector<std::string> drawErrands(const Citizen& hero) const;
  int32_t randomFromSetting(const char* setting, int32_t scale, int32_t otherwise) const;

  AgentContext& context_;
  TileSet queued_;  // hero numbers whose trip is being planned or waits for a free road
  base::OrderedMap<int32_t, std::shared_ptr<Citizen>> wandering_;
  int32_t pendingOffers_ = 0;  // offers for the next heroes to set out
  bool checksSoon_ = false;
};

}  // namespace game
