/*
 * Credits a payload of currencies to the player and reports each credit that counted as an event.
 * The reason decides how the credit is made, how the event is labelled and which daily task
 * advances. Earnings of a running city may already have been paid as absence, so these are checked
 * against that before the loop, and the absence is counted anew at the end.
 */
#include "game/transactions/actions/collect_city_currency.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/transactions/actions/credit.h"

namespace game {

CollectCityCurrency::CollectCityCurrency(std::string cityId, CollectReason reason, std::vector<CurrencyPair> payload,
                                         const base::OffsetDate& timestamp)
    : TimedAction(timestamp),
      CityId(Required(std::move(cityId), "City Id is invalid!")),
      Payload(std::move(payload)),
      Reason(reason) {}

Outcome CollectCityCurrency::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  const bool isCarTap = Reason == CollectReason::CAR_TAP, isBalloonTap = Reason == CollectReason::BALLOON_TAP;
  // Taps are never treated as paid absence.
  const bool wasPaid = !isCarTap && !isBalloonTap && WasPaidAsAbsence(turn, Timestamp);
  turn.Checkpoint();
  auto result = std::make_shared<CollectCityCurrencyResult>();
  for (const CurrencyPair& pair : Payload) {
    if (!pair.Id || pair.Id->empty()) continue;
    const Credit credited = CreditItem(turn, *pair.Id, pair.Amount, isBalloonTap ? kCreditTapped : kCreditEarned);
    // Takes the credit back by restoring the old amount: 500 coins that became 540 are 500 again.
    // The event and the quest below still go ahead, since the credit itself was counted.
    if (wasPaid && EarnsWhileAway(*cityData, *pair.Id)) turn.Blob.Inventory.Set(*pair.Id, credited.before);
    if (credited.counted == 0) continue;
    result->CurrencyChangeEvents.emplace_back(*pair.Id, credited, "game_grant",
                                              isCarTap       ? "car"
                                              : isBalloonTap ? "balloon"
                                                             : "building",
                                              isCarTap || isBalloonTap ? "tap" : "autocollect");
    QuestHelper::Collect(turn.Blob, turn.ProtoDB, *pair.Id, pair.Amount, turn.Quest);
  }
  if (isBalloonTap) {
    // The helper gets the whole payload, including pairs that the loop skipped.
    DailyTaskHelper::CollectFromBallons(turn.ProtoDB, turn.Blob, Payload);
    turn.Blob.Flags.Set("has_tapped_balloon", 1);
  }
  if (isCarTap) {
    DailyTaskHelper::CollectFromCars(turn.ProtoDB, turn.Blob, Payload);
    turn.Blob.Flags.Set("has_tapped_car", 1);
  }
  // Applies to taps too, and comes after WasPaidAsAbsence has been asked about the earlier state.
  CountAbsenceFrom(turn.Blob, *cityData, Timestamp, PaidUntil);
  return turn.Done(std::move(result));
}

}  // namespace game

CITY_TABLE(CollectCityCurrencyResult, field<&T::CurrencyChangeEvents>("CurrencyChangeEvents").wire(5));

CITY_TABLE(CollectCityCurrency, field<&T::CityId>("CityId").wire(1), field<&T::Payload>("Payload").wire(2),
           field<&T::Reason>("Reason").wire(3), field<&T::PaidUntil>("PaidUntil").wire(4));
