// The player's heroes on the streets: who goes out, and what he may be asked to do there. Whoever has been at home for
// long comes first.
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

  void Wanted() { wanted_ = true; }  // there may be too few; seen to with the next frame
  void Update();
  void Reset();

  void Use(std::shared_ptr<Citizen> hero);  // he has set out
  void Return(int32_t number);              // he is back home
  bool IsWandering(int32_t number) const { return wandering_.contains(number); }
  const base::OrderedMap<int32_t, std::shared_ptr<Citizen>>& Wandering() const { return wandering_; }

  // Where the action would lead him; none: nowhere now.
  std::optional<int32_t> GetCitizenActionTarget(const Citizen& hero, const ProtoCitizenAction& action);
  bool ExecuteCitizenAction(Citizen& hero, const ProtoCitizenAction& action);

  // What he has brought back from an errand (`lootAmount`) goes to the player; whoever shows it lets it land first.
  // `ended` comes also when it is refused.
  void Collect(int32_t errand, std::function<void()> ended);

  // For those who try the game out.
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
  std::vector<std::string> drawActions(const Citizen& hero) const;
  void pickSome(int32_t count);  // and again after a while
  int32_t drawnFrom(const char* setting, int32_t scale, int32_t otherwise) const;

  CitySim& sim_;
  TileSet queued_;  // by number: their trip is being planned, or waits for a free way
  base::OrderedMap<int32_t, std::shared_ptr<Citizen>> wandering_;
  int32_t toPick_ = 0;  // for the next ones who set out
  bool wanted_ = false;
};

}  // namespace game
