// Earnings while the game was closed, and likes and reactions that other players have left.
#include "base/tasks/clock.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/consume_city_visits.h"
#include "game/transactions/actions/visit_text.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

namespace {
using Log = sdk::Log<GameboardModel>;
}  // namespace

void GameboardModel::BankGoldOffline() {
  if (visiting_ || CityId.Value().empty()) return;
  sdk::LogExceptions(bankThenStartSocialFeatures(CityId.Value()));
  if (session_.Storage) sdk::LogExceptions(consumeVisitActions(CityId.Value()));
}

base::Task<> GameboardModel::bankThenStartSocialFeatures(std::string cityId) {
  const auto banking = bankGoldOffline(std::move(cityId));
  co_await base::within(life_, banking);
  if (IsSocialEnabled()) SocialFeaturesStart.raise();
}

base::Task<> GameboardModel::bankGoldOffline(std::string cityId) {
  const base::OffsetDate last = city_->LastBankTime.Value(), timestamp = base::offsetNow();
  const bool wasAway = last != base::OffsetDate() && (timestamp - last).ticks > OfflineCollectMinimumDuration.ticks;
  if (!wasAway || !CollectBank::AnythingToCollect(protoDB_, *blob_, *city_, timestamp)) co_return;
  if (blob_->Flags.Items().valueOr("offlinecollect", 0) > 0 && !OfflineEarningsFound.empty()) {
    areOfflineEarningsWaiting_ = true;
    OfflineEarningsFound.raise(cityId);
    co_return;
  }
  const auto collecting = CollectBankAction(cityId, timestamp);
  co_await collecting;
}

base::Task<> GameboardModel::CollectBankAction(std::string cityId, base::OffsetDate timestamp) {
  Banking.raise();
  const bool wasWatched = areOfflineEarningsWaiting_;  // the player has already watched these coins fly
  const auto earned = CollectBank::GetBank(protoDB_, *blob_, *city_, timestamp);
  // Released even if the commit fails; otherwise no further earnings would be shown.
  const base::Hold paused = PauseGoldAccumulation();
  const auto committing = session_.Processor->CommitAsync(std::make_shared<CollectBank>(cityId, timestamp));
  const TransactionResultPtr result = co_await base::within(life_, committing);
  areOfflineEarningsWaiting_ = false;
  if (!result->IsSuccess())
    Log::Warn("The city's earnings could not be saved: {0}", result->ToString());
  else if (!wasWatched)
    OfflineEarningsBanked.raise(earned);
}

base::Task<> GameboardModel::consumeVisitActions(std::string cityId) {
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
  if (visiting_ || CityId.Value() != cityId) co_return;  // another city is shown by now
  // The player has continued meanwhile, so take the time again: an action carries the time when it starts.
  const base::OffsetDate moment = base::offsetNow();
  if (VisitText::Week(moment) != VisitText::Week(timestamp)) co_return;  // a new weekly list has started
  const auto action = std::make_shared<ConsumeCityVisits>(cityId, city_->Salt, static_cast<int32_t>(length), moment);
  try {
    const auto committing = processor.CommitAsync(action);
    const TransactionResultPtr result = co_await base::within(life_, committing);
    if (!result->IsSuccess()) Log::Warn("Visits could not be applied: {0}", result->ToString());
  } catch (const base::Error& error) {  // the connection was lost; the next start tries again
    Log::Warn("Visits could not be read: {0}", error.message());
  }
}

}  // namespace game
