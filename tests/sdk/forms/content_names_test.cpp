/*
 * Checks small helpers that keep their older names: hex digits, a rate-limited stream and typed
 * reads from a loose JSON map. The dictionary tests set strict reads against converting ones on
 * the same data.
 */
#include "sdk/forms/content_names.h"

#include "sdk/content/manifest.h"

using namespace sdk;

TEST(HashUtil, ReadsDigits) {
  // Both cases of letter count, and anything that is no hex digit gives -1, including the null
  // character.
  for (const auto& [digit, number] : {std::pair{'0', 0}, {'9', 9}, {'a', 10}, {'F', 15}, {'g', -1}, {'\0', -1}})
    EXPECT_EQ(forms::HashUtil::HexCharToInt(digit), number) << digit;
}

TEST(RateLimiterStream, NeedsATarget) {
  EXPECT_THROW(forms::RateLimiterStream::Make(nullptr), base::BadArgument);
  base::MemoryStream target;
  forms::RateLimiterStream::Make(&target)->write("street");
  EXPECT_EQ(target.bytes(), "street");
}

TEST(DictionaryUtil, ReadsLooseJson) {
  using content::DictionaryUtil, content::PublishLocation;
  const base::Value dict = base::Value::map({{"name", "park"},
                                             {"size", "12"},
                                             {"share", 0.5},
                                             {"where", "download"},
                                             {"list", base::Value::list({1, 2})},
                                             {"none", {}}});
  EXPECT_EQ(DictionaryUtil::GetType<std::string>(dict, "name"), "park");
  EXPECT_EQ(DictionaryUtil::GetType<int64_t>(dict, "size"), std::nullopt) << "the value is a text";
  EXPECT_EQ(DictionaryUtil::GetType<double>(dict, "share"), 0.5);
  // Unlike GetType, this converts: the text "12" becomes 12. A null gives no value, but a text
  // that is no number, such as "park", throws.
  EXPECT_EQ(DictionaryUtil::GetNullableType<int64_t>(dict, "size"), 12);
  EXPECT_EQ(DictionaryUtil::GetNullableType<int64_t>(dict, "none"), std::nullopt);
  EXPECT_THROW(DictionaryUtil::GetNullableType<int64_t>(dict, "name"), base::Error);
  // "download" finds Download although the case differs, while a text that names no member is an
  // error.
  EXPECT_EQ(DictionaryUtil::GetEnum<PublishLocation>(dict, "where", true), PublishLocation::Download);
  EXPECT_THROW(DictionaryUtil::GetEnum<PublishLocation>(dict, "name", true), base::BadFormat);
  const auto twice = [](const base::Value& item) { return 2 * Convert<int32_t>(item); };
  EXPECT_EQ(DictionaryUtil::MapList(dict, "list", twice), (std::vector{2, 4}));
  // A missing list gives no value at all, which callers can tell from an empty list.
  EXPECT_EQ(DictionaryUtil::MapList(dict, "missing", twice), std::nullopt);
}
