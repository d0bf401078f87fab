/*
 * Checks when an observable reports a change, in what order its two events come and what happens
 * when handlers interfere. The first tests count or log the calls that single SetValue calls
 * cause. Crowd then does this under load: a step changes one value or tile, and the handlers it
 * reaches may change, unsubscribe or destroy others while it is still running. Only after it
 * returns are dead watchers freed and lost observables replaced. The choices come from one seeded
 * generator, and the last test judges the counters.
 */
#include "game/data/observable/observable.h"

#include <cmath>

#include "base/data/random.h"
#include "base/text/date.h"
#include "base/text/text.h"
#include "game/data/observable/observable_dictionary.h"

namespace game {
namespace {

// Changed adds 1 and ChangedValue adds 10, so 11 means that each was raised exactly once and 0
// that neither was.
template <class T>
int changesOnSet(T first, T next) {
  Observable<T> observable(std::move(first));
  int changes = 0;
  const auto seen = observable.Changed.on([&] { ++changes; });
  const auto seenValue = observable.ChangedValue.on([&](const auto&) { changes += 10; });
  observable.SetValue(std::move(next));
  return changes;
}

TEST(Observable, RaisesNoEventForAnEqualValue) {
  EXPECT_EQ(changesOnSet(5, 6), 11);
  EXPECT_EQ(changesOnSet(5, 5), 0);
  EXPECT_EQ(changesOnSet(std::string("a long text that is allocated"), std::string("a long text that is allocated")),
            0);
  // Neither operator== nor a comparison of bits would pass both lines: NaN differs from itself,
  // and 0.0 and -0.0 differ in their sign bit.
  EXPECT_EQ(changesOnSet(NAN, NAN), 0);
  EXPECT_EQ(changesOnSet(0.0f, -0.0f), 0);
  EXPECT_EQ(changesOnSet(std::make_shared<int>(1), std::make_shared<int>(1)), 11);  // objects are compared by identity

  const auto noon = base::OffsetDate::fromUnixSeconds(1'700'000'000);
  Observable<base::OffsetDate> date(noon);
  date.SetValue(noon.withOffset(60));
  EXPECT_EQ(date.Value().offset, 0) << "the same instant in another time zone is not a change";

  Observable<int, NeverSame> always(1);
  int changes = 0;
  const auto subscription = always.Changed.on([&] { ++changes; });
  always.SetValue(1);
  EXPECT_EQ(changes, 1);
}

TEST(Observable, AHandlerMaySetAgainThrowOrSubscribe) {
  Observable<int> observable;
  std::string log;
  const auto note = [&](const auto& change) {
    log += std::to_string(change.OldValue) + ">" + std::to_string(change.NewValue) + " ";
  };
  base::Subscription lateSubscription;
  const auto first = observable.Changed.on([&] {
    if (observable.Value() == 1) observable.SetValue(2);
    if (!lateSubscription) lateSubscription = observable.ChangedValue.on(note);
  });
  // Setting 1 runs the first handler, which sets 2. That inner call runs it again, subscribes note
  // and raises ChangedValue for 1>2. Only then does the outer call go on to its own ChangedValue,
  // which the new subscription also receives.
  observable.SetValue(1);
  EXPECT_EQ(log, "1>2 0>1 ") << "the nested change is reported first, and the outer one still reports its own values";

  const auto angry = observable.Changed.on([] { throw base::BadOperation("no"); });
  log.clear();
  // Changed comes before ChangedValue, so the exception leaves SetValue before note can log, but
  // the value is already stored.
  EXPECT_THROW(observable.SetValue(7), base::BadOperation);
  EXPECT_EQ(observable.Value(), 7);
  EXPECT_EQ(log, "");
}

TEST(Observable, ShowsItsValueAsText) {
  EXPECT_EQ(toText(Observable<int>(5)), "5");
  EXPECT_EQ(toText(Observable<base::OptText>()), "null");
  EXPECT_EQ(toText(Observable<std::shared_ptr<int>>()), "null");
}

// A city of observables whose watchers unsubscribe, set again and destroy each other and what they watch.
class Crowd {
 public:
  explicit Crowd(uint64_t seed) : dice_(seed) {
    for (size_t i = 0; i < 10'000; ++i) values_.push_back(std::make_unique<Observable<int>>());
    for (int i = 0; i < 900; ++i) tiles_->Set(i, 0);
    for (int i = 0; i < 30'000; ++i) addWatcher();
  }

  void runSteps(int steps) {
    while (steps-- > 0) {
      if (randomBelow(3) == 0) {
        // This needs no check for null, because the end of the previous step replaced a lost
        // dictionary.
        tiles_->Set(randomBelow(900), randomBelow(1000));
      } else {
        change();
      }
      // Handlers of the change may have used these watchers until now, so they cannot be freed any
      // earlier.
      destroyedWatchers_.clear();
      for (auto& value : values_) {
        if (!value) value = std::make_unique<Observable<int>>();
      }
      if (!tiles_) tiles_ = std::make_unique<ObservableDictionary<int, int>>();
      addWatcher();
    }
  }
  int64_t calls = 0, callsToTheDead = 0, deaths = 0;

 private:
  struct Watcher {
    bool alive = true;
    base::Subscriptions watched;
  };

  int randomBelow(int limit) { return dice_.between(0, limit); }
  // Some have many watchers.
  std::unique_ptr<Observable<int>>& randomValue() {
    // Half of the picks fall on the first 64 values, so about 15,000 of the first 30,000 watchers
    // share them, some 234 on each.
    return values_[static_cast<size_t>(randomBelow(randomBelow(2) ? 64 : 10'000))];
  }

  void change() {
    if (auto& value = randomValue()) value->SetValue(randomBelow(1000));
  }

  void addWatcher() {
    auto watcher = std::make_unique<Watcher>();
    // The handlers keep this plain pointer, which stays valid when the unique_ptr moves between
    // the lists.
    Watcher* self = watcher.get();
    if (auto& value = randomValue()) {
      watcher->watched += value->Changed.on([this, self] { handleCall(*self); });
      watcher->watched += value->ChangedValue.on([this, self](const auto&) { handleCall(*self); });
    }
    if (tiles_ && randomBelow(20) == 0) {
      watcher->watched += tiles_->CollectionModified.on([this, self](const auto&) { handleCall(*self); });
    }
    watchers_.push_back(std::move(watcher));
  }

  void handleCall(Watcher& self) {
    ++calls;
    if (!self.alive) ++callsToTheDead;
    // The call is counted first, but beyond four nested levels it does nothing more, which bounds
    // the recursion through change().
    if (depth_ > 3) return;
    ++depth_;
    switch (randomBelow(400)) {
      case 0:
        self.watched.end();
        break;
      case 1:
        destroyWatcher(static_cast<size_t>(randomBelow(static_cast<int>(watchers_.size()))));
        break;
      case 2:
        change();
        break;
      case 3:
        randomValue().reset();
        break;
      case 4:
        if (randomBelow(50) == 0) tiles_.reset();
        break;
      case 5:
        if (tiles_) tiles_->Remove(randomBelow(900));
        break;
    }
    --depth_;
  }

  // Destroyed watchers keep their memory until the step ends, so that calls to them are counted instead of crashing.
  void destroyWatcher(size_t index) {
    auto& watcher = watchers_[index];
    watcher->alive = false;
    watcher->watched.end();
    ++deaths;
    destroyedWatchers_.push_back(std::move(watcher));
    // The last watcher fills the gap, so a removal does not shift the others.
    watcher = std::move(watchers_.back());
    watchers_.pop_back();
  }

  base::Random dice_;
  int depth_ = 0;
  std::vector<std::unique_ptr<Observable<int>>> values_;
  std::unique_ptr<ObservableDictionary<int, int>> tiles_ = std::make_unique<ObservableDictionary<int, int>>();
  std::vector<std::unique_ptr<Watcher>> watchers_, destroyedWatchers_;
};

TEST(Observable, NoCallReachesADestroyedWatcher) {
  Crowd crowd(20240229);
  crowd.runSteps(2'000);
  EXPECT_GT(crowd.calls, 10'000);
  EXPECT_GT(crowd.deaths, 50);
  EXPECT_EQ(crowd.callsToTheDead, 0);
}

}  // namespace
}  // namespace game
