#include "backend/game/judging.h"

#include "backend/front/aside.h"
#include "backend/front/report.h"
#include "backend/game/limits.h"
#include "backend/game/neighbours.h"
#include "game/data/save/newer_save.h"

namespace backend {

using game::BatchResultType;

namespace {
constexpr size_t kKeptPerDevice = 100, kMostKept = 2000;
constexpr size_t kMostKeptBefore = 1u << 20;  // bytes of bare ids
constexpr size_t kMostTrials = 50;

// The experiments active when the work was done; if unknown, the current ones.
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
  // No player has this many devices.
  if (save.Settled.size() > kMostKept) save.Settled.erase(save.Settled.begin());
  if (save.SettledBefore.size() > kMostKeptBefore)
    save.SettledBefore.erase(save.SettledBefore.begin(), save.SettledBefore.begin() + kMostKeptBefore / 2);
}

// The earlier answer to a batch that is sent again because the answer was lost. The batch's changes are kept.
std::optional<game::BatchResult> answerOfThen(const StoredSave& save, const game::TransactionBatch& batch) {
  const std::vector done(batch.Transactions.size(), std::make_shared<game::TransactionResult>());
  const auto answer = [&](BatchResultType verdict, int64_t cas) {
    return game::BatchResult{verdict, {}, {done.begin(), done.end()}, sdk::Cas{cas}};
  };
  if (save.IsForgotten) return answer(BatchResultType::HandledCasMismatch, save.Cas);  // tells it of the deletion
  const std::string guid = batch.Guid.text();
  for (const auto& settled : save.Settled) {
    if (settled->Guid == guid) return answer(static_cast<BatchResultType>(settled->Verdict), settled->Cas);
  }
  const auto& before = save.SettledBefore;
  for (size_t at = 0; at + batch.Guid.bytes.size() <= before.size(); at += batch.Guid.bytes.size()) {
    if (std::ranges::equal(batch.Guid.bytes, std::span(before).subspan(at, batch.Guid.bytes.size())))
      return answer(BatchResultType::HandledCasMismatch, save.Cas);  // makes the device load the current save
  }
  return std::nullopt;
}
}  // namespace

Judging::Judging(GameServer& server, sdk::Pid player, game::BatchEndpointArgs args)
    : server_(server),
      args_(std::move(args)),
      batch_(args_.Batch ? *args_.Batch : throw base::BadArgument("The request contains no batch.")),
      save_(server.players_.save(player)),
      answerOfThen_(answerOfThen(save_, batch_)),
      services_(server.players_, server.Profane, server.FindPurchase, server.OpenAccount),
      setup_{player, args_.DeviceId, definitions(), services_, server.options_.allowCheats} {
  server_.judgings_.push_back(this);
}

Judging::~Judging() {
  if (isListed_) std::erase(server_.judgings_, this);
}

void Judging::FreeAside::operator()(Judging* judging) const {
  std::erase(judging->server_.judgings_, judging);
  judging->isListed_ = false;
  aside([judging] { delete judging; });
}

// Fetched before every step: between steps another player's experiments may have been applied.
const game::IProtoDatabase& Judging::definitions() {
  definitions_ = server_.definitions_.Get(batch_.ServerLabel, variantsOf(save_, batch_.VariantHash));
  return *definitions_;
}

std::optional<game::BatchResult> Judging::step() {
  if (answerOfThen_) return answerOfThen_;
  if (settled_) return publish();
  if (server_.forgotten_.contains(player())) {
    if (auto answer = answerOfThen(server_.players_.save(player()), batch_)) return answer;
  }
  if (args_.Cas &&
      args_.Cas->Value > save_.Cas) {  // this server lost its newer save, and would judge the work on the wrong city
    return game::BatchResult{
        BatchResultType::Exception, "The save here is older than the device's.", {}, sdk::Cas{save_.Cas}};
  }
  definitions();
  if (!trial_) trial_ = std::make_unique<Trial>(setup_, save_.Purchases);
  Trial::Progress progress;
  try {
    progress = trial_->Run(batch_, refusals_);
  } catch (const game::NewerSave& newer) {
    return game::BatchResult{
        BatchResultType::RemoteBlobRequiresClientUpgrade, std::to_string(newer.Version), {}, sdk::Cas{save_.Cas}};
  }
  switch (progress) {
    case Trial::Progress::Paused:
      return std::nullopt;
    case Trial::Progress::Again:
      again();
      return std::nullopt;
    case Trial::Progress::Done:
      break;
  }
  if (trial_->Unanswered) return game::BatchResult{BatchResultType::Exception, trial_->Unanswered};
  if (const size_t size = trial_->Blob().Serialize().size();
      size > kLargestSave && size > save_.User.value_or("").size() && refusals_.size() < batch_.Transactions.size()) {
    refuseFrom(0);
    again();
    return std::nullopt;
  }
  // The account of a visitor was deleted meanwhile: their marks must not return.
  const bool isOutdated = std::exchange(isOutdated_, false);
  if (StoredSave now = server_.players_.save(player()); now.Cas != save_.Cas || isOutdated) {
    save_ = std::move(now);
    services_.Storage().Forget();
    trial_.reset();
    return std::nullopt;
  }
  settled_ = settle();
  return server_.players_.isKeeping(player()) ? std::nullopt : publish();
}

// Makes the changes visible to other players, once they are on the disk.
std::optional<game::BatchResult> Judging::publish() {
  server_.players_.finishKeeping(player());
  if (server_.forgotten_.contains(player())) services_.Storage().Forget();
  if (!services_.Storage().Publish()) return std::nullopt;
  trial_->WriteOtherBlobs();
  return settled_;
}

void Judging::again() {
  services_.Storage().Forget();
  trial_.reset();
  // No device makes so many. What follows is refused unseen, or this would never end.
  if (++changedAndRefused_ >= kMostTrials) refuseFrom(refusals_.keys().back());
}

void Judging::refuseFrom(size_t first) {
  const auto refused = std::make_shared<game::TransactionResult>(game::TransactionResultType::UnrecoverableError);
  for (size_t i = first; i < batch_.Transactions.size(); ++i) {
    if (!refusals_.find(i)) refusals_.set(i, refused);
  }
}

game::BatchResult Judging::settle() {
  server_.players_.requireRoomForCity(player());
  game::PlayerBlob& blob = trial_->Blob();
  const bool seeded = server_.options_.seedCitizens && !trial_->HadCity && blob.Cities.ContainsKey("0");
  if (seeded) trial_->AddFirstCitizens();
  const bool known = args_.Cas && args_.Cas->Value != 0;
  BatchResultType verdict = BatchResultType::Success;
  if (std::ranges::any_of(trial_->Results, [](const auto& result) { return !result->IsSuccess(); })) {
    verdict = BatchResultType::TransactionFailure;
  } else if (seeded || (known && args_.Cas->Value != save_.Cas) || (!known && save_.User)) {
    verdict = BatchResultType::HandledCasMismatch;
  } else if (!trial_->Difference.empty()) {
    report("The save of player " + player().ToString() + " differs from the device's " + trial_->Difference + ".");
    verdict = BatchResultType::ChecksumMismatch;
  }
  remember(save_, {batch_.Guid.text(), args_.DeviceId, static_cast<int32_t>(verdict), save_.Cas + 1});
  save_.Purchases = trial_->Purchases;
  server_.store(player(), save_, blob);
  if (seeded) welcome(server_.players_, player(), blob);
  return {verdict, {}, trial_->Results, sdk::Cas{save_.Cas}};
}

}  // namespace backend
