#include "game/account/purchased_goods.h"

#include "base/tasks/clock.h"
#include "game/data/records/loot.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/chest_claim.h"
#include "game/transactions/actions/grant_purchased_goods.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/services/payments/purchaser/purchaser.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using GoodsLog = sdk::Log<PurchasedGoods>;
static constexpr double kRetrySeconds = 60;

PurchasedGoods::PurchasedGoods(sdk::payments::InAppPurchaser& purchaser, ClientTransactionProcessor& processor)
    : purchaser_(purchaser), processor_(processor) {
  purchaseSubscription_ = purchaser_.PurchaseCompleted.on([this](const sdk::payments::PurchaseEventArgs& bought) {
    const std::string purchase = bought.Transaction.TransactionId();
    if (!purchasesUnderWay_.insert(purchase).second) return;
    sdk::LogExceptions(grant(purchase, GrantPurchasedGoods::ProductIdToProductCode(bought.Transaction.ProductId)));
  });
}

// Grants the goods on this device, then sends that until the server agrees. Only then the store learns that the
// purchase is finished; until then, it offers the purchase again at each start. If the server refuses, the goods are
// taken back.
base::Task<> PurchasedGoods::grant(std::string purchase, std::string productCode) {
  base::Hold retryHold;
  for (;;) {
    const auto trying = tryToGrant(purchase, productCode);
    const Attempt attempt = co_await base::within(life_, trying);
    switch (attempt.outcome) {
      case Outcome::Confirmed: {
        purchasesUnderWay_.erase(purchase);
        const auto openTask = OpenChests();
        co_await base::within(life_, openTask);
        co_return purchaser_.FinishTransaction(purchase);
      }
      case Outcome::Refused:
        purchasesUnderWay_.erase(purchase);
        // It is so old that the save no longer lists it. Unfinished, it would prevent buying the same again.
        if (attempt.refusal->ResultType == TransactionResultType::GoodsAlreadyGranted)
          co_return purchaser_.FinishTransaction(purchase);
        // The next start tries again: the player has paid.
        co_return GoodsLog::Error("The purchase {0} of {1} cannot be granted: {2}", purchase, productCode,
                                  base::nameOf(attempt.refusal->ResultType));
      case Outcome::AnswerMissed:
        if (!retryHold) {
          const auto locking = retryLock_.take();
          retryHold = co_await base::within(life_, locking);
        }
        break;
      case Outcome::Unconfirmed: {
        retryHold.release();
        const auto waiting = base::delay(kRetrySeconds);
        co_await base::within(life_, waiting);
      }
    }
  }
}

base::Task<PurchasedGoods::Attempt> PurchasedGoods::tryToGrant(std::string purchase, std::string productCode) {
  const auto isGranted = [&] { return GrantPurchasedGoods::IsGranted(processor_.PrimaryPlayerBlob, purchase); };
  const auto action = std::make_shared<GrantPurchasedGoods>(
      purchase, productCode, purchaser_.GetDiagnosticInfo().ActiveStoreName, base::offsetNow());
  TransactionResultPtr answer;
  if (!isGranted()) {  // else only the server's answer is missing
    const auto granting = commit(action);
    answer = co_await base::within(life_, granting);
    if (answer->IsSuccess()) answer = nullptr;  // on this device; the server has not answered yet
  }
  bool isConfirmed = false;
  if (isGranted()) {
    const auto sync = processor_.SynchronizeAsync();
    const SyncResult result = co_await base::within(life_, sync);
    answer = result.GetTransactionResult(action, SyncOperationMask::Push);
    const PushResultType pushed = result.GetLastPush().ResultType;
    // The push may also have brought news from another device.
    isConfirmed = pushed == PushResultType::PushedAllChanges || pushed == PushResultType::NoLocalChanges ||
                  (answer && answer->IsSuccess());
  }
  if (isGranted()) co_return Attempt{isConfirmed ? Outcome::Confirmed : Outcome::Unconfirmed};
  if (!answer) co_return Attempt{Outcome::AnswerMissed};
  co_return Attempt{Outcome::Refused, answer};
}

// A player holds each kind of chest once: another purchase of the same goods waits until the one before is opened.
base::Task<TransactionResultPtr> PurchasedGoods::commit(TransactionPtr grant) {
  const auto locking = chestLock_.take();
  const base::Hold held = co_await base::within(life_, locking);
  const auto openTask = openPurchasedChests();
  co_await base::within(life_, openTask);
  const auto granting = processor_.CommitAsync(grant);
  co_return co_await base::within(life_, granting);
}

base::Task<> PurchasedGoods::OpenChests() {
  const auto locking = chestLock_.take();
  const base::Hold held = co_await base::within(life_, locking);
  const auto openTask = openPurchasedChests();
  co_await base::within(life_, openTask);
}

// Opens only purchased chests; the others are rewards for something that the player still has to do.
base::Task<> PurchasedGoods::openPurchasedChests() {
  const PlayerBlob& blob = processor_.PrimaryPlayerBlob;
  std::vector<std::string> bought;
  for (const base::OptText& id : blob.GrantedChests.Items()) {
    const auto* chest = blob.ProtoDB()->GetDataByTypeAndId<ProtoChestLootTable>(id.value_or(""));
    if (chest && chest->ChestType == ChestType::IAP) bought.push_back(chest->id);
  }
  for (const std::string& id : bought) {
    const auto claiming = processor_.CommitAsync(std::make_shared<ChestClaim>(id, base::offsetNow()));
    const TransactionResultPtr result = co_await base::within(life_, claiming);
    if (!result->IsSuccess()) GoodsLog::Error("The chest {0} could not be opened: {1}", id, result->ToString());
  }
}

}  // namespace game
