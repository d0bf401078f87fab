/*
 * Checks a size limit shared by several owners: each keep call returns the ids that had to go to
 * stay within it.
 */
#include "backend/players/allowance.h"

#include <gtest/gtest.h>

namespace backend {
namespace {

using Ids = std::vector<std::string>;

TEST(Allowance, TakesTheOldestRecordsOfWhoeverHasTheMost) {
  Allowance allowance(100);
  EXPECT_EQ(allowance.keep("chat", "mina", 30), Ids());
  EXPECT_EQ(allowance.keep("a", "greedy", 20), Ids());
  EXPECT_EQ(allowance.keep("b", "greedy", 20), Ids());
  EXPECT_EQ(allowance.keep("c", "greedy", 30), Ids());
  EXPECT_EQ(allowance.keep("c", "greedy", 35), Ids({"a"})) << "an existing record may grow";
  // The total would be 35 + 30 + 20 + 30 = 115; greedy holds 55, more than the others, so its
  // older record b goes.
  EXPECT_EQ(allowance.keep("d", "late", 30), Ids({"b"}));
  allowance.remove("c");
  EXPECT_EQ(allowance.keep("e", "late", 40), Ids());
  EXPECT_EQ(allowance.keep("huge", "one", 300), Ids({"d", "e", "chat"}))
      << "all other records are removed, but not the new one";
  EXPECT_EQ(allowance.keep("chat", "mina", 30), Ids({"huge"}));
}

}  // namespace
}  // namespace backend
