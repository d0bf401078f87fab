// Computes what the city earns per hour without moving a single car: how many leave each building, where they probably
// go, and what each trip brings. The bank pays by these rates while the player is away.
//
// A run takes some seconds and many frames. Every change of the city starts a new one; until it ends, the data for
// buildings and tiles is empty or partial.
//
// trips.cpp has the stages of a run.
#pragma once

#include "game/city/happiness/happiness_system.h"
#include "game/city/rates/gameboard_model_wrapper.h"
#include "game/city/routing/routing_system.h"
#include "game/data/records/loot.h"

namespace game {

struct ProtoBuilding;

class CitySimFast {
 public:
  using Yields = base::OrderedMap<std::string, float>;  // per hour, by item

  static constexpr float kMinCarsPerHour = 0.001f;  // lower hourly rates count as 0
  // Data of a building that sends cars.
  struct JobData {
    std::vector<int32_t> outingTargets, outingWeights;  // the nearer, the heavier
    float baseCarsSent = 0, carsSent = 0;               // per hour; `carsSent` includes the effect of happiness
    float rawCarsSent = 0;                              // per hour, before losses to crowded targets
    float idealCarsSent = 0;                            // as the building's record has it
    float averageCommuteSeconds = 0;                    // there and back
    Footprint ground;
    int32_t numTiles = 0;  // tiles from which a delivery can start
    float averageNumWaypoints = 0;
  };

  CitySimFast(const CitySession& session, GameboardModel& board, RoutingSystem& routing,
              const HappinessSystem& happiness)
      : db_(session.ProtoDB), board_(board), routing_(routing), happiness_(happiness), session_(session) {}
  ~CitySimFast() { computeRoutine_.stop(); }

  void Recalculate();
  void Update();  // call each frame
  // Lets cars leave before the first run has ended, which then replaces this data.
  void ComputeJobsAtOnce();
  bool Simulating() const { return isSimulating_; }
  // Coins an hour that the city gains if these buildings replace what is on their tiles; negative for a loss. Computed
  // at once, by the rules of a run.
  int32_t CoinsPerHourGained(const GameboardModelWrapper::Changes& changes) const;

  Observable<float> Progress;  // 0: not running
  base::Event<> OnReport, OnSimulatingFinished;
  const JobData* GetJobData(int32_t source) const { return jobs_.find(source); }  // null until computed
  // By item. "CarSent" and "CarArrive" count cars; ids that end in "PerCar" are the yield of one car.
  const Yields& GetTileAcc(int32_t tileIndex) const;

  static float CalculateCommuteSeconds(float acceleration, float maxSpeed, float distance);  // one way
  static float CalculateCarsSentPerHour(int32_t cars, float requestedPerHour, float commuteSeconds);

 private:
  struct Run;
  engine::Routine computeRates();
  RouteMapPtr routesFrom(int32_t source);
  engine::Routine computeOutingJob(int32_t source);
  engine::Routine computeDeliveryJob(int32_t source);
  engine::Routine simulate(Run* run);
  void simulateAtOnce();  // in a single frame
  engine::Routine addOutings(Run* run);
  engine::Routine addDeliveries(Run* run);
  engine::Wait countStep(Run& run);  // wait for this before the next step
  void collectSources(Run& run) const;
  float coinsWith(const GameboardModelWrapper::Changes& changes) const;
  void showProgress(const Run& run);

  float commuteSecondsFor(const ProtoBuilding& building, float distance) const;
  enum class CountFor : uint8_t { City, CityAndTile };
  void addLoot(int32_t tileIndex, const char* suffix, const std::vector<ProtoCityLootDrop>& drops, float times,
               CountFor countFor);
  void addYield(int32_t tileIndex, const std::string& item, float times, CountFor countFor);
  void addCarsSent(int32_t source, const JobData& job);
  void report();

  const IProtoDatabase& db_;
  GameboardModel& board_;
  RoutingSystem& routing_;
  const HappinessSystem& happiness_;
  const CitySession& session_;
  GameboardModelWrapper assumedBoard_{db_, board_};
  base::OrderedMap<int32_t, JobData> jobs_;
  Yields totals_;
  base::OrderedMap<int32_t, Yields> yieldsByTile_;
  bool isSimulating_ = false;
  bool skipsWaiting_ = false;                               // does not wait for routes
  std::unordered_map<int32_t, RouteMapPtr> assumedRoutes_;  // of buildings on open land
  float minProgress_ = 0;
  int32_t pendingReports_ = 0;
  FrameSteps steps_;
  engine::RoutineRef computeRoutine_;
  base::Life life_;
};

}  // namespace game
