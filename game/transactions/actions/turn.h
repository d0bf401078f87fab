// One run of an action: the data it may read and, after the checkpoint, change.
#pragma once

#include <memory>
#include <string_view>

#include "game/data/records/i_proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/operation_context.h"
#include "game/transactions/processor/transaction.h"

namespace game {

struct ProtoQuest;

class Turn {
 public:
  Turn(Transaction& action, OperationContext& operation);  // throws MissingPrimaryBlob without a save

  OperationContext& Operation;
  const TransactionContext& Context;
  const IProtoDatabase& ProtoDB;
  PlayerBlob& Blob;
  // The current quest, which counts the events; replaced by the next one on completion.
  const ProtoQuest* Quest = nullptr;

  std::shared_ptr<CityData> City(std::string_view id) const;  // null when the player has no such city

  // An action may arrive after the player has continued on another device. It must not undo or repeat what was done
  // there. So describe what the action depends on, as it is now. For example, the number of pages already completed
  // shows whether another device has completed this one:
  //
  //   if (turn.RecordOrCheckLate(std::to_string(pages))) return TransactionResultType::Success;
  //
  // The first run on the device stores this text; the answer is true if a later run finds another one.
  bool RecordOrCheckLate(const std::string& now);
  // True if the device has accepted this action before. It then counts even if the player has spent the coins for it on
  // another device since, or if a new release has raised its price. The server has to believe this: the version that a
  // device last synced does not tell on which state it accepted the action. A check of that version lost houses in
  // `two_phones_test`.
  bool WasAccepted() const { return !recordsFound_ && action_.Found; }
  // True if an older version of the game has accepted it, which did not store what it found: `RecordOrCheckLate` cannot
  // tell then.
  bool WasAcceptedByOldVersion() const { return recordsFound_ && hasRunBefore_; }
  std::string Found() const { return action_.Found.value_or(""); }  // the stored text

  // Call after all checks, before the first change. Throws if the save has already changed.
  void Checkpoint() { action_.VerifyAboveModifyBelowCheckpoint(Operation); }

  // Return this from an action that has changed the save: it marks the save as changed. `PlayerBlob::SetFlag` does that
  // itself, and only if the flag had another value.
  TransactionResultType Done() {
    Blob.IsDirty = true;
    return TransactionResultType::Success;
  }
  template <class Result>
  std::shared_ptr<Result> Done(std::shared_ptr<Result> result) {
    Blob.IsDirty = true;
    return result;
  }

 private:
  Transaction& action_;
  const bool recordsFound_;  // true on the device while `Found` is still empty
  const bool hasRunBefore_;  // maybe in an older version of the game
};

}  // namespace game
