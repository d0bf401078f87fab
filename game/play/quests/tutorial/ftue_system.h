// Which tutorial may begin now. One that may not waits under the one condition that keeps it: a state of the game, the
// tutorial before it, a flag, a project. When that changes, it is looked at again.
//
//   tutorials.SkipActiveFTUE();
#pragma once

#include <unordered_map>

#include "base/data/event.h"
#include "game/data/records/tutorial.h"
#include "game/shell/model_root.h"

namespace game {

class FTUESystem {
 public:
  explicit FTUESystem(const ModelRoot& root);  // of a session whose systems are there
  ~FTUESystem();
  static FTUESystem* Instance();
  void Begin();  // the player's save is there

  bool CheckCriteriaAndBucket(const ProtoFTUE& tutorial);  // true: not now
  void TryStart(const ProtoFTUE& tutorial);
  void TryLater(const ProtoFTUE& tutorial) { stateChanged(), TryStart(tutorial); }  // once he is idle again
  void SkipActiveFTUE() { OnFTUESkipped.raise(); }
  void ResetFTUE(const std::string& id);  // for developers: it is played again

  // Switched off, every tutorial passes unseen and still counts as done.
  static bool IsFTUEDisabled();
  static void SetFTUEDisabled(bool disabled);

  base::Event<> OnFTUESkipped;
  base::Event<const std::string&> OnFTUEReset;

  const ModelRoot& Root;

 private:
  using Bucket = std::unordered_map<std::string, std::vector<const ProtoFTUE*>>;
  bool file(Bucket& bucket, const std::string& key, const ProtoFTUE& tutorial);
  void rebucket(Bucket& bucket, const std::string& key);
  void rebucketEverything();
  void rebucketJobs();
  std::string stateNow() const;
  void stateChanged();
  void lookLater(double seconds);

  Bucket states_, parents_, flags_, jobs_;
  double changed_ = 0;  // the state, for the last time
  const std::shared_ptr<bool> lives_ = std::make_shared<bool>(true);
  base::Subscriptions following_;
};

}  // namespace game
