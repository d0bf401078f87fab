/*
 * Merges the reported totals of one minigame into the save. The first run on the device notes
 * which items it found and writes the old total of each result into the action itself. A later run
 * uses both to tell its own winnings from those added elsewhere.
 */
#include "game/transactions/actions/set_minigame_result.h"

#include <algorithm>

#include "base/text/number.h"
#include "base/text/text.h"
#include "game/transactions/actions/turn.h"

namespace game {

// The results are totals. If another device has added or collected winnings since, only the difference counts.
Outcome SetMinigameResult::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  auto& minigames = turn.Blob.Minigames;
  if (!minigames.ContainsKey(MinigameId)) minigames.Set(MinigameId, std::make_shared<MinigameWinnings>());
  const std::shared_ptr<MinigameWinnings> winnings = minigames[MinigameId];
  if (Host < 1) {
    cityData->MinigameHosts.remove(MinigameId);
  } else {
    cityData->MinigameHosts.set(MinigameId, Host);
  }
  const std::vector<std::string> items = winnings->keys();
  // The answer is not needed, since a late run is merged and not skipped; only the stored item
  // names matter.
  turn.RecordOrCheckLate(base::join(items, ","));
  const std::vector<std::string> knownItems = base::split(turn.Found(), ",");
  for (const std::string& item : items) {
    if (turn.WasAccepted() && std::ranges::find(knownItems, item) == knownItems.end())
      continue;  // won on another device since
    // Results are totals, so an item that the device knew but no longer reports is gone.
    if (std::none_of(Results.begin(), Results.end(), [&](const MinigameResult& result) { return result.id == item; })) {
      winnings->remove(item);
    }
  }
  for (MinigameResult& result : Results) {
    Observable<int32_t>& total = (*winnings)[result.id];
    if (!turn.WasAccepted() || result.id == kStartDayId) result.before = total.Value();  // days must not add up
    // Example: the device goes from 10 to 15, so `before` is 10. If the save holds 12 by then, the
    // total becomes 12 + 15 - 10 = 17. The sum is a double, so it cannot overflow before it is
    // saturated.
    total.SetValue(base::saturated<int32_t>(static_cast<double>(total.Value()) + result.amount - result.before));
  }
  return turn.Done();
}

}  // namespace game

CITY_TABLE(MinigameResult, field<&T::id>("id").wire(1), field<&T::amount>("amount").wire(2),
           field<&T::before>("before").wire(3));

CITY_TABLE(SetMinigameResult, field<&T::CityId>("CityId").wire(2), field<&T::MinigameId>("MinigameId").wire(3),
           field<&T::Results>("Results").wire(4), field<&T::Host>("Host").wire(5));
