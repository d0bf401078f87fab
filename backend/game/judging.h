// Judges one batch, some actions at a time, so that weeks of offline work, or an attacker, do not block other players.
// Nothing is saved before the last step, which returns only when everything is on the disk.
#pragma once

#include "backend/game/game_server.h"
#include "backend/game/services.h"
#include "backend/game/trial.h"

namespace backend {

class Judging {
 public:
  Judging(GameServer& server, sdk::Pid player, game::BatchEndpointArgs args);  // throws when there is no batch
  ~Judging();
  Judging(const Judging&) = delete;
  // Frees its memory on another thread, which takes as long as several steps.
  struct FreeAside {
    void operator()(Judging* judging) const;
  };

  sdk::Pid player() const { return setup_.player; }
  // Bytes of memory, roughly.
  size_t weight() const { return kWeightOfSave * save_.User.value_or("").size(); }
  // From here on it must be finished, as the save is written.
  bool isSettled() const { return settled_.has_value(); }
  // What the batch has read may have changed: it is judged again.
  void ReadAgain() { isOutdated_ = true; }
  // The verdict, after the last action. Throws when nothing could be settled; the batch then comes again.
  std::optional<game::BatchResult> step();

 private:
  static constexpr size_t kWeightOfSave = 12;  // objects take this many times the text
  const game::IProtoDatabase& definitions();
  void again();
  void refuseFrom(size_t first);
  game::BatchResult settle();
  std::optional<game::BatchResult> publish();

  GameServer& server_;
  const game::BatchEndpointArgs args_;
  const game::TransactionBatch& batch_;
  StoredSave save_;
  std::optional<game::BatchResult> answerOfThen_, settled_;
  GameServices services_;
  std::shared_ptr<const game::IProtoDatabase> definitions_;
  const TrialSetup setup_;
  Refusals refusals_;
  std::unique_ptr<Trial> trial_;
  size_t changedAndRefused_ = 0;
  bool isOutdated_ = false, isListed_ = true;  // among the server's batches in progress
};
using JudgingPtr = std::unique_ptr<Judging, Judging::FreeAside>;

}  // namespace backend
