/*
 * Checks by recorded callbacks that the pool hands out objects in last-in, first-out order and
 * that the cache stops keeping values at its limit.
 */
#include "sdk/forms/auto_cache.h"
#include "sdk/forms/object_pool.h"

using namespace sdk;

TEST(ObjectPool, ReusesTheObjectReturnedLast) {
  std::string heard;
  ObjectPool<std::string> pool([&](const std::string& text) { heard += "get " + text + ";"; },
                               [&](const std::string& text) { heard += "release " + text + ";"; });
  auto first = pool.Get(), second = pool.Get();
  *first = "a", *second = "b";
  pool.Release(std::move(first));
  pool.Release(std::move(second));
  // A null is ignored: no release is recorded for it.
  pool.Release(nullptr);
  EXPECT_EQ(*pool.Get(), "b");
  EXPECT_EQ(*pool.Get(), "a");
  EXPECT_EQ(*pool.Get(), "");
  EXPECT_EQ(heard, "get ;get ;release a;release b;get b;get a;get ;");
}

TEST(AutoCache, KeepsTheFirstAndLoadsTheRest) {
  std::string loaded;
  AutoCache<char, int> cache([&](char c) { return loaded += c, 1; }, 2);
  for (const char c : {'a', 'b', 'c', 'c', 'a'}) cache.GetOrCache(c);
  cache.Flush();
  cache.GetOrCache('c');
  // With room for two, a and b are kept and the second a is a hit. The two requests for c each
  // load, and c loads again after the flush.
  EXPECT_EQ(loaded, "abccc");
}
