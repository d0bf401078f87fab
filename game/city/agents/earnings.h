// What the running city earns. Most of it shows at once and goes to the bank every few seconds; what the player has to
// collect himself waits at the building that earned it.
#pragma once

#include <deque>

#include "base/data/hold.h"
#include "base/data/ordered.h"
#include "base/tasks/clock.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/records/loot.h"
#include "game/transactions/actions/collect_city_currency.h"

namespace game {

class Agent;

// Who has earned something, and where that can be seen: at a building, over an agent, or nowhere.
struct Earner {
  int32_t index = 0;  // a tile of the building that it belongs to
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

  // Items are followed through their loot tables first.
  void Grant(const Earner& earner, const std::string& item, float amount);
  void Grant(CollectReason reason, const std::string& item, int32_t amount, const Each& each = {});  // by the player
  // Waits at the building until he takes it.
  void Leave(TileCoordinates building, const std::string& item, int32_t amount);
  // A gift comes with an action: so much of it as the purse cannot take waits there, or at the nearest home. Some of it
  // may have flown to the counter before.
  void KeepRest(TileCoordinates place, int32_t coins, int32_t flown = 0);
  // What waits at a building goes to the player: at his tap, or by itself once a gift has made taps needless. Whoever
  // shows it hears of it first. Coins that find no room stay there.
  void Collect(TileCoordinates tile);
  base::Event<TileCoordinates> Collecting;
  bool HasRoomFor(TileCoordinates tile) const;  // for anything that waits there
  void CheckAutoCollect();                      // by itself now and then, and when there is a new gift
  std::function<bool()> MayFetch;               // by itself: not while the roofs are covered
  void CollectAccumulatedGold(base::Date time = base::utcNow());
  void Update(float seconds);
  void Reset();  // another city: what was not banked is none of its business

  // While somebody holds this, nothing goes to the bank, and what shows at once is lost: the time is paid otherwise.
  [[nodiscard]] base::Hold SuspendTransactions() { return suspended_.take(); }

  base::Event<const Earner&, const ProtoCityItem&, int32_t> Earned;  // to be seen

 private:
  Payload expand(const std::string& item, float amount);
  void show(CollectReason reason, const std::string& item, int32_t amount);
  int32_t room(int32_t flown = 0) const;  // for coins, without those that the counter shows in advance
  void bank(std::shared_ptr<Transaction> action);
  bool mayFetch() const;
  void fetchNext();

  const CitySession& session_;
  GameboardModel& board_;
  const Random random_;
  base::OrderedMap<CollectReason, Payload> acc_;
  base::OrderedMap<int32_t, Payload> tapToCollect_;
  float collectTime_ = 0;  // since the last banking
  float lookTime_ = 0;     // since the last look for gifts
  std::deque<TileCoordinates> toFetch_;
  float fetchTime_ = 0, fetchEach_ = 0;  // until the next of them, and between two
  base::HoldCounter suspended_;
};

}  // namespace game
