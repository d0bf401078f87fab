/*
 * Checks that a Timeline runs its actions in order of time and keeps the remaining delays right.
 * Each event stores its distance from the one before it, so inserting or running one affects how
 * the next is counted.
 */
#include "game/data/schedule/timeline.h"

#include <gtest/gtest.h>

namespace game {
namespace {

TEST(Timeline, RunsWhatIsDueInOrder) {
  Timeline timeline;
  std::string ran;
  const auto say = [&](char letter) { return [&ran, letter] { ran += letter; }; };
  timeline.Insert(1, say('a'));
  timeline.Insert(3, say('d'));
  timeline.Insert(2, say('b'));
  timeline.Insert(2, say('c'));  // equal times keep their order
  std::vector<float> delays;
  for (const Timeline::TimelineEvent& event : timeline.GetEvents()) delays.push_back(event.deltaSeconds);
  // The times 1, 2, 2 and 3 are stored as distances: 1, 1, 0 and 1.
  EXPECT_EQ(delays, std::vector<float>({1, 1, 0, 1}));
  timeline.Update(0);
  EXPECT_EQ(ran, "");
  timeline.Update(2.5f);
  EXPECT_EQ(ran, "abc");
  EXPECT_FLOAT_EQ(timeline.PeekDelay(), 0.5f);
  timeline.Insert(-1, say('x'));  // already late; the others keep their times
  timeline.Update(0);
  EXPECT_EQ(ran, "abcx");
  timeline.Update(0.5f);
  EXPECT_EQ(ran, "abcxd");
  EXPECT_FALSE(timeline.HasEvents());
}

TEST(Timeline, CountsFromTheTimeAtWhichAnActionWasDue) {
  Timeline timeline;
  int ran = 0;
  timeline.Insert(1, [&] {
    // Counts from 1, when this action was due, not from 2, where the update ends. So 1.5 is still
    // reached in this update, and 2.5 remains with a delay of 0.5.
    timeline.Insert(0.5f, [&] { ++ran; });
    timeline.Insert(1.5f, [&] { ran += 10; });
  });
  timeline.Update(2);
  EXPECT_EQ(ran, 1);
  EXPECT_FLOAT_EQ(timeline.PeekDelay(), 0.5f);
  // Resets the timeline while it runs, which must drop the action still waiting, or ran would
  // become 11.
  timeline.Insert(0.1f, [&] { timeline.Reset(); });
  timeline.RunToEnd();
  EXPECT_EQ(ran, 1);
}

}  // namespace
}  // namespace game
