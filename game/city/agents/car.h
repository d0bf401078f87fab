// A car on an outing, on a tour of deliveries, or a truck that brings new people to the city. It earns while it
// drives, at fixed moments of the trip.
#pragma once

#include "base/data/event.h"
#include "base/data/ordered.h"
#include "game/city/agents/agent.h"
#include "game/data/records/loot.h"

namespace game {

struct ProtoBuilding;
struct ProtoCar;

class Car final : public Agent {
 public:
  enum class Purpose : int32_t { GO_ON_OUTING, SPECIAL_DELIVERY, TAXI };
  enum class State : int32_t { EMPTY_OUT, EMPTY_BACK, MONEY, TAPPED };
  using Payload = base::OrderedMap<std::string, int32_t>;

  // What it is doing, for display: a text key and two buildings.
  struct Job {
    std::string key;
    int32_t from = 0, to = 0;
    std::string fromId = {}, toId = {};  // what stood there when this part of the trip began
  };
  // An effect at a building on the way, by template id; views show it on the car's timeline.
  struct Interaction {
    std::string prefab;
    TileCoordinates building;
    float time = 0;
  };

  // It sets out once the street is free. `hurries`: the player is waiting to see it.
  static void Send(AgentContext& context, Purpose purpose, game::Route route, bool hurries = false);

  AgentKind Kind() const override { return isTruck() ? AgentKind::MovingTruck : AgentKind::Car; }
  const std::string& TemplatePath() const override;
  const std::string& TapSound() const override;
  const ProtoCar& Data() const { return data_; }
  State VisualState() const { return state_; }
  const Job& CurrentJob() const { return job_; }
  const std::vector<Interaction>& Interactions() const { return interactions_; }
  base::Event<> Changed;  // state or job has changed

  // Takes out the coins that it would still bring, and returns their number. For taps.
  int32_t TakeCoins();
  // Number of people who leave a moving truck at its current place; 0 at further calls.
  int32_t LetPeopleOut();

  bool ShouldDelaySpawn() const override;
  bool ShouldCull() const override;
  void Spawn() override;
  void Cull() override;
  void Abandon() override;  // also frees its place at the shop

 private:
  struct Earning {
    int32_t earner = 0;  // tile of the building that gets the money
    std::optional<int32_t> shownAt;
    Payload payload;
  };
  struct Tour;

  Car(AgentContext& context, Purpose purpose, game::Route route, const ProtoCar& data);
  bool isTruck() const { return purpose_ == Purpose::TAXI; }
  void countAsSent();
  void countAsReturned();
  void scheduleEvents() override;
  std::vector<Trip::Passage> passages() const;
  void arrive(Tour& tour, const Trip::Passage& passage);
  void deliver(Tour& tour, float time, int32_t buildingIndex, Payload& atBuilding, Payload& overCar);
  void visit(Tour& tour, float time, int32_t buildingIndex, Payload& atBuilding);
  void earnAt(float time, Earning earning);
  void setAt(float time, State state);
  void setAt(float time, Job job);

  const Purpose purpose_;
  const ProtoCar& data_;
  const int32_t home_;             // first tile of its home building
  const ProtoBuilding* building_;  // if it is removed, waiting cars are cancelled
  State state_ = State::EMPTY_OUT;
  Job job_;
  std::vector<Interaction> interactions_;
  std::vector<std::shared_ptr<Earning>> earnings_;  // still to come, in order
  std::vector<int32_t> reserved_;                   // reserved places at buildings
  bool isInvisible_ = false;                        // the earnings are not shown
  bool hasLetPeopleOut_ = false;                    // a truck whose people have left
};

}  // namespace game
