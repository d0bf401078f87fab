// The basics: reading and writing saves, events, awaits, containers.
#include <coroutine>
#include <unordered_map>

#include "base/data/event.h"
#include "base/data/json.h"
#include "base/data/ordered.h"
#include "base/tasks/task.h"
#include "benchmarks/bench.h"
#include "benchmarks/json_peer.h"

namespace {

using namespace base;
using bench::Comparison;
using bench::Figure;
using bench::keep;

// About 100 KB of tiles, as a grown city saves them.
const std::string& save() {
  // The nesting is Cities, then city "0", then its Tiles; 700 tiles of roughly 150 bytes each give
  // the size.
  static const std::string text = writeJson(Value::map(
      {{"Ver", 4}, {"Cities", Value::map({{"0", Value::map({{"Tiles", Value(bench::savedTiles(700))}})}})}}));
  return text;
}

// Both sides read the same text from save(), and each result goes through keep() so that the
// parsing can't be dropped.
const Comparison readSave(
    "json: read a 100 KB save", "RapidJSON", 1.5, [] { keep(parseJson(save())); },
    [] { bench::readByRapidJson(save()); });

const Comparison writeSave(
    "json: write a 100 KB save", "RapidJSON", 1.5,
    [] {
      // Parsed on the first call only, so the calls after it time nothing but the writing. The
      // other side does the same with its document.
      static const Value value = parseJson(save());
      keep(writeJson(value));
    },
    [] {
      static const rapidjson::Document document = bench::readByRapidJson(save());
      bench::writeByRapidJson(document);
    });

// Holds the same four handlers twice, once subscribed to the event and once in a plain vector, so
// that the difference between the two loops is the cost of the event itself. The handlers capture
// this, so the object must stay where it was built; raised() therefore keeps one static instance.
// The subscriptions are declared after the event and so are destroyed before it.
struct Raised {
  Event<int> event;
  std::vector<Subscription> subscriptions;
  std::vector<std::function<void(int)>> plain;
  int sum = 0;
  Raised() {
    for (int i = 0; i < 4; ++i) {
      subscriptions.push_back(event.on([this](int amount) { sum += amount; }));
      plain.push_back([this](int amount) { sum += amount; });
    }
  }
};
Raised& raised() {
  static Raised raised;
  return raised;
}
const Comparison raise(
    "event: raise with 4 handlers", "loop of functions", 0, [] { raised().event.raise(1); },
    [] {
      for (const auto& call : raised().plain) call(1);
    });

const Figure silentEvent("event: allocations of 1000 raises without listeners", [] {
  Event<int> event;
  // Taken after the event exists, so that its construction isn't counted, only what the raises
  // allocate.
  const long before = bench::allocations();
  for (int i = 0; i < 1000; ++i) event.raise(i);
  return static_cast<double>(bench::allocations() - before);
});

Task<int> returnOne() { co_return 1; }
Task<int> awaitAndAdd() {
  auto first = returnOne();
  // co_await binds tighter than the plus, so this awaits the task and then adds one: 1 + 1 = 2.
  co_return co_await first + 1;
}

// The least a coroutine needs, as the measure for Task. It runs inside the call, as it doesn't
// suspend at its start, and it stops at its end, so that the frame with the value survives. There
// is no destructor: whoever holds a Bare must destroy its frame once. Only an ended coroutine may
// be awaited, as await_suspend() doesn't arrange for anyone to resume the waiting one.
struct Bare {
  struct promise_type {
    int value = 0;
    Bare get_return_object() { return {std::coroutine_handle<promise_type>::from_promise(*this)}; }
    std::suspend_never initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_value(int v) { value = v; }
    void unhandled_exception() {}
  };
  std::coroutine_handle<promise_type> frame;
  bool await_ready() const { return frame.done(); }
  void await_suspend(std::coroutine_handle<>) const {}
  int await_resume() const { return frame.promise().value; }
};
Bare bareOne() { co_return 1; }
Bare bareTwo() {
  auto first = bareOne();
  // The value lives in the promise inside the frame, so it is copied out before the next line
  // destroys that frame.
  const int value = co_await first;
  first.frame.destroy();
  co_return value + 1;
}
const Comparison await(
    "task: await an ended task", "bare coroutine", 0, [] { keep(awaitAndAdd().value()); },
    [] {
      const Bare bare = bareTwo();
      keep(bare.frame.promise().value);
      bare.frame.destroy();
    });

template <class Map>
int sumByWalking(Map& map) {
  int sum = 0;
  // Four rounds over 900 keys make the 3600 look-ups. Each key was inserted by the same formula
  // (3, 7922, 15841 and so on), so every look-up is a hit and the sum is 3600.
  for (int round = 0; round < 4; ++round)
    for (int i = 0; i < 900; ++i) sum += map.find(i * 7919 + 3) ? 1 : 0;
  return sum;
}
// Hides the standard find() with one that returns a pointer or null, so that sumByWalking() can
// test the result of either map in the same way.
struct Unordered : std::unordered_map<int, int> {
  const int* find(int key) const {
    const auto found = std::unordered_map<int, int>::find(key);
    return found == end() ? nullptr : &found->second;
  }
};
const Comparison lookUp(
    "ordered map: 3600 look-ups among 900 tiles", "unordered_map", 1.0,
    [] {
      // Filled on the first call only; later calls time just the look-ups.
      static const auto map = [] {
        OrderedMap<int, int> tiles;
        for (int i = 0; i < 900; ++i) tiles.set(i * 7919 + 3, i);
        return tiles;
      }();
      keep(sumByWalking(map));
    },
    [] {
      static const auto map = [] {
        Unordered tiles;
        for (int i = 0; i < 900; ++i) tiles[i * 7919 + 3] = i;
        return tiles;
      }();
      keep(sumByWalking(map));
    });
// Each run starts with an empty map and reserves nothing, so growing and destroying the map are
// part of the time on both sides.
const Comparison fill(
    "ordered map: insert 900 tiles", "unordered_map", 1.0,
    [] {
      OrderedMap<int, int> map;
      for (int i = 0; i < 900; ++i) map.set(i * 7919 + 3, i);
      keep(map);
    },
    [] {
      std::unordered_map<int, int> map;
      for (int i = 0; i < 900; ++i) map[i * 7919 + 3] = i;
      keep(map);
    });

}  // namespace
