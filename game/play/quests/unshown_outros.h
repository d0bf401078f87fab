// The quests whose goals are reached, but whose outros the player has not seen yet. They are kept for the next start:
// the rewards are in the save as soon as a goal is reached.
#pragma once

#include <deque>
#include <set>

#include "game/data/records/quest.h"

namespace game {

class IProtoDatabase;
class PlayerBlob;

bool OpensLand(const ProtoQuest& quest);

class UnshownOutros {
 public:
  UnshownOutros(const IProtoDatabase& db, const PlayerBlob& blob) : db_(db), blob_(blob) {}

  // False if the player has been told: a save from the server is replayed, which reports old goals again.
  bool Add(const ProtoQuest& quest);
  bool IsEmpty() const { return waitingQuests_.empty(); }
  const std::deque<const ProtoQuest*>& Waiting() const { return waitingQuests_; }

  // Removes the first one, joined with those that were completed in advance. It counts as unshown until
  // `FinishCurrent`.
  const ProtoQuest& TakeFirst();
  void FinishCurrent();
  void TryCurrentOnlyOnce();  // the next start will not show it again, even if it fails

  bool WillOpen(const std::string& subdivisionId) const;  // one of them opens this land

  void Restore();  // from the last start
  void MarkTold(const ProtoQuest& quest);
  void UnmarkTold(const std::string& questId);
  void Forget();  // another save was loaded

 private:
  void store(std::vector<std::string> ids);
  std::vector<std::string> waitingIds() const;

  const IProtoDatabase& db_;
  const PlayerBlob& blob_;
  std::deque<const ProtoQuest*> waitingQuests_;
  std::vector<std::string> unshownIds_;              // ids of the waiting quests, and of the one being shown
  std::vector<std::unique_ptr<ProtoQuest>> joined_;  // several quests with one outro; screens may still use them
  std::set<std::string> toldIds_;
};

}  // namespace game
