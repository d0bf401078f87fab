/*
 * Checks a cache with a size limit that fetches missing values asynchronously and keeps the newer
 * of two values for a key. Names replaces the fetching: it notes the requested keys and returns
 * tasks that stay open until a test answers them through singleAnswer or batchAnswer. This lets a
 * test update, evict or destroy the cache while a fetch is under way.
 */
#include "sdk/tasks/async_cache.h"

#include <thread>

using namespace sdk;

namespace {

using Text = std::optional<std::string>;

// A longer text is newer. Fetches wait until the test answers.
struct Names : AsyncCacheBase<int, std::string> {
  using AsyncCacheBase::AsyncCacheBase;
  Task<Text> Fetch(const int& key) override {
    fetchedKeys.push_back(std::to_string(key));
    return singleAnswer.task();
  }
  Task<Values> Fetch(const Keys& keys) override {
    for (const int key : keys) fetchedKeys.push_back(std::to_string(key));
    return batchAnswer.task();
  }
  bool IsNewer(const std::string& original, const std::string& other) const override {
    return other.size() > original.size();
  }

  std::vector<std::string> fetchedKeys;
  TaskSource<Text> singleAnswer;
  TaskSource<Values> batchAnswer;
};

}  // namespace

TEST(AsyncCache, ForgetsWhatWasUsedLongestAgo) {
  Names names(2);
  names.Update(1, "a");
  names.Update(2, "b");
  names.GetDirect(1);
  names.Update(3, "c");
  EXPECT_FALSE(names.GetDirect(2));
  EXPECT_FALSE(names.Update(1, "x"));  // not newer, but counts as a use
  names.Update(4, "d");
  EXPECT_TRUE(names.GetDirect(1).has_value());
  // A batch larger than the limit of 2 is kept whole, so the count may exceed the limit.
  EXPECT_EQ(names.Update({{5, "e"}, {6, "f"}, {7, "g"}}).size(), 3u);
  EXPECT_EQ(names.Count(), 3u);
  names.Update(8, "h");
  EXPECT_EQ(names.Count(), 3u);
}

TEST(AsyncCache, FetchesOnlyWhatIsMissing) {
  Names names;
  names.Update(1, "one");
  EXPECT_EQ(names.Get(1).value().value(), "one");
  // Key 1 is there, so 2 and 3 are fetched. The unrequested 9 is cached but left out of the
  // result, and 3 is simply missing.
  const auto batchTask = names.Get(Names::Keys{1, 2, 3});
  names.batchAnswer.tryDone(Names::Values{{2, "two"}, {9, "nine"}});
  EXPECT_EQ(batchTask.value(), (Names::Values{{1, "one"}, {2, "two"}}));
  EXPECT_TRUE(names.GetDirect(9).has_value());

  // Both calls fetch: requests for the same key are not joined.
  const auto first = names.Get(4), second = names.Get(4);
  names.Update(4, "newer meanwhile");
  names.singleAnswer.tryDone(Text("four"));
  EXPECT_EQ(first.value().value(), "newer meanwhile");
  EXPECT_EQ(names.fetchedKeys, (std::vector<std::string>{"2", "3", "4", "4"}));

  TaskSource<Text> lateAnswer;
  auto cache = std::make_unique<Names>();
  cache->singleAnswer = lateAnswer;
  const auto answer = cache->Get(1);
  cache.reset();
  lateAnswer.tryDone(Text("x"));
  EXPECT_EQ(answer.value().value(), "x");
}

TEST(AsyncCache, AnswersWithWhatWasFetchedEvenIfOthersEvictIt) {
  struct Quick : Names {
    Task<Values> Fetch(const Keys&) override { return base::finished(Values{{1, "one"}}); }
  } names;
  // Declared after names, so it is stopped and joined before names is destroyed.
  std::jthread other([&](const std::stop_token& stop) {
    while (!stop.stop_requested()) names.EvictAll();
  });
  for (int i = 0; i < 20000; ++i) ASSERT_EQ(names.Get(Names::Keys{1}).value().size(), 1u);
}
