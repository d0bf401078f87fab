// The people who leave a moving truck. They move into nearby homes at once; walkers, each of whom stands for a family,
// only show it.
#pragma once

#include "base/data/event.h"
#include "game/city/agents/citizen.h"

namespace game {

class TripPlanner;

class Walkers final : public CitizenSender {
 public:
  Walkers(AgentContext& context, TripPlanner& planner) : context_(context), planner_(planner) {}

  void Spawn(int32_t people, float x, float z);  // at a position on the board
  void OnReturned(const Citizen& walker) override { OnArrived(walker.Route().data.back(), walker.Data().Level); }
  void OnArrived(TileCoordinates home, int32_t people);

  base::Event<float, float> LeftTruck;            // position where they leave the truck
  base::Event<TileCoordinates, int32_t> MovedIn;  // a walker has arrived: home, people

 private:
  AgentContext& context_;
  TripPlanner& planner_;
};

}  // namespace game
