/*
 * Pays out the winnings that the save holds for a minigame, then closes the game: its time is
 * stored, its entries are removed, and quests and daily tasks are told. Each item that was really
 * credited yields one currency event in the result.
 */
#include "game/transactions/actions/acknowledge_minigame_result.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/loot.h"
#include "game/transactions/actions/credit.h"

namespace game {

Outcome AcknowledgeMinigameResult::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  PlayerBlob& blob = turn.Blob;
  const bool isVisit = MinigameId.ends_with("Visit");
  auto result = std::make_shared<AcknowledgeMinigameResultResult>();
  const auto* stored = blob.Minigames.TryGetValue(MinigameId);
  // A copy of the shared pointer, because the entry is removed below while the daily tasks still
  // need the winnings. It may be null; the steps after the loop run even then.
  const std::shared_ptr<MinigameWinnings> winnings = stored ? *stored : nullptr;
  // Stands before any credit, so a late action succeeds with no events and pays nothing.
  if (turn.RecordOrCheckLate(winnings ? "open" : "")) return result;  // collected on another device
  if (winnings) {
    for (const auto& [item, amount] : *winnings) {
      // Items that the definitions do not know are skipped, without credit or event.
      if (!turn.ProtoDB.GetDataByTypeAndId<ProtoCityItem>(item)) continue;
      const Credit credited = CreditItem(turn, item, amount.Value(), kCreditReward);
      if (credited.counted == 0) continue;
      result->CurrencyChangeEvents.emplace_back(item, credited, "game_grant", "mini_game:" + MinigameId,
                                                isVisit ? "friend" : "yours");
    }
  }
  // The later time wins: an action from 11:00 does not replace a stored 12:00.
  blob.LastMinigameTimes.set(MinigameId, std::max(Timestamp, blob.LastMinigameTimes.valueOr(MinigameId, {})));
  blob.Minigames.Remove(MinigameId);
  cityData->MinigameHosts.remove(MinigameId);
  QuestHelper::Minigame(blob, turn.ProtoDB, turn.Quest);
  if (isVisit) {
    DailyTaskHelper::PlayMinigameVisit(turn.ProtoDB, blob, winnings.get());
  } else {
    DailyTaskHelper::PlayMinigame(turn.ProtoDB, blob, winnings.get());
  }
  return turn.Done(std::move(result));
}

}  // namespace game

CITY_TABLE(AcknowledgeMinigameResultResult, field<&T::CurrencyChangeEvents>("CurrencyChangeEvents").wire(5));

CITY_TABLE(AcknowledgeMinigameResult, field<&T::CityId>("CityId").wire(2), field<&T::MinigameId>("MinigameId").wire(3));
