/*
 * Plays a batch of actions on one player's save, in memory, and collects their results. `run`
 * first loads what the actions ask for, then lets them act in turn on the same blob, whose
 * checksum shows whether an action changed it. A refusal after a change spoils the blob, so the
 * run ends, and a new trial must start with the same refusals. The other public methods need the
 * blob that `run` has loaded.
 */
#include "backend/game/trial.h"

#include "backend/front/report.h"
#include "base/tasks/clock.h"
#include "game/data/expressions/simple_functions.h"
#include "game/data/records/agents.h"
#include "game/data/save/newer_save.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/cheat_citizens.h"
#include "game/transactions/actions/grant_purchased_goods.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/processor/future_times.h"

namespace backend {

using game::TransactionResult;
using game::TransactionResultPtr;
using enum game::TransactionResultType;

namespace {
// The context gets pointers to these arguments, which must outlive it. `side` is the server for
// the device's actions and the client for what is done in the device's stead.
game::TransactionContext::Needs needsOf(const TrialSetup& setup, const game::Observable<sdk::Pid>& player,
                                        const game::Observable<int64_t>& device,
                                        game::ProtoExpressionBaseEvalContext& expressions,
                                        game::ClientServerType side) {
  return {.ClientServer = side,
          .AppId = "1",
          .PrimaryPid = &player,
          .DeviceId = &device,
          .ProtoDB = &setup.db,
          .Patcher = std::make_shared<game::CompositePatcher>(),
          .ExpressionContext = &expressions,
          .ServiceLocator = &setup.services,
          .AllowCheats = setup.allowCheats};
}

TransactionResultPtr refuse(game::TransactionResultType type, base::OptText message = {}) {
  return std::make_shared<TransactionResult>(type, std::move(message));
}
}  // namespace

Trial::Trial(const TrialSetup& setup, const base::OrderedSet<std::string>& purchases)
    : purchases(purchases),
      setup_(setup),
      player_(setup.player),
      deviceId_(setup.deviceId),
      context_(needsOf(setup, player_, deviceId_, expressions_, game::ClientServerType::Server)),
      operation_(log_, context_) {
  game::TransactionExpressionFunctionRegistry::RegisterFunctions(*expressions_.FunctionTable);
}

void Trial::load(const game::TransactionBatch& batch, Refusals& refusals) {
  operation_.BlobContext().RequestPrimaryPlayerBlob();
  for (size_t i = 0; i < batch.Transactions.size(); ++i) {
    const game::TransactionPtr& action = batch.Transactions[i];
    if (!action) continue;
    if (const auto refusal = findRefusal(*action))
      refusals.set(i, refusal);
    else
      action->RequestData(operation_).value();
  }
  // One fetch serves the requests of all actions; the blob is used only from here on.
  operation_.FetchRequestedData().value();
  game::PlayerBlob& blob = this->blob();
  expressions_.PlayerBlob = &blob;
  expressions_.ProtoDB = &setup_.db;
  if (blob.Version > game::PlayerBlob::kVersion) throw game::NewerSave(blob.Version);
  // An unreadable save must not pass for a missing one, or a new city would take its place.
  if (blob.LoadState.Value() == game::BlobLoadState::NotLoaded)
    throw base::IoError(base::IoKind::Other, "The stored save cannot be read.");
  // Noted before a missing city is created, so that such a city counts as new in this batch.
  hadCity = blob.Cities.ContainsKey("0");
  if (blob.LoadState.Value() == game::BlobLoadState::CreatedNew) {
    blob.Deserialize({});  // the same initial state as on the device
    // A city created here would leave the save initialized, and a first action that begins a new
    // save would then be refused.
    if (batch.Transactions.empty() || !batch.Transactions.front() || !batch.Transactions.front()->BeginsNewSave())
      createMissingCity();
  }
  game::RemoveFutureTimes(blob);
}

// Creates what a new player has: the server has no save, but the device sends only later actions.
void Trial::createMissingCity() {
  const game::Observable<int64_t> noDevice;
  const game::TransactionContext context(
      needsOf(setup_, player_, noDevice, expressions_, game::ClientServerType::Client));
  game::OperationContext operation(log_, context, blob());
  game::NewPlayer(true).ProcessAsync(operation).value();
  game::NewCity("0", base::offsetNow()).ProcessAsync(operation).value();
}

void Trial::addFirstCitizens() {
  static constexpr const char* kNames[] = {"Ada",   "Ben",  "Mina", "Otto", "Lou",  "Finn", "Nora", "Emil",
                                           "Tilda", "Hugo", "Rosa", "Karl", "Juno", "Paul", "Edda", "Theo"};
  game::TransactionContext::Needs needs =
      needsOf(setup_, player_, deviceId_, expressions_, game::ClientServerType::Client);
  // Cheats are allowed in this local context only; the rules for the batch stay as they are.
  needs.AllowCheats = true;
  const game::TransactionContext context(std::move(needs));
  game::OperationContext operation(log_, context, blob());
  std::vector<std::string> trades;
  for (const game::ProtoCitizen& kind : setup_.db.GetDataByType<game::ProtoCitizen>()) {
    if (!kind.RarityId.empty()) trades.push_back(kind.id);  // the others do not live in cities
  }
  // Trades repeat when there are fewer than 16: with 5, the names at places 0, 5, 10 and 15 share
  // one. Without trades nobody moves in.
  for (size_t i = 0; i < std::size(kNames) && !trades.empty(); ++i) {
    game::CheatAddCitizen moving(trades[i % trades.size()]);
    // Taken anew for each citizen, as the one before has changed the save.
    moving.ChecksumAtBeginning = blob().ComputeChecksum();
    moving.ProcessAsync(operation).value();
    // Relies on the newest citizen standing at place 0.
    blob().Citizens[0]->Name = kNames[i];
  }
}

void Trial::writeOtherBlobs() {
  // Marked as unchanged so that the player's own save is not written along with the others.
  blob().IsDirty = false;
  operation_.BlobContext().WriteOtherBlobs(setup_.services.Storage()).value();
}

bool Trial::run(const game::TransactionBatch& batch, Refusals& refusals) {
  load(batch, refusals);
  int32_t checksum = blob().ComputeChecksum();
  for (size_t i = 0; i < batch.Transactions.size(); ++i) {
    const game::TransactionPtr& action = batch.Transactions[i];
    if (const TransactionResultPtr* refusal = refusals.find(i)) {
      // Skipped actions get a result too, so that place i answers action i.
      results.push_back(*refusal);
      continue;
    }
    if (!action) {
      results.push_back(refuse(TransactionWasNull));
      continue;
    }
    compare(*action, action->ChecksumAtBeginning, checksum, "before");
    const int32_t deviceChecksum = action->ChecksumAtEnd;
    const TransactionResultPtr result = runOne(*action);
    const int32_t newChecksum = blob().ComputeChecksum();
    if (result->IsSuccess()) {
      compare(*action, deviceChecksum, newChecksum, "after");
    } else if (!action->IsUnrecoverableError(*result)) {
      // A passing trouble ends the run early, with fewer results than actions; the caller must
      // look at `unanswered` before using them.
      unanswered = result->ToString();
      return true;
    } else if (newChecksum != checksum) {
      // If action 2 has changed the save and then fails, the next trial finds it under 2 and steps
      // over it. A failure without a change needs no new trial: the next action goes on from the
      // same save.
      refusals.set(i, result);
      return false;
    }
    checksum = newChecksum;
    results.push_back(result);
  }
  return true;
}

// Refuses actions that are invalid for any save, without reading anything.
TransactionResultPtr Trial::findRefusal(const game::Transaction& action) {
  if (dynamic_cast<const game::CheatAction*>(&action)) return setup_.allowCheats ? nullptr : refuse(CheatsNotAllowed);
  if (action.ClaimsUnearned(game::PlayerBlob::GetHardCostCurrencyName(setup_.db).value_or("")))
    return refuse(UnrecoverableError, "No city earns this currency.");
  return nullptr;
}

TransactionResultPtr Trial::runOne(game::Transaction& action) {
  // A second device may send it in good faith; it would wipe the city.
  if (action.BeginsNewSave() && blob().Initialized) return refuse(BlobAlreadyInitialized);
  // The device's clock was ahead or behind when it dated the action. The device corrects this in the same way, but may
  // not have known the right time yet.
  action.CorrectFutureTime();
  if (auto* dated = dynamic_cast<game::TimeBasedTransaction*>(&action))
    game::KeepTimesInOrder(*dated, blob(), setup_.deviceId);
  const auto* purchase = dynamic_cast<const game::GrantPurchasedGoods*>(&action);
  // The same purchase twice in a batch is granted once, as its id is added after the first
  // success. A failed one is not noted and can come again.
  if (purchase && purchases.contains(purchase->PurchaseTransactionId)) return refuse(GoodsAlreadyGranted);
  try {
    TransactionResultPtr result = action.ProcessAsync(operation_).value();
    if (purchase && result->IsSuccess()) purchases.add(purchase->PurchaseTransactionId);
    return result;
  } catch (const game::TransactionResultException& error) {
    // Keeps the type that was thrown, so `run` may still take it for a passing trouble.
    return refuse(error.ResultType, error.Message);
  } catch (...) {
    // A result that does not let the device retry, or it would do so for ever.
    const std::string cause = base::describe(std::current_exception());
    report(action.ToString() + " has failed: " + cause);
    return refuse(UnrecoverableError, cause);
  }
}

void Trial::compare(const game::Transaction& action, int32_t theirs, int32_t ours, const char* moment) {
  // Only the first difference is kept, since later ones may merely follow from it. It is a note
  // for the caller and does not refuse the action.
  if (theirs != ours && difference.empty()) difference = std::string(moment) + " " + action.ToString();
}

}  // namespace backend
