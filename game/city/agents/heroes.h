// The player's heroes on the streets: which of them go out, and what the player can ask them to do there. Those who
// have been at home longest go first.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/city/board/tile_getter.h"

namespace game {

class Citizen;
class CitySim;
struct CitizenData;
struct ProtoCitizen;
struct ProtoCitizenAction;

class Heroes {
 public:
  explicit Heroes(CitySim& sim) : sim_(sim) {}

  void CheckSoon() { checksSoon_ = true; }  // call when more heroes may be needed
  void Update();
  void Reset();

  void Use(std::shared_ptr<Citizen> hero);  // call when the hero has set out
  void Return(int32_t number);              // call when the hero is home again
  bool IsWandering(int32_t number) const { return wandering_.contains(number); }
  const base::OrderedMap<int32_t, std::shared_ptr<Citizen>>& Wandering() const { return wandering_; }

  // The action's target tile for this hero, or null if there is none now.
  std::optional<int32_t> GetCitizenActionTarget(const Citizen& hero, const ProtoCitizenAction& action);
  bool ExecuteCitizenAction(Citizen& hero, const ProtoCitizenAction& action);

  // Gives the player what a hero has brought back from an errand (`LootAmount`). Show it arriving before this call.
  // `onEnd` is called even if the action is refused.
  void Collect(int32_t errand, std::function<void()> onEnd);

  // Developer settings.
  bool EquallyWeightCitizenActions = false, PickAllCitizens = false;

 private:
  struct Choice {
    std::shared_ptr<CitizenData> data;
    const ProtoCitizen* record = nullptr;
    int32_t index = 0;
  };
  void spawn();
  Choice pickCitizen() const;
  TileSet sourceBuildings(const ProtoCitizen& record) const;
  void pickCitizenActions();
  std::vector<std::string> pickRandomActions(const Citizen& hero) const;
  void offerActions(int32_t count);  // repeats after a while
  int32_t randomFromSetting(const char* setting, int32_t scale, int32_t otherwise) const;

  CitySim& sim_;
  TileSet queued_;  // hero numbers whose trip is being planned or waits for a free road
  base::OrderedMap<int32_t, std::shared_ptr<Citizen>> wandering_;
  int32_t pendingOffers_ = 0;  // offers for the next heroes to set out
  bool checksSoon_ = false;
};

}  // namespace game
