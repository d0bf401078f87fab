/*
 * Writes integers and nullable strings as bytes and reads them back. Each read moves the
 * string_view past what it took, so values can follow one another in a buffer, and an empty view
 * shows that nothing was left over.
 */
#include "sdk/core/vlq.h"

#include "base/data/hash.h"
#include "base/error/error.h"

using namespace sdk;

TEST(Vlq, WritesExactBytes) {
  const struct {
    int64_t value;
    std::string bytes;
  } cases[] = {{0, "00"},
               {63, "3f"},
               {-1, "40"},
               {-64, "7f"},
               {64, "8001"},
               {-65, "c001"},
               {300, "ac04"},
               {-300, "eb04"},
               {INT32_MAX, "bfffffff0f"},
               {INT32_MIN, "ffffffff0f"},
               {INT64_MIN, ""},
               {INT64_MAX, ""}};
  for (const auto& c : cases) {
    std::string bytes;
    WriteVLQ(bytes, c.value);
    EXPECT_TRUE(base::hex(bytes) == c.bytes || c.bytes.empty()) << base::hex(bytes);
    std::string_view rest = bytes;
    EXPECT_EQ(ReadVLQInt64(rest), c.value);
    EXPECT_TRUE(rest.empty());
  }
  // Bad input throws: a value wider than the type asked for, or bytes that end too early.
  std::string_view wide("\x80\x80\x80\x80\x10", 5), cut("\x80");
  EXPECT_THROW(ReadVLQInt32(wide), base::Overflow);
  EXPECT_THROW(ReadVLQInt32(cut), base::OutOfRange);
  std::string_view small("\xAC\x04"), large("\x80\xF1\x04");
  EXPECT_EQ(ReadVLQInt16(small), 300);
  EXPECT_THROW(ReadVLQInt16(large), base::Overflow);
  std::string text;
  for (const base::OptText& value : {base::OptText(), base::OptText(""), base::OptText("né")})
    WriteNullableString(text, value);
  std::string_view rest = text;
  EXPECT_EQ(ReadNullableString(rest), std::nullopt);
  EXPECT_EQ(ReadNullableString(rest), "");
  EXPECT_EQ(ReadNullableString(rest), "né");
}
