#include "game/city/board/offline_progress.h"

#include "base/tasks/clock.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/consume_city_visits.h"
#include "game/transactions/actions/visit_text.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

namespace {
using OfflineLog = sdk::Log<OfflineProgress>;
}  // namespace

void OfflineProgress::BankGoldOffline() {
  if (current_.IsVisiting() || !current_.City()) return;
  sdk::LogExceptions(bankAndSettle(current_.CityId.Value()));
  if (session_.Storage) sdk::LogExceptions(consumeVisitActions(current_.CityId.Value()));
}

base::Task<> OfflineProgress::bankAndSettle(std::string cityId) {
  const auto banking = bankOrAsk(std::move(cityId));
  co_await base::within(life_, banking);
  OfflineEarningsSettled.raise();
}

base::Task<> OfflineProgress::bankOrAsk(std::string cityId) {
  const PlayerBlob& blob = *current_.Blob();
  const CityData& cityData = *current_.City();
  const base::OffsetDate lastBankTime = cityData.LastBankTime.Value(), timestamp = base::offsetNow();
  const bool wasAway =
      lastBankTime != base::OffsetDate() && (timestamp - lastBankTime).ticks > OfflineCollectMinimumDuration.ticks;
  if (!wasAway || !CollectBank::AnythingToCollect(session_.ProtoDB, blob, cityData, timestamp)) co_return;
  if (blob.GetFlag("offlinecollect") > 0 && !OfflineEarningsFound.empty()) {
    areOfflineEarningsWaiting_ = true;
    OfflineEarningsFound.raise(cityId);
    co_return;
  }
  const auto collecting = CollectBankAction(cityId, timestamp);
  co_await collecting;
}

base::Task<> OfflineProgress::CollectBankAction(std::string cityId, base::OffsetDate timestamp) {
  BankEarnings();
  const bool wasWatched = areOfflineEarningsWaiting_;  // the player has already watched these coins fly
  const auto earned = CollectBank::GetBank(session_.ProtoDB, *current_.Blob(), *current_.City(), timestamp);
  // Released even if the commit fails; otherwise no further earnings would be shown.
  const base::Hold paused = wallet_.PauseGoldAccumulation();
  const auto committing = session_.Processor->CommitAsync(std::make_shared<CollectBank>(cityId, timestamp));
  const TransactionResultPtr result = co_await base::within(life_, committing);
  // The player may have been away again meanwhile, and is asked once more.
  if (base::offsetNow() - timestamp <= OfflineCollectMinimumDuration) areOfflineEarningsWaiting_ = false;
  if (!result->IsSuccess())
    OfflineLog::Warn("The city's earnings could not be saved: {0}", result->ToString());
  else if (!wasWatched)
    OfflineEarningsBanked.raise(earned);
}

base::Task<> OfflineProgress::consumeVisitActions(std::string cityId) {
  ClientTransactionProcessor& processor = *session_.Processor;
  const auto synchronizing = processor.SynchronizeAsync();  // device and server must agree on the consumed visits
  co_await base::within(life_, synchronizing);
  if (session_.LocalPlayer() == sdk::Pid()) co_return;  // not logged in yet
  const base::OffsetDate timestamp = base::offsetNow();
  const sdk::BlobId id(session_.LocalPlayer(), VisitText::BlobName(cityId, VisitText::Week(timestamp)));
  const auto reading = session_.Storage->GetBlob(id, sdk::BlobType::Append, std::nullopt);
  const sdk::BlobDataResult read = co_await base::within(life_, reading);
  if (!read.IsSuccessful() && read.ErrorValue() != sdk::StorageError::DoesNotExist) co_return;
  const size_t length = read.IsSuccessful() ? base::utf16Length(read.SuccessValue().Blob.value_or("")) : 0;
  if (current_.IsVisiting() || current_.CityId.Value() != cityId) co_return;  // another city is shown by now
  // The player has continued meanwhile, so take the time again: an action carries the time when it starts.
  const base::OffsetDate moment = base::offsetNow();
  if (VisitText::Week(moment) != VisitText::Week(timestamp)) co_return;  // a new weekly list has started
  const auto action =
      std::make_shared<ConsumeCityVisits>(cityId, current_.City()->Salt, static_cast<int32_t>(length), moment);
  try {
    const auto committing = processor.CommitAsync(action);
    const TransactionResultPtr result = co_await base::within(life_, committing);
    if (!result->IsSuccess()) OfflineLog::Warn("Visits could not be applied: {0}", result->ToString());
  } catch (const base::Error& error) {  // the connection was lost; the next start tries again
    OfflineLog::Warn("Visits could not be read: {0}", error.message());
  }
}

}  // namespace game
