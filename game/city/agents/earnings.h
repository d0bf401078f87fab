// What the running city earns. Most of it shows at once and is banked every few seconds; what the player must collect
// waits at the building that earned it.
#pragma once

#include <deque>

#include "base/data/hold.h"
#include "base/data/ordered.h"
#include "base/tasks/clock.h"
#include "base/tasks/life.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/records/loot.h"
#include "game/transactions/actions/collect_city_currency.h"

namespace game {

class Agent;

// The source of an earning, and where to show it: at a building, over an agent, or nowhere.
struct Earner {
  int32_t index = 0;  // a tile of the building that earned it
  std::optional<int32_t> shownAt;
  const Agent* agent = nullptr;
};

class CityEarnings {
 public:
  using CollectReason = CollectCityCurrency::CollectReason;
  using Payload = base::OrderedMap<std::string, int32_t>;
  using Each = std::function<void(const ProtoCityItem& item, int32_t amount)>;
  using Random = std::function<int32_t(int32_t range)>;

  CityEarnings(const CitySession& session, GameboardModel& board, Random random)
      : session_(session), board_(board), random_(std::move(random)) {}

  // The running city earns this, after its loot tables are resolved. What is not collected automatically waits at the
  // building.
  void Earn(const Earner& earner, const std::string& item, float amount);
  // While a hold lives, the running city earns nothing: the simulation catches up with time that nobody waited for.
  [[nodiscard]] base::Hold SkipEarnings() { return skipped_.take(); }
  // Adds what a car will earn. The fraction of an amount is the chance of one more item.
  void AddLoot(Payload& payload, const std::vector<ProtoCityLootDrop>& drops) const;
  // The player gets this at once, for an action of their own, such as a tap on a car. Resolves loot tables, too.
  void Grant(CollectReason reason, const std::string& item, int32_t amount, const Each& onItem = {});
  // Leaves it at the building until the player collects it.
  void LeaveAtBuilding(TileCoordinates tile, const std::string& item, int32_t amount);
  // Gives the player what waits at a building, after a tap or automatically once that is enabled. Raises `Collecting`
  // first. Coins that do not fit stay there.
  void Collect(TileCoordinates tile);
  base::Event<TileCoordinates> Collecting;
  bool HasRoomFor(TileCoordinates tile) const;  // true if any of the waiting items fits
  void CheckAutoCollect();  // runs regularly, unless a dialog covers the city; call it when a new reward waits
  // Banks all that the city and the player have earned since the last time, not only coins. Called every few seconds.
  void CollectAccumulatedGold(base::Date time = base::utcNow());
  void CountRunning(double seconds);  // in real time: on a slow device, the simulation falls behind
  void Update(float seconds);
  void Reset();  // call for another city; drops what was not banked

  // For external callers: while a hold lives, nothing is banked, and new earnings are dropped, as this time is paid for
  // in another way.
  [[nodiscard]] base::Hold SuspendTransactions() { return suspended_.take(); }

  base::Event<const Earner&, const ProtoCityItem&, int32_t> Earned;  // for views

 private:
  Payload drawLoot(const std::string& item, float amount);
  void addUnbanked(CollectReason reason, const std::string& item, int32_t amount);
  int32_t roomInPurse() const;  // free space for coins
  base::OffsetDate takePaidUntil(const base::OffsetDate& now);
  void bank(std::shared_ptr<Transaction> action, std::function<void()> ended = {});
  std::optional<TileCoordinates> findRoof(TileCoordinates place) const;
  void leaveSurplus(TileCoordinates place);
  bool mayAutoCollect() const;
  void autoCollectNext();

  const CitySession& session_;
  GameboardModel& board_;
  const Random random_;
  base::OrderedMap<CollectReason, Payload> unbanked_;
  base::OrderedMap<int32_t, Payload> tapToCollect_;  // by building
  double unpaidSeconds_ = 0;                         // for which the city has run since the last banking
  float sinceBankingSeconds_ = 0, sinceCheckSeconds_ = 0;
  bool isLeavingSurplus_ = false;              // an action is on its way
  std::deque<TileCoordinates> toAutoCollect_;  // buildings still to be collected from, in this order
  float untilAutoCollectSeconds_ = 0, autoCollectPauseSeconds_ = 0;
  base::HoldCounter suspended_, skipped_;
  base::Life life_;
};

}  // namespace game
