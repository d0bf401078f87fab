// A simulated player of the shipped content. It does one thing every few seconds, within the rules of the game, as
// people would: it collects from the roofs, does the tasks of the day, follows the quests, begins projects, builds
// while there is room, merges the cheapest buildings, and moves sad homes to better streets. While it is away the game
// is closed. It either knows which of its merges pays most, or believes what the game says about them, and answers the
// complaints of sad homes.
//
//   Resident resident;
//   resident.play(3600);
//   resident.leave(8 * 3600);
//   resident.board().CityScore.Value();
#pragma once

#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/tools/merge_gain.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/daily_task.h"
#include "tests/kit/game_server/world.h"
#include "tests/kit/scene/stage.h"

namespace content {

class Resident {
  kit::Stage stage_;
  kit::World world_;

 public:
  enum class Trusts : uint8_t { OwnSums, TheGame };
  explicit Resident(Trusts trusts = Trusts::OwnSums);
  ~Resident();

  void play(double seconds);
  void leave(double seconds);

  // ---- results ----
  const game::ProtoQuest* currentQuest() { return game::QuestHelper::GetQuest(blob(), db); }
  game::GameboardModel& board() { return *systems_->GameboardModel; }
  game::PlayerBlob& blob() { return world_.phone.blob(); }
  int32_t coins();
  int32_t purse();        // its limit
  int32_t coinsAnHour();  // as the bank calculates it
  int32_t happyHomes();   // in percent

  struct QuestTimes {
    int32_t asked = 0, had = 0;    // the quest's goal, and how much of it the town had when it began
    double minutes = 0, days = 0;  // until it was done: played, and by the calendar
    int visits = 0;                // until it was done, including the first
  };
  struct Day {
    std::map<std::string, QuestTimes> quests;  // finished ones
    std::map<std::string, int> deeds;
    std::map<std::string, int64_t> income;       // coins
    std::map<std::string, double> waited;        // seconds without anything to do, by what was missing
    std::map<std::string, double> questPayback;  // hours until what a quest asked for has earned its price
    std::map<std::string, double> payback;       // days until a merge has earned its price, the longest for each result
    std::vector<double> taskMinutes;             // in which the town earned what a new task of the day pays
    int32_t coinsLeft = 0;                       // at the end of the last visit
    int richVisits = 0;                          // that left three hours of income unspent
    double longestWait = 0;
    double longestStill = 0;  // without progress: only tapping cars and waiting for coins
  };
  Day endDay() { return std::exchange(day_, {}); }

  const game::IProtoDatabase& db = *world_.definitions.get({}, {});

 private:
  struct Purchase {
    std::string what;
    int32_t price = 0;
    std::function<void()> execute;
  };

  void start();
  bool countDeed(const std::string& deed) { return ++day_.deeds[deed] > 0; }
  void recordIncome(const char* source, int32_t before);
  void noteQuests();
  void trackCurrentQuest();
  void passTime(double seconds);
  void finishSites();
  void spawnAnimals(double seconds);
  bool doNextDeed();

  bool collectFromRoof();
  bool tapCar();
  bool sendAnimalToPark();
  bool sendHero();
  bool placeGift();
  bool openLand();
  bool collectTask();
  void noteTasks();
  int32_t tasksDone();  // steps of today's tasks
  bool hasTaskFor(game::DailyTaskGoalType goal);
  bool paintHouse();
  bool claimMilestone();
  bool beginProject();
  bool playBall(bool visits);  // on visits, or at home
  bool followQuest();
  bool spendCoins();
  bool cheerUp();

  bool buy(const std::optional<Purchase>& purchase);
  std::optional<Purchase> buildingPurchase(game::ZoneType zone, bool isAskedFor = false);
  std::optional<Purchase> mergePurchase(std::optional<game::ZoneType> zone, bool isAskedFor = false,
                                        const std::string& wantedId = {});
  std::vector<int32_t> groupByTag(const std::string& id, const std::vector<int32_t>& twins, size_t size, int32_t price);
  bool isAdvisable(const game::ProtoBuilding& kind, int32_t plot);
  std::optional<Purchase> roadPurchase();
  std::vector<int32_t> plotsForZone(game::ZoneType zone);
  bool isNearRoad(int32_t tile);
  bool isOpen(int32_t tile);
  bool isPleasant(int32_t plot);
  int32_t newLandBeside(int32_t plot);
  std::optional<int32_t> bestRoadPlot();
  int32_t roomInZone(game::ZoneType zone);
  template <class T, class... A>
  bool commit(const char* deed, A&&... arguments) {
    if (!world_.phone.run<T>(std::forward<A>(arguments)...)->IsSuccess()) return false;
    return countDeed(deed);
  }

  const Trusts trusts_;
  std::map<std::pair<std::string, std::vector<int32_t>>, game::MergeAdvice> tags_;  // read during this visit
  std::map<std::pair<std::string, int32_t>, bool> tips_;
  engine::SceneObject* host_ = nullptr;
  std::unique_ptr<game::CitySystems> systems_;
  base::Subscription complaints_;
  const game::ProtoQuest* trackedQuest_ = nullptr;  // the last one whose end was not noted yet
  QuestTimes trackedTimes_;
  double playedAtQuestStart_ = 0;
  base::OffsetDate questStartedAt_;
  int visitNumber_ = 1, visitAtQuestStart_ = 1;
  Day day_;
  double playedSeconds_ = 0, secondsToAnimal_ = 30, secondsToBalloon_ = 150, secondsSinceSync_ = 0,
         secondsSinceTap_ = 0, waitedSeconds_ = 0, secondsSinceStep_ = 0;
  int wildAnimals_ = 0;
  bool savesCoins_ = false, hasSlept_ = false, isLeavingSoon_ = false, hearsComplaint_ = false;
  std::string waitsFor_;
};

}  // namespace content
