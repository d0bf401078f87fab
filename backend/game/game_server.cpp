#include "backend/game/game_server.h"

#include "backend/game/neighbours.h"
#include "backend/game/trial.h"
#include "base/data/hash.h"

namespace backend {

using game::BatchResultType;

namespace {
constexpr size_t kKeptPerDevice = 100;

std::string hashOf(const base::OptText& variants) { return variants ? base::hex(base::md5(*variants)) : "0"; }

// The experiments under which the work was done; else those of now.
base::OptText variantsOf(const StoredSave& save, const base::OptText& hash) {
  if (hash == "0") return std::nullopt;
  const std::string* earlier = save.VariantsByHash.find(hash.value_or(""));
  return earlier ? base::OptText(*earlier) : save.Variants;
}

void remember(StoredSave& save, SettledBatch batch) {
  const auto ofDevice = [&](const auto& other) { return other->DeviceId == batch.DeviceId; };
  if (std::ranges::count_if(save.Settled, ofDevice) >= static_cast<std::ptrdiff_t>(kKeptPerDevice)) {
    const auto oldest = std::ranges::find_if(save.Settled, ofDevice);
    if (base::Guid id; base::Guid::parse((*oldest)->Guid, id))
      save.SettledBefore.insert(save.SettledBefore.end(), id.bytes.begin(), id.bytes.end());
    save.Settled.erase(oldest);
  }
  save.Settled.push_back(std::make_shared<SettledBatch>(std::move(batch)));
}

// What the answer was, for a batch that comes again because it was lost. What the batch did stands.
std::optional<game::BatchResult> answerOfThen(const StoredSave& save, const game::TransactionBatch& batch) {
  const std::vector done(batch.Transactions.size(), std::make_shared<game::TransactionResult>());
  const auto answer = [&](BatchResultType verdict, int64_t cas) {
    return game::BatchResult{verdict, {}, {done.begin(), done.end()}, sdk::Cas{cas}};
  };
  const std::string guid = batch.Guid.text();
  for (const auto& settled : save.Settled) {
    if (settled->Guid == guid) return answer(static_cast<BatchResultType>(settled->Verdict), settled->Cas);
  }
  const auto& before = save.SettledBefore;
  for (size_t at = 0; at + batch.Guid.bytes.size() <= before.size(); at += batch.Guid.bytes.size()) {
    if (std::ranges::equal(batch.Guid.bytes, std::span(before).subspan(at, batch.Guid.bytes.size())))
      return answer(BatchResultType::HandledCasMismatch, save.Cas);  // the device shall take the save of now
  }
  return std::nullopt;
}
}  // namespace

game::InitEndpointResponse GameServer::Init(sdk::Pid player) {
  StoredSave save = players_.save(player);
  if (save.User) {
    std::optional<game::PlayerBlob> blob;
    if (forgetTimesAhead(read(blob, player, save))) store(player, save, *blob);
  }
  game::InitEndpointResponse response{200, std::make_shared<game::InitResult>(), {}};
  game::InitResult& result = *response.InitResult;
  result.Blob = save.User;
  if (save.User) result.Cas = sdk::Cas{save.Cas};
  result.Variants = save.Variants;
  result.VariantHash = hashOf(save.Variants);
  for (const auto& batch : save.Settled) response.Settled.add(batch->Guid);
  return response;
}

game::BatchResult GameServer::Batch(sdk::Pid player, const game::BatchEndpointArgs& args) {
  if (!args.Batch) throw base::BadArgument("There is no batch.");
  const game::TransactionBatch& batch = *args.Batch;
  StoredSave save = players_.save(player);
  if (const auto answer = answerOfThen(save, batch)) return *answer;

  GameServices services(players_, Profane);
  const TrialSetup setup{player, args.DeviceId,
                         definitions_.Get(batch.ServerLabel, variantsOf(save, batch.VariantHash)), services,
                         options_.allowCheats};
  Refusals refusals;
  auto trial = std::make_unique<Trial>(setup);
  while (!trial->Run(batch, refusals)) {
    services.Storage().Forget();
    trial = std::make_unique<Trial>(setup);
  }
  if (trial->Unanswered) return {BatchResultType::Exception, trial->Unanswered};

  game::PlayerBlob& blob = trial->Blob();
  const bool seeded = options_.seedCitizens && !save.User && blob.Cities.ContainsKey("0");
  if (seeded) trial->AddFirstCitizens();
  const bool known = args.Cas && args.Cas->Value != 0;
  BatchResultType verdict = BatchResultType::Success;
  if (std::ranges::any_of(trial->Results, [](const auto& result) { return !result->IsSuccess(); })) {
    verdict = BatchResultType::TransactionFailure;
  } else if (seeded || (known && args.Cas->Value != save.Cas) || (!known && save.User)) {
    verdict = BatchResultType::HandledCasMismatch;
  } else if (!trial->Difference.empty()) {
    std::fprintf(stderr, "The save of player %s differs from the device's %s.\n", player.ToString().c_str(),
                 trial->Difference.c_str());
    verdict = BatchResultType::ChecksumMismatch;
  }
  remember(save, {batch.Guid.text(), args.DeviceId, static_cast<int32_t>(verdict), save.Cas + 1});
  store(player, save, blob);
  services.Storage().Publish();
  trial->WriteOtherBlobs();
  if (seeded) welcome(players_, player, blob);
  return {verdict, {}, trial->Results, sdk::Cas{save.Cas}};
}

void GameServer::store(sdk::Pid player, StoredSave& save, const game::PlayerBlob& blob) {
  save.User = blob.Serialize();
  save.Summary = blob.Serialize(game::PlayerBlobType::Summary);
  ++save.Cas;
  players_.keep(player, save);
}

void GameServer::SetVariants(sdk::Pid player, const base::OptText& variants) {
  StoredSave save = players_.save(player);
  if (save.Variants) save.VariantsByHash.set(hashOf(save.Variants), *save.Variants);
  save.Variants = variants;
  if (variants) save.VariantsByHash.set(hashOf(variants), *variants);
  players_.keep(player, save);
}

void GameServer::Edit(sdk::Pid player, const std::function<void(game::PlayerBlob& blob)>& change) {
  StoredSave save = players_.save(player);
  std::optional<game::PlayerBlob> blob;
  change(read(blob, player, save));
  store(player, save, *blob);
}

game::PlayerBlob& GameServer::read(std::optional<game::PlayerBlob>& blob, sdk::Pid player, const StoredSave& save) {
  blob.emplace(player, &definitions_.Get(std::nullopt, save.Variants), std::make_shared<game::CompositePatcher>());
  try {
    blob->Deserialize(save.User, save.User.has_value());
  } catch (const base::BadFormat& error) {  // our trouble, not that of who asks
    throw base::IoError(base::IoKind::Other, "The stored save cannot be read: " + error.message());
  }
  return *blob;
}

}  // namespace backend
