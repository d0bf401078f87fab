/*
 * Turns a store purchase into a chest for the player and notes it in the purchase history.
 * ProcessWithTimestampAsync first looks for the purchase in that history, then, on the server,
 * waits for isValid to check the receipt, and at last calls grant. That method finds the product
 * by its code and the chest by the product, and refuses before it changes anything. IsGranted
 * looks for the history line that grant has written, so the two must agree on its format.
 */
#include "game/transactions/actions/grant_purchased_goods.h"

#include <algorithm>

#include "game/data/records/loot.h"
#include "game/transactions/actions/chests.h"
#include "game/transactions/actions/turn.h"

namespace game {

// Writes a line such as "[T1 (date)]: coins-100, wood-5". IsGranted compares the part up to the
// opening round bracket, so a change to the start of the format would hide the purchases already
// noted. An item that is null leaves its id empty but keeps its amount.
void GrantPurchasedGoods::UpdatePurchaseHistory(PlayerBlob& blob, const ChestLootTableHelper::Roll& goods,
                                                const std::string& transactionDate, const IProtoDatabase& db) const {
  std::string list;
  for (const auto& [item, amount] : goods) {
    list += (list.empty() ? "" : ", ") + base::format("{0}-{1}", item ? item->id : "", amount);
  }
  auto& history = blob.PurchaseHistory;
  history.Add(base::format("[{0} ({1})]: {2}", PurchaseTransactionId, transactionDate, list));
  // The oldest lines go first. A negative setting counts as 0: without that, the loop below would
  // go on removing from an empty list, as its count can never fall below 0.
  const int32_t maxCount = std::max(db.SettingAsInt(SettingMaxPurchaseLogs), 0);
  while (history.Count() > maxCount) history.RemoveAt(0);
}

bool GrantPurchasedGoods::IsGranted(const PlayerBlob& blob, const std::string& purchaseTransactionId) {
  const std::string begin = "[" + purchaseTransactionId + " (";  // the id alone may be a part of another one
  return std::ranges::any_of(blob.PurchaseHistory.Items(),
                             [&](const base::OptText& line) { return line && line->starts_with(begin); });
}

const ProtoInAppPurchase* GrantPurchasedGoods::ProtoIapByPurchasableItemProductCode(const std::string& code,
                                                                                    const IProtoDatabase& db) {
  if (code.empty()) return nullptr;
  for (const ProtoInAppPurchase& purchase : db.GetDataByType<ProtoInAppPurchase>()) {
    if (purchase.ProductCode == code) return &purchase;
  }
  return nullptr;
}

// Moves past one dot in each round and returns the rest: for "a.b.c.gems" the start goes 2, 4, 6
// and the result is "gems". Later dots stay in the code, so "a.b.c.gems.big" gives "gems.big".
std::string GrantPurchasedGoods::ProductIdToProductCode(const std::string& productId) {
  size_t start = 0;
  for (int i = 0; i < 3; ++i) {
    start = productId.find('.', start) + 1;  // 0 again where there is no further dot
    // Also true when the dot found is the last character. The whole id is returned then, not an
    // empty code.
    if (start >= productId.size()) return productId;
  }
  return productId.substr(start);
}

ProgressLossInfo GrantPurchasedGoods::GetProgressLossInfo(const TransactionResult& result) const {
  // In both cases the player already has the goods, so nothing is lost. Other results are reported
  // as a major loss at the time of the purchase action.
  const bool hasGoods = result.ResultType == TransactionResultType::GoodsAlreadyGranted ||
                        result.ResultType == TransactionResultType::StarterPackAlreadyPurchased;
  return hasGoods ? ProgressLossInfo() : ProgressLossInfo(Loss::Major, Timestamp);
}

base::Task<TransactionResultPtr> GrantPurchasedGoods::ProcessWithTimestampAsync(OperationContext& operation) {
  Turn turn(*this, operation);
  if (IsGranted(turn.Blob, PurchaseTransactionId))
    co_return Outcome(TransactionResultType::GoodsAlreadyGranted).AsResult();
  // Only the server asks about the receipt. Elsewhere the action goes straight on to grant,
  // without waiting.
  if (turn.Context.IsServer()) {
    auto question = isValid(operation);
    const bool hasReceipt = co_await question;
    if (!hasReceipt) co_return Outcome(TransactionResultType::InvalidPurchase).AsResult();
  }
  co_return grant(turn).AsResult();
}

base::Task<bool> GrantPurchasedGoods::isValid(OperationContext& operation) const {
  const TransactionContext& context = operation.TransactionContext();
  OperationLog& log = operation.OperationLog();
  auto question = context.ServiceLocator().ValidateReceipt(context.PrimaryPid(), PurchaseTransactionId);
  const std::optional<PurchaseRecord> purchase = co_await base::within(operation.Life(), question);
  const std::string productId = purchase ? purchase->ProductId : "";
  // There must be a record, and it must be for the product that this action names. Otherwise a
  // receipt for a cheap product could be used to claim a dear one.
  if (productId.empty() || ProductIdToProductCode(productId) != ProductCode) {
    // A purchase from the simulator goes on despite the failed check, but only where cheats are
    // allowed.
    if (Store == "simulator" && context.AllowCheats()) {
      log.AppendLineFormat(sdk::LogLevel::Info,
                           "Purchase {0} cannot be validated through the SimulationStore. Continuing grant.",
                           PurchaseTransactionId);
      co_return true;
    }
    log.AppendLineFormat(
        sdk::LogLevel::Error,
        "Purchase {0} is invalid. One or more fields failed to validate. success = {1} productID = {2}",
        PurchaseTransactionId, purchase.has_value(), productId);
    co_return false;
  }
  // A record may leave the player or the game empty, and then that field is not compared. One that
  // is filled in must match.
  const bool isValid = (purchase->PlayerId.empty() || purchase->PlayerId == context.PrimaryPid().ToString()) &&
                       (purchase->GameId.empty() || purchase->GameId == context.AppId());
  if (!isValid) {
    log.AppendLineFormat(sdk::LogLevel::Error,
                         "Purchase {0} was successful but failed validation of one or more of these fields playerID = "
                         "{1}  gameID = {2}",
                         PurchaseTransactionId, purchase->PlayerId, purchase->GameId);
  }
  co_return isValid;
}

Outcome GrantPurchasedGoods::grant(Turn& turn) const {
  PlayerBlob& blob = turn.Blob;
  const auto* product = ProtoIapByPurchasableItemProductCode(ProductCode, turn.ProtoDB);
  const auto* chest = product ? turn.ProtoDB.GetDataByTypeAndId<ProtoChestLootTable>(product->ChestGrantId) : nullptr;
  if (!chest) return TransactionResultType::InvalidProtoData;
  const bool isStarterPack = product->Type == ProtoIapType::StarterPack;
  if (isStarterPack && blob.GetFlag(PlayerBlob::kHasPurchasedStarterPack) > 0) {
    return TransactionResultType::StarterPackAlreadyPurchased;
  }
  turn.Checkpoint();
  // Set in the same step as the grant, so that a second starter pack is refused above even if it
  // has another purchase id.
  if (isStarterPack) blob.SetFlag(PlayerBlob::kHasPurchasedStarterPack, 1);
  // The player holds each kind once. This one was bought on another device, which has not opened it yet.
  if (blob.GrantedChests.Contains(chest->id)) ChestTransactionHelper::GrantChest(turn, chest->id, Timestamp);
  blob.AddGrantedChestIfNotPresent(chest->id);
  // This roll is used only for the line in the history.
  const auto goods = ChestLootTableHelper::PeekChestLootTable(chest, 0, 0, turn.Context.ExpressionContext(), Timestamp);
  UpdatePurchaseHistory(blob, goods, base::toText(Timestamp, "MM/dd/yyyy HH:mm:ss zzz"), turn.ProtoDB);
  turn.Done();
  // The outcome is built here because it also carries the id of the chest.
  return {TransactionResultType::Success, product->ChestGrantId};
}

}  // namespace game

CITY_TABLE(GrantPurchasedGoods, field<&T::PurchaseTransactionId>("PurchaseTransactionId").wire(3),
           field<&T::ProductCode>("ProductCode").wire(4), field<&T::Store>("Store").wire(5));
