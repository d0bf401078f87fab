/*
 * Pins the exact numbers drawn from given seeds, the ranges derived from them, and the saving and
 * restoring of the state.
 */
#include "sdk/core/random_number_generator.h"

#include "base/error/error.h"

using namespace sdk;

TEST(Xorshift, GivesTheSameDiceEverywhere) {
  Xorshift1024Star random(uint64_t{0});
  EXPECT_EQ(random.NextValue(), 13887690797103501541u);
  EXPECT_EQ(random.NextValue(), 4404287491646679744u);
  EXPECT_EQ(random.NextValue(), 564350323800485952u);
  Xorshift1024Star dice(uint64_t{0});
  std::vector<int> rolls;
  // The upper bound is excluded. The first draw, 13887690797103501541, is about 0.753 of 2^64 and
  // gives 7.
  for (int i = 0; i < 10; ++i) rolls.push_back(dice.Range(0, 10));
  EXPECT_EQ(rolls, (std::vector{7, 2, 0, 6, 1, 9, 4, 1, 9, 1}));

  std::string state = dice.WriteInternalState();
  // 16 numbers of 8 bytes and an index of 4.
  EXPECT_EQ(state.size(), 132u);
  const uint64_t next = dice.NextValue();
  std::string_view bytes = state;
  random.ReadInternalState(bytes);
  // Reading moves the view past the bytes it used.
  EXPECT_TRUE(bytes.empty());
  EXPECT_EQ(random.Range(5, 6), 5);  // draws nothing
  EXPECT_EQ(random.NextValue(), next);
  state.replace(128, 4, {15, 0, 0, 0});  // the last of its 16 numbers
  bytes = state;
  EXPECT_NO_THROW(random.ReadInternalState(bytes));
  // Index 16 is one past the last number and must be refused, as must four FF bytes.
  for (const auto& index : {std::string{16, 0, 0, 0}, std::string(4, '\xFF')}) {
    state.replace(128, 4, index);
    bytes = state;
    EXPECT_THROW(random.ReadInternalState(bytes), base::OutOfRange);
  }
  EXPECT_EQ(Xorshift1024Star(-1).NextValue(), Xorshift1024Star(UINT64_MAX).NextValue());
}
