// Judges one batch. A single write settles it, so a crash leaves the save from before the batch or after it.
#pragma once

#include "backend/game/action_services.h"
#include "backend/game/game_server.h"
#include "backend/game/trial.h"

namespace backend {

class Judging {
 public:
  Judging(GameServer& server, sdk::Pid player, const game::BatchEndpointArgs& args);  // throws when there is no batch
  Judging(const Judging&) = delete;

  // The verdict; everything is on the disk then. Throws when nothing could be settled; the batch then comes again.
  game::BatchResult run();

 private:
  void refuseFrom(size_t first);
  game::BatchResult settle(Trial& trial);

  GameServer& server_;
  const game::BatchEndpointArgs& args_;
  const game::TransactionBatch& batch_;
  StoredSave save_;
  ActionServices services_;
  const std::shared_ptr<const game::IProtoDatabase> db_;
  const TrialSetup setup_;
  Refusals refusals_;
};

}  // namespace backend
