// What the SDK does all the time: log calls below the wanted level, saves in their lenient JSON, queues of jobs.
#include <chrono>

#include "benchmarks/bench.h"
#include "benchmarks/json_peer.h"
#include "sdk/core/json.h"
#include "sdk/tasks/batcher.h"

namespace {

using namespace sdk;
using base::Value;
using bench::Comparison;
using bench::Figure;
using bench::keep;

// Measures log calls, saves and job queues through objects at namespace scope, each of which holds
// a name and the lambdas that do the work. Both save comparisons start from one text that is built
// once, and the writing lambdas also keep their parsed input, so their later runs pay for writing
// alone. The two batcher figures share a function that queues integers, drains the queue and
// checks that no job was lost.
struct Silent {};

const Comparison silentCall(
    "log: a call at a disabled level", "test of a flag", 0,
    [] { Log<Silent>::Trace("{0} coins for {1}", 5, "a player"); },
    [] {
      // As the flag is volatile, the compiler can't assume false and remove the branch, so a real
      // read and test remain to compare with.
      static volatile bool wanted = false;
      if (wanted) Log<Silent>::Error("never");
    });

const Figure silentAllocations("log: allocations of 1000 calls at a disabled level", [] {
  // One call goes ahead of the count, so anything that is allocated once, at first use, stays out
  // of the figure.
  Log<Silent>::Trace("{0}", 1);
  const long before = bench::allocations();
  for (int i = 0; i < 1000; ++i) Log<Silent>::Trace("{0} coins for {1}", i, "a player");
  return static_cast<double>(bench::allocations() - before);
});

// About 1 MB: a grown city with long histories.
const std::string& save() {
  // Built at the first call and kept, so the references handed out stay valid and later calls cost
  // next to nothing.
  static const std::string text = Json::Serialize(Value::map({{"Ver", 4}, {"Tiles", Value(bench::savedTiles(7000))}}));
  return text;
}

const Comparison readSave(
    "save: read 1 MB forgivingly", "RapidJSON", 1.5, [] { keep(Json::Deserialize(save())); },
    [] { bench::readByRapidJson(save()); });

const Comparison writeSave(
    "save: write 1 MB", "RapidJSON", 1.5,
    [] {
      static const Value value = Json::Deserialize(save());
      keep(Json::Serialize(value));
    },
    [] {
      static const rapidjson::Document document = bench::readByRapidJson(save());
      bench::writeByRapidJson(document);
    });

// Nanoseconds for each of `count` jobs that are queued and then sent in batches; the best of several rounds.
double nanosecondsPerJob(int count) {
  const auto heartBeat = std::make_shared<ManualHeartBeat>();
  size_t sentCount = 0;
  // The callback reports success before it returns, so the loop below can drain the queue without
  // waiting for anything.
  Batcher<int> batcher(heartBeat, [&](const std::vector<int>& jobs, auto onDone) {
    sentCount += jobs.size();
    onDone(BatchRetryType::None);
  });
  double best = 1e9;
  for (int round = 0; round < 5; ++round) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < count; ++i) batcher.Add(i);
    while (batcher.QueuedJobs() > 0) batcher.SendBatchImmediately();
    const std::chrono::duration<double, std::nano> took = std::chrono::steady_clock::now() - start;
    best = std::min(best, took.count() / count);
  }
  // For a count of 4,000 the five rounds must have sent 20,000 jobs. A lost or doubled job breaks
  // the equality, and 1e9 is returned instead of a flattering time.
  return sentCount == 5 * static_cast<size_t>(count) ? best : 1e9;
}
// A cost per job that doesn't depend on the queue's length gives about 1. If each job's cost grew
// with the length, the ratio would near 64,000 / 4,000 = 16.
const Figure manyJobs(
    "batcher: cost of a job among 64,000, beside one among 4,000",
    [] { return nanosecondsPerJob(64000) / nanosecondsPerJob(4000); }, 2, "times");
const Figure oneJob(
    "batcher: cost of a job among 64,000", [] { return nanosecondsPerJob(64000); }, 0, "ns");

}  // namespace
