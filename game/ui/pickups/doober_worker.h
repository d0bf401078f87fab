// A reward on its way: icons fly to the counters and raise them one by one; meanwhile the counters don't follow the
// save. At the end they show exactly what the save holds.
//
//   auto run = std::make_shared<DooberWorker>(systems, winnings);
//   run->Run([&](const std::string& id) { return iconOf(id); }, {}, [] { closeDialog(); });
//
// The caller changes the save. If it does so before `Run`, it has to freeze the counters first.
#pragma once

#include "base/data/hold.h"
#include "game/data/observable/observable.h"
#include "game/ui/pickups/doober.h"

namespace game {

class CitySystems;

class DooberWorker : public std::enable_shared_from_this<DooberWorker> {
 public:
  using Winnings = base::OrderedMap<std::string, int32_t>;
  using Anchor = std::function<engine::SceneObject*(const std::string& id)>;  // where icons of that kind start

  // Amounts that the player cannot use are cut off, here and on the screen. With `overrideId` all icons fly like that
  // kind.
  DooberWorker(const CitySystems& systems, Winnings winnings, std::string overrideId = {});

  struct Pauses {
    float before = 0, minimum = 0, after = 0;  // real seconds; `minimum` counts from the first icon
    float between = 0;                         // seconds from one kind to the next
    bool atOnce = false;                       // no stream over two seconds: the icons start right after each other
  };
  void Run(const Anchor& anchor, const Pauses& pauses, std::function<void()> onDone);
  // For amounts that the counters already show: icons fly, but no number changes.
  void FlyWithoutCounting(const Anchor& anchor);

  // For the screen that shows the reward.
  const Winnings& Amounts() const { return winnings_; }
  Observable<int32_t> maxAmount;
  // 1 before the first icon of that kind starts, 0 after the last. Null if none will.
  const Observable<float>* ShareToStart(const std::string& id) const;
  bool HaveAllStarted() const;

 private:
  struct StartPlace;
  struct Stream {
    std::string id;
    DooberParams params;
    std::vector<int32_t> batches;
    int32_t iconCount = 0;  // icons, over all streams of this kind
    std::shared_ptr<const StartPlace> start = nullptr;
  };
  struct Kind {
    int32_t spawned = 0, landed = 0, awarded = 0;
    std::unique_ptr<Observable<float>> shareToStart = std::make_unique<Observable<float>>(1.0f);
  };
  static engine::Routine run(std::shared_ptr<DooberWorker> self, std::vector<Stream> streams, Pauses pauses,
                             std::function<void()> onDone);
  static engine::Routine spawn(std::shared_ptr<DooberWorker> self, Stream stream);
  static engine::Routine landWhenDialogOpens(std::shared_ptr<DooberWorker> self);
  void begin();
  std::vector<Stream> streams(const Anchor& anchor, bool atOnce = false);
  void landed(const Stream& stream);
  bool isCityThere() const;  // icons may land after the session has ended

  const CitySystems& systems_;
  Winnings winnings_;
  const std::string overrideId_;
  std::unordered_map<std::string, Kind> kinds_;
  int32_t expectedIconCount_ = 0, landedIconCount_ = 0;
  bool raisesCounters_ = true;
  bool yieldsToDialogs_ = false;  // gives way to dialogs: it began in the open city
  std::vector<engine::Ref<engine::SceneObject>> flying_;
};

// How much of an item the current delivery asks for.
int32_t GetDynamicQuestItemCap(const CitySystems& systems, const std::string& item);

// How many icons start together, for a total of `amount`: few, then many, then few again. For 10: 1, 1, 3, 2, 2, 1.
std::vector<int32_t> GetNumDoobersPerSpawnForDooberAmount(int32_t amount);

}  // namespace game
