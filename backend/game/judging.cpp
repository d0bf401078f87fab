/*
 * Settles a batch of actions against the stored save. `run` first looks for an earlier result of
 * the same batch, then repeats trials, each with the refusals found so far, until one gets
 * through. `settle` chooses the verdict, stores the save and then lets other players see the
 * effects. Before that the batch is not recorded as settled, so one that ends with an exception is
 * judged anew when it is sent again.
 */
#include "backend/game/judging.h"

#include "backend/front/report.h"
#include "backend/game/neighbours.h"
#include "game/data/save/newer_save.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/visit_city.h"

namespace backend {

using game::BatchResultType;

namespace {
constexpr size_t kSettledPerDevice = 100, kMaxSettled = 2000;
constexpr size_t kMaxTrialsPerBatch = 50;

// The experiments active when the work was done; if unknown, the current ones.
base::OptText variantsOf(const StoredSave& save, const base::OptText& hash) {
  // `hashOf` in the game server gives "0" for a player without experiments.
  if (hash == "0") return std::nullopt;
  const std::string* earlier = save.VariantsByHash.find(hash.value_or(""));
  return earlier ? base::OptText(*earlier) : save.Variants;
}

void addSettled(StoredSave& save, SettledBatch batch) {
  const auto ofDevice = [&](const auto& other) { return other->DeviceId == batch.DeviceId; };
  if (std::ranges::count_if(save.Settled, ofDevice) >= static_cast<std::ptrdiff_t>(kSettledPerDevice)) {
    // New batches go to the back, so the first of this device is its oldest. Only its id is kept,
    // without verdict or `Cas`.
    const auto oldest = std::ranges::find_if(save.Settled, ofDevice);
    if (base::Guid id; base::Guid::parse((*oldest)->Guid, id))
      save.SettledBefore.insert(save.SettledBefore.end(), id.bytes.begin(), id.bytes.end());
    save.Settled.erase(oldest);
  }
  save.Settled.push_back(std::make_shared<SettledBatch>(std::move(batch)));
  // No player has this many devices.
  if (save.Settled.size() > kMaxSettled) save.Settled.erase(save.Settled.begin());
}

// The earlier result of a batch that is sent again because the response was lost. The batch's changes are kept.
std::optional<game::BatchResult> earlierResult(const StoredSave& save, const game::TransactionBatch& batch) {
  // The original results are not stored, so each action gets a default one; the entries share one
  // object.
  const std::vector results(batch.Transactions.size(), std::make_shared<game::TransactionResult>());
  const auto result = [&](BatchResultType verdict, int64_t cas) {
    return game::BatchResult{verdict, {}, {results.begin(), results.end()}, sdk::Cas{cas}};
  };
  if (save.IsForgotten) return result(BatchResultType::HandledCasMismatch, save.Cas);  // tells it of the deletion
  const std::string guid = batch.Guid.text();
  for (const auto& settled : save.Settled) {
    if (settled->Guid == guid) return result(static_cast<BatchResultType>(settled->Verdict), settled->Cas);
  }
  const auto& before = save.SettledBefore;
  // The ids lie end to end: 48 bytes hold three of 16, at 0, 16 and 32.
  for (size_t offset = 0; offset + batch.Guid.bytes.size() <= before.size(); offset += batch.Guid.bytes.size()) {
    if (std::ranges::equal(batch.Guid.bytes, std::span(before).subspan(offset, batch.Guid.bytes.size())))
      return result(BatchResultType::HandledCasMismatch, save.Cas);  // makes the device load the current save
  }
  return std::nullopt;
}
}  // namespace

// `db_` needs `batch_` and `save_`, so the class must declare them before it. Holding `db_` also
// keeps older definitions in memory while the batch is judged.
Judging::Judging(GameServer& server, sdk::Pid player, const game::BatchEndpointArgs& args)
    : server_(server),
      args_(args),
      batch_(args_.Batch ? *args_.Batch : throw base::BadArgument("The request contains no batch.")),
      save_(server.players_.readSave(player)),
      services_(server.players_, server.isProfane, server.findPurchase, server.openAccount),
      db_(server.definitions_.get(batch_.ServerLabel, variantsOf(save_, batch_.VariantHash))),
      setup_{player, args_.DeviceId, *db_, services_, server.options_.allowCheats} {}

game::BatchResult Judging::run() {
  if (const auto result = earlierResult(save_, batch_)) return *result;
  // This server lost its newer save, and would judge the work on the wrong city.
  if (args_.Cas && args_.Cas->Value > save_.Cas)
    return {BatchResultType::Exception, "The save here is older than the device's.", {}, sdk::Cas{save_.Cas}};
  for (size_t trials = 1;; ++trials) {
    // Appends of a failed trial would otherwise be published along with those of the next.
    services_.Storage().discard();
    Trial trial(setup_, save_.Purchases);
    try {
      if (!trial.run(batch_, refusals_)) {
        // No real batch needs so many trials. The rest is refused without one, or this would never end.
        if (trials >= kMaxTrialsPerBatch) refuseFrom(refusals_.keys().back());
        continue;
      }
    } catch (const game::NewerSave& newer) {
      return {BatchResultType::RemoteBlobRequiresClientUpgrade, std::to_string(newer.Version), {}, sdk::Cas{save_.Cas}};
    }
    if (trial.unanswered) return {BatchResultType::Exception, trial.unanswered};
    return settle(trial);
  }
}

void Judging::refuseFrom(size_t first) {
  const auto refusal = std::make_shared<game::TransactionResult>(game::TransactionResultType::UnrecoverableError);
  for (size_t i = first; i < batch_.Transactions.size(); ++i) {
    // A refusal already found keeps its own result: from 7 in a batch of 10, only 8 and 9 are
    // filled if 7 has one.
    if (!refusals_.find(i)) refusals_.set(i, refusal);
  }
}

game::BatchResult Judging::settle(Trial& trial) {
  game::PlayerBlob& blob = trial.blob();
  const bool seedsCity = server_.options_.seedCitizens && !trial.hadCity && blob.Cities.ContainsKey("0");
  if (seedsCity) trial.addFirstCitizens();
  // A `Cas` of 0 counts as never synced, like a missing one.
  const bool hasSynced = args_.Cas && args_.Cas->Value != 0;
  BatchResultType verdict = BatchResultType::Success;
  // The first match wins: a refused action outranks a mismatch, and a difference is reported only
  // if nothing else explains it.
  if (std::ranges::any_of(trial.results, [](const auto& result) { return !result->IsSuccess(); })) {
    verdict = BatchResultType::TransactionFailure;
  } else if (seedsCity || (hasSynced && args_.Cas->Value != save_.Cas) || (!hasSynced && save_.BlobText)) {
    // For example, a device at 7 meets a save at 9, or one that never synced meets an existing
    // save.
    verdict = BatchResultType::HandledCasMismatch;
  } else if (!trial.difference.empty()) {
    report("The save of player " + setup_.player.ToString() + " differs from the device's " + trial.difference + ".");
    verdict = BatchResultType::ChecksumMismatch;
  }
  // `storeBlob` will raise `Cas` by one, so with a save at 41 the batch is recorded with 42.
  // Recording it before the store puts the id and the changes on the disk in the same write.
  addSettled(save_, {batch_.Guid.text(), args_.DeviceId, static_cast<int32_t>(verdict), save_.Cas + 1});
  save_.Purchases = trial.purchases;
  server_.storeBlob(setup_.player, save_, blob);
  if (seedsCity) likeNewCity(services_.Storage(), setup_.player, blob);
  for (size_t i = 0; i < trial.results.size(); ++i) {
    // Results and actions share their index; other kinds of action give null here.
    const auto* visit = dynamic_cast<const game::VisitCity*>(batch_.Transactions[i].get());
    if (visit && trial.results[i]->IsSuccess()) returnLike(services_.Storage(), setup_.player, blob, *visit);
  }
  services_.Storage().publish();  // other players see the changes once they are on the disk
  trial.writeOtherBlobs();
  // `storeBlob` has raised `save_.Cas`, so this is the number recorded with the batch.
  return {verdict, {}, trial.results, sdk::Cas{save_.Cas}};
}

}  // namespace backend
