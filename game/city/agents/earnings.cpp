#include "game/city/agents/earnings.h"

#include <cmath>

#include "base/data/saturating_add.h"
#include "base/tasks/clock.h"
#include "game/city/loot/loot_tables.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/city.h"
#include "game/data/records/currencies.h"
#include "game/data/save/player_blob.h"
#include "game/data/save/reward_surplus.h"
#include "game/shell/city_covered.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/actions/credit.h"
#include "game/transactions/processor/detached.h"

namespace game {

namespace {
constexpr float kBankingSeconds = 5, kAutoCollectCheckSeconds = 1;

std::vector<CurrencyPair> currencyPairs(const CityEarnings::Payload& payload) {
  std::vector<CurrencyPair> list;
  for (const auto& [id, amount] : payload) list.push_back({id, amount});
  return list;
}
}  // namespace

CityEarnings::Payload CityEarnings::drawLoot(const std::string& item, float amount) {
  return LootTables(session_.ProtoDB, session_.LocalBlob, board_.WithheldItem).Draw(item, amount, random_);
}

void CityEarnings::Earn(const Earner& earner, const std::string& item, float amount) {
  if (!board_.Blob() || skipped_.held()) return;
  for (const auto& [id, count] : drawLoot(item, amount)) {
    if (count == 0) continue;
    // While offline earnings wait for the player, they include what the city earns.
    const bool isIncluded = board_.AreOfflineEarningsWaiting() && EarnsWhileAway(*board_.City(), id);
    if (board_.IsAutoCollectEnabled(id)) {
      if (!isIncluded) addUnbanked(CollectReason::NORMAL, id, count);
      if (earner.shownAt || earner.agent)
        Earned.raise(earner, *session_.ProtoDB.GetDataByTypeAndId<ProtoCityItem>(id), count);
    } else if (!isIncluded) {
      LeaveAtBuilding(TileCoordinates(earner.index), id, count);
    }
  }
}

void CityEarnings::AddLoot(Payload& payload, const std::vector<ProtoCityLootDrop>& drops) const {
  for (const ProtoCityLootDrop& drop : drops) {
    if (drop.ItemId.empty()) continue;
    auto amount = static_cast<int32_t>(drop.Amount);
    const float chance = (drop.Amount - static_cast<float>(amount)) * 1000;
    if (chance > 0 && static_cast<float>(random_(1000)) < chance) ++amount;
    payload.set(drop.ItemId, payload.valueOr(drop.ItemId, 0) + amount);
  }
}

void CityEarnings::LeaveAtBuilding(TileCoordinates tile, const std::string& item, int32_t amount) {
  Payload& waiting = tapToCollect_[board_.GetOriginTile(tile).index];
  waiting.set(item, base::saturatingAdd(waiting.valueOr(item, 0), amount));
}

// The building at this place, or else the nearest home.
std::optional<TileCoordinates> CityEarnings::findRoof(TileCoordinates place) const {
  if (BankTapToCollectCurrency::CanHoldCurrency(session_.ProtoDB, board_.Get(place).get()))
    return board_.GetOriginTile(place);
  const TileSet homes = board_.GetTilesByType(ZoneType::HOME);
  const auto nearest = std::ranges::min_element(homes, {}, [&](int32_t tileIndex) {
    const TileCoordinates offset = TileCoordinates(tileIndex) - place;
    return offset.x * offset.x + offset.y * offset.y;
  });
  return nearest == homes.end() ? std::nullopt : std::optional(TileCoordinates(*nearest));
}

// Coins of rewards that the purse had no room for wait at a building. Only the save knows how many there are, so none
// are lost if the game ends before.
void CityEarnings::leaveSurplus(TileCoordinates place) {
  if (board_.IsVisiting() || isLeavingSurplus_ || RewardSurplus::Of(session_.LocalBlob) <= 0) return;
  const auto roof = findRoof(place);
  if (!roof) return;
  isLeavingSurplus_ = true;
  const auto action = std::make_shared<BankTapToCollectCurrency>(
      board_.CityId.Value(), std::vector{ModifyTapToCollectBankAction{roof->x, roof->y, {}}},
      BankTapToCollectCurrency::CollectReason::NORMAL, base::offsetNow());
  action->IsReward = true;
  bank(action, [this] { isLeavingSurplus_ = false; });
}

// Uses the larger of both amounts: the counter may be frozen while coins fly there, and the save lacks the latest
// earnings.
int32_t CityEarnings::roomInPurse() const {
  if (!board_.Blob()) return 0;
  const int32_t coins =
      std::max(board_.Blob()->GetInventoryAmount(kCoin), board_.GetInventoryObservable(kCoin).Value());
  return std::max(BuffHelper::GetMaxGold(session_.ProtoDB, *board_.Blob()) - coins, 0);
}

void CityEarnings::Grant(CollectReason reason, const std::string& item, int32_t amount, const Each& onItem) {
  if (!board_.Blob()) return;
  for (const auto& [id, count] : drawLoot(item, static_cast<float>(amount))) {
    addUnbanked(reason, id, count);
    if (onItem) onItem(*session_.ProtoDB.GetDataByTypeAndId<ProtoCityItem>(id), count);
  }
}

void CityEarnings::addUnbanked(CollectReason reason, const std::string& item, int32_t amount) {
  Payload& earned = unbanked_[reason];
  earned.set(item, base::saturatingAdd(earned.valueOr(item, 0), amount));
  board_.AddCurrency(item, amount);
}

void CityEarnings::CountRunning(double seconds) {
  if (!board_.AreOfflineEarningsWaiting()) unpaidSeconds_ += seconds;
}

void CityEarnings::Update(float seconds) {
  sinceBankingSeconds_ += seconds;
  if (sinceBankingSeconds_ > kBankingSeconds) CollectAccumulatedGold();
  if ((sinceCheckSeconds_ += seconds) > kAutoCollectCheckSeconds) CheckAutoCollect();
  untilAutoCollectSeconds_ -= seconds;
  while (!toAutoCollect_.empty() && untilAutoCollectSeconds_ <= 0) autoCollectNext();
}

bool CityEarnings::mayAutoCollect() const {
  return !board_.IsVisiting() && !suspended_.held() && !board_.AreOfflineEarningsWaiting() && !CityCoverHolds().held();
}

// Collects from one building at a time, so that the player sees where it comes from. Large cities go faster.
void CityEarnings::autoCollectNext() {
  if (!mayAutoCollect()) return toAutoCollect_.clear();  // the next look finds them again
  untilAutoCollectSeconds_ += autoCollectPauseSeconds_;
  const TileCoordinates tile = toAutoCollect_.front();
  toAutoCollect_.pop_front();
  Collect(tile);
}

void CityEarnings::Collect(TileCoordinates tile) {
  const auto* waiting = board_.TapToCollectData.TryGetValue(tile.index);
  if (!waiting || (*waiting)->Items().empty()) return;
  // First, or the city's last earnings would find the purse full.
  if ((*waiting)->Items().valueOr(kCoin, 0) > roomInPurse()) CollectAccumulatedGold();
  Collecting.raise(tile);
  bank(std::make_shared<CollectTapToCollectCurrency>(board_.CityId.Value(), tile, base::offsetNow()),
       [this, tile] { leaveSurplus(tile); });
}

bool CityEarnings::HasRoomFor(TileCoordinates tile) const {
  const auto* waiting = board_.TapToCollectData.TryGetValue(tile.index);
  return !waiting || roomInPurse() > 0 || std::ranges::any_of((*waiting)->Items(), [](const auto& entry) {
    return entry.first != kCoin && entry.second > 0;
  });
}

void CityEarnings::CheckAutoCollect() {
  sinceCheckSeconds_ = 0;
  leaveSurplus(FindNamedTile(session_.ProtoDB, kTownCentre).value_or(TileCoordinates()));
  if (!mayAutoCollect() || !toAutoCollect_.empty()) return;
  std::vector<std::string_view> autoCollected;
  for (const Currency& currency : kCurrencies) {
    if (board_.IsAutoCollectEnabled(currency.id)) autoCollected.push_back(currency.id);
  }
  if (autoCollected.empty()) return;
  // Collect only if everything fits. A reward of more than half a purse needs only half of it free.
  const int32_t room = roomInPurse(), maxCoins = BuffHelper::GetMaxGold(session_.ProtoDB, *board_.Blob());
  const auto hasRoomFor = [&](std::string_view id, int32_t amount) {
    return amount > 0 && (id != kCoin || room >= std::min(amount, maxCoins / 2));
  };
  for (const auto& [tileIndex, waiting] : board_.TapToCollectData) {
    if (std::ranges::any_of(autoCollected, [&, here = waiting](std::string_view id) {
          return hasRoomFor(id, here->Items().valueOr(id, 0));
        }))
      toAutoCollect_.emplace_back(tileIndex);
  }
  if (toAutoCollect_.empty()) return;
  constexpr float kLongestPauseSeconds = 0.4f, kAllPausesSeconds = 2.4f;
  autoCollectPauseSeconds_ =
      std::min(kLongestPauseSeconds, kAllPausesSeconds / static_cast<float>(toAutoCollect_.size()));
  untilAutoCollectSeconds_ = 0;
  autoCollectNext();
}

void CityEarnings::Reset() {
  toAutoCollect_.clear();
  unbanked_.clear();
  tapToCollect_.clear();
  unpaidSeconds_ = 0;
}

// Only the time for which the city has run counts as paid. So the chest for offline earnings also pays for the time
// when it stood still, such as behind a citizen's card, and adds up absences that were too short for a chest.
base::OffsetDate CityEarnings::takePaidUntil(const base::OffsetDate& now) {
  const double seconds = std::exchange(unpaidSeconds_, 0);
  if (!board_.City() || board_.City()->LastBankTime.Value().isNone()) return {};
  const base::OffsetDate until = board_.City()->LastBankTime.Value().plusSeconds(seconds);
  constexpr base::TimeSpan kClockJump{base::TimeSpan::kHour};
  const bool wasClockCorrected = !board_.AreOfflineEarningsWaiting() && now - until > kClockJump;
  return wasClockCorrected ? base::OffsetDate() : until;
}

// The time only starts again when something is banked, so the first earning after a quiet time is banked at once.
void CityEarnings::CollectAccumulatedGold(base::Date time) {
  const auto earned = std::exchange(unbanked_, {});
  if (suspended_.held() || (earned.empty() && tapToCollect_.empty())) return;
  sinceBankingSeconds_ = std::fmod(sinceBankingSeconds_, kBankingSeconds);
  const base::OffsetDate now = base::OffsetDate::utc(time), paidUntil = takePaidUntil(now);
  const std::string cityId = board_.CityId.Value();
  for (const auto& [reason, payload] : earned) {
    const auto action = std::make_shared<CollectCityCurrency>(cityId, reason, currencyPairs(payload), now);
    action->PaidUntil = paidUntil;
    bank(action);
  }
  if (tapToCollect_.empty()) return;
  std::vector<ModifyTapToCollectBankAction> payloads;
  for (const auto& [index, payload] : std::exchange(tapToCollect_, {})) {
    const TileCoordinates tile(index);
    payloads.push_back({tile.x, tile.y, currencyPairs(payload)});
  }
  const auto action = std::make_shared<BankTapToCollectCurrency>(cityId, std::move(payloads),
                                                                 BankTapToCollectCurrency::CollectReason::NORMAL, now);
  action->PaidUntil = paidUntil;
  bank(action);
}

void CityEarnings::bank(std::shared_ptr<Transaction> action, std::function<void()> ended) {
  if (board_.IsVisiting()) return;
  // Keeps new earnings out of the shown amounts until the save has this change, or the action has failed.
  const auto paused = std::make_shared<base::Hold>(board_.PauseGoldAccumulation());
  CommitDetached(session_.Processor, std::move(action), [paused, ended = std::move(ended), alive = life_.ref()] {
    paused->release();
    if (ended && alive) ended();
  });
}

}  // namespace game
