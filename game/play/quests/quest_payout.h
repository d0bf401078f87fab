// Pays out finished quests before the player's eyes. The save has the rewards as soon as a goal is reached, but the
// purse shows the coins only once they have flown there from the quest's card.
#pragma once

#include <deque>

#include "base/data/hold.h"
#include "game/data/records/quest.h"

namespace game {

class CitySystems;
class BoardWallet;
class IProtoDatabase;
class PlayerBlob;
struct CitySession;

int32_t CoinsOf(const ProtoQuest& quest);  // in its rewards
// Call it after the quest's rewards were granted. True if some of the coins did not fit into the purse. False if the
// quest enlarges the purse by as much: it will then soon collect the rest from the roof.
bool MustSurplusWait(const IProtoDatabase& db, const PlayerBlob& blob, const ProtoQuest& quest);

bool EndsWithScene(const ProtoQuest& quest);  // an advisor says thanks in a scene, and most rewards fly from there

class QuestPayout {
 public:
  QuestPayout(const CitySession& session, BoardWallet& board) : session_(session), board_(board) {}
  void HoldPurse();  // call before a quest's rewards are granted
  // For quests whose rewards were granted before this start, but never shown: takes the coins off the counter until
  // they fly there.
  void PrepareMissedRewards(const std::deque<const ProtoQuest*>& quests);
  // After the last one, the purse follows the save again.
  void FlyRewards(const CitySystems& systems, const ProtoQuest& quest, bool isLast);
  void Forget();
  void ReleasePurse() { purseHold_ = nullptr; }  // the purse shows what the save has
  bool HasMissedRewards() const { return hasMissedRewards_; }
  bool HasLanded() const { return flight_.expired(); }

 private:
  const CitySession& session_;
  BoardWallet& board_;
  std::shared_ptr<base::Hold> purseHold_;  // holds the counter until the coins have arrived
  std::weak_ptr<bool> flight_;             // the last coins, until they have reached the purse
  bool hasMissedRewards_ = false;          // rewards from before this start are still to be shown
};

}  // namespace game
