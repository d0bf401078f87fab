// One run of a batch on the stored save of its player. Nothing is kept here: the game server decides.
#pragma once

#include "backend/game/action_services.h"
#include "game/data/expressions/eval_context.h"
#include "game/transactions/processor/endpoints.h"
#include "game/transactions/processor/operation_context.h"

namespace backend {

using Refusals = base::OrderedMap<size_t, game::TransactionResultPtr>;  // by place in the batch

struct TrialSetup {
  sdk::Pid player;
  int64_t deviceId = 0;
  const game::IProtoDatabase& db;
  ActionServices& services;
  bool allowCheats = false;
};

class Trial {
 public:
  // `setup` must outlive the trial.
  Trial(const TrialSetup& setup, const base::OrderedSet<std::string>& purchases);

  // Runs all actions, skipping those refused before. False: an action changed the save and was then refused; it is now
  // among the refusals, and a new trial must run the batch without it.
  bool run(const game::TransactionBatch& batch, Refusals& refusals);

  // No action of the player brings citizens into a city, so the first ones move in when it has been founded.
  void addFirstCitizens();

  // Writes developers' shared saves; the player's own is written by the game server.
  void writeOtherBlobs();

  game::PlayerBlob& blob() { return operation_.BlobContext().GetPrimaryPlayerBlobOrThrow(); }
  std::vector<game::TransactionResultPtr> results;
  base::OrderedSet<std::string> purchases;  // all that were granted, also before the batch
  bool hadCity = false;                     // before the batch
  std::string difference;                   // where the device's checksums first differ from ours; empty if they match
  base::OptText unanswered;                 // a service was down: nothing may be settled

 private:
  void load(const game::TransactionBatch& batch, Refusals& refusals);
  game::TransactionResultPtr findRefusal(const game::Transaction& action);
  void createMissingCity();
  game::TransactionResultPtr runOne(game::Transaction& action);
  void compare(const game::Transaction& action, int32_t theirs, int32_t ours, const char* moment);

  const TrialSetup& setup_;
  const game::Observable<sdk::Pid> player_;
  const game::Observable<int64_t> deviceId_;
  game::ProtoExpressionBaseEvalContext expressions_;
  game::TransactionContext context_;
  game::OperationLog log_;
  game::OperationContext operation_;
};

}  // namespace backend
