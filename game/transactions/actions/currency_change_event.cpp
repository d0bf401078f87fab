/*
 * Builds the record of one balance change and reports it as an economy event. The constructor
 * fills only the free part from a Credit, so the paid part stays 0 on both sides. Track needs the
 * primary player blob and throws without it. The city score comes from that blob as it is when
 * Track runs, not from the time of the change.
 */
#include "game/transactions/actions/currency_change_event.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/transactions/actions/credit.h"

namespace game {

CurrencyChangeEvent::CurrencyChangeEvent(std::string currency, const Credit& credit, std::string action,
                                         base::OptText sourceType, base::OptText sourceId)
    : Currency(std::move(currency)),
      FreeBefore(credit.before),
      FreeAfter(credit.after),
      Action(std::move(action)),
      SourceType(std::move(sourceType)),
      SourceId(std::move(sourceId)) {}

std::string_view CurrencyChangeEvent::Flow() const {
  // Free 100 to 150 alone is "free", and with a paid change as well it is "mixed". If the free
  // part stays the same, the answer is "paid", even when nothing has changed at all.
  if (FreeBefore == FreeAfter) return "paid";
  return PaidBefore != PaidAfter ? "mixed" : "free";
}

void CurrencyChangeEvent::Track(OperationContext& operation) const {
  const TransactionContext& context = operation.TransactionContext();
  const PlayerBlob& blob = operation.BlobContext().GetPrimaryPlayerBlobOrThrow();
  // The amount is signed: a balance that goes from 100 to 70 reports -30.
  base::Value data = base::Value::map({{"currency1", Currency}, {"amount1", Delta()}, {"kingdom", Action}});
  // An unset source leaves its key out of the event.
  if (SourceType) data.asMap().set("phylum", SourceType);
  if (SourceId) data.asMap().set("class", SourceId);
  // The free and total balances are sent as text, the paid ones and the differences as numbers.
  const base::Value balances =
      base::Value::map({{"currencyFlow", Flow()},
                        {"amount3", PaidBefore},
                        {"amount4", PaidAfter},
                        {"family", std::to_string(FreeBefore)},
                        {"genus", std::to_string(FreeAfter)},
                        {"currency2", CurrencyCategory},
                        {"amount2", DeltaPaid()},
                        {"currency3", std::to_string(TotalBefore())},
                        {"currency4", std::to_string(TotalAfter())},
                        {"total_amount", DailyTaskHelper::CalculateCityScore(context.ProtoDB(), blob)}});
  // No key is in both maps, so this adds to the data without replacing anything.
  for (const auto& [key, value] : balances.asMap()) data.asMap().set(key, value);
  context.ServiceLocator().Track("economy.game_economy", "1.0.0", std::move(data));
}

}  // namespace game

CITY_TABLE(CurrencyChangeEvent, field<&T::Currency>("Currency").wire(1), field<&T::FreeBefore>("FreeBefore").wire(2),
           field<&T::FreeAfter>("FreeAfter").wire(3), field<&T::PaidBefore>("PaidBefore").wire(4),
           field<&T::PaidAfter>("PaidAfter").wire(5), field<&T::Action>("Action").wire(6),
           field<&T::SourceType>("SourceType").wire(7), field<&T::SourceId>("SourceId").wire(8),
           field<&T::CurrencyCategory>("CurrencyCategory").wire(9));
