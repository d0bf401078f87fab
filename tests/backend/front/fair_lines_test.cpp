#include "backend/front/fair_lines.h"

#include <gtest/gtest.h>

namespace backend {
namespace {

// Each letter is a call of that player, "-" one of a stranger.
struct Lines : FairLines<char> {
  explicit Lines(const std::string& callers) : FairLines(3, 3) {
    for (const char who : callers) join(who == '-' ? "" : std::string(1, who), who);
  }
  std::string all(bool takesStrangers = true) {
    std::string order;
    while (const auto caller = next(takesStrangers)) order += *caller;
    return order;
  }
};

TEST(FairLines, LetNobodyWaitForTheCrowdOfAnother) {
  const std::string order = Lines("aaaaaaaaaaaaaaaaaaaa--b").all();
  EXPECT_EQ(order.size(), 23u);
  EXPECT_LT(order.find('-'), 6u) << order;
  EXPECT_LT(order.find('b'), 6u) << order;
  EXPECT_LT(order.rfind('-'), 8u) << order;
}

// An attacker has created some thousand accounts at once, and then one each second.
TEST(FairLines, LetPlayersWaitOnlyOnceForThoseWhoCameTogether) {
  for (const std::string player : {"1900001", "2500001"}) {  // before and after them
    Lines lines("");
    const auto join = [&](int id) { lines.join(std::to_string(id), '+'); };
    for (int i = 0; i < 3000; ++i) join(2010001 + i);
    for (int i = 0; i < 1000; ++i) join(2100001 + 100 * i);
    for (int i = 0; i < 3; ++i) lines.join(player, '!');
    EXPECT_LT(lines.all().rfind('!'), 350u) << player;
  }
}

// Neither accounts that call all the time nor those that have only just begun may hold up a player for longer.
TEST(FairLines, LetPlayersWaitForOneCallOfEachOther) {
  for (const bool isCrowdFresh : {true, false}) {
    Lines lines("");
    const auto callAgain = [&](int times) {
      for (int i = 0; i < times; ++i) {
        const char who = *lines.next(true);
        lines.join({who}, who);
      }
    };
    if (isCrowdFresh) {
      lines.join("z", 'z');
      callAgain(40);
      lines.next(true);
    }
    for (int i = 0; i < 20; ++i) {
      for (char who = 'b'; who <= 'y'; ++who) lines.join({who}, who);
    }
    if (!isCrowdFresh) callAgain(24 * 40);
    lines.join("z", 'z');
    EXPECT_LT(lines.all().find('z'), 3 * 24u) << isCrowdFresh;
  }
}

// An attacker may have an account that is older than the player's, and thousands that have not called yet.
TEST(FairLines, LetPlayersWaitOnlyForThoseWhoCameEarlier) {
  for (const bool isOld : {true, false}) {
    Lines lines("");
    const std::string player = isOld ? "b" : "zz";
    const auto waitForPlayer = [&](const auto& meanwhile) {
      meanwhile(0);
      lines.join(player, '!');
      int turns = 1;
      for (; *lines.next(true) != '!' && turns < 1000; ++turns) meanwhile(turns);
      return turns;
    };
    for (int i = 0; i < 40; ++i) {
      for (char who = 'c'; who <= 'z'; ++who) {
        lines.join({who}, who);
        lines.join({who}, who);
      }
      waitForPlayer([](int) {});
    }
    const int turns = waitForPlayer([&](int i) { lines.join(isOld ? "a" : "x" + std::to_string(i), '+'); });
    EXPECT_LT(turns, 3 * 24) << isOld;
  }
}

TEST(FairLines, KeepStrangersWaitingAlone) {
  Lines lines("---ab");
  EXPECT_EQ(lines.all(false).size(), 2u);
  EXPECT_EQ(lines.all(), "---");
}

TEST(FairLines, TurnAwayCrowdsAndThenStrangersUntilFewAreLeft) {
  Lines lines("baaaaa-----cc");
  std::string gone;
  while (const auto caller = lines.turnAway()) gone += *caller;
  EXPECT_EQ(gone, "aa--");
  EXPECT_EQ(lines.size(), 9u);
}

}  // namespace
}  // namespace backend
