#include "sdk/forms/string_serializer.h"
#include "sdk/forms/string_util.h"

using namespace sdk;

TEST(StringSerializer, ReadsIntoWhatIsKnown) {
  using namespace localization;
  const auto holding = [](const char* key, const char* text) {
    LocPackage package;
    LocString entry;
    entry.Value = package.AddStringData(text);
    package.Bundles["Menu"].Strings.set(key, entry);
    return package;
  };
  const StringBinarySerializer serializer;
  std::stringstream bytes;
  serializer.Serialize(holding("Play", "Spielen"), nullptr, bytes, ExportVariant::Gendered);
  const LocPackage known = holding("Stop", "Halt");
  const auto read = serializer.Deserialize(bytes, "any", &known, ExportVariant::Basic);
  ASSERT_TRUE(read.IsSuccessful());
  const LocPackage& merged = read.SuccessValue();
  EXPECT_EQ(merged.GetString(merged.Find("Menu", "Play")->Value), "Spielen");
  EXPECT_EQ(merged.GetString(merged.Find("Menu", "Stop")->Value), "Halt");
  std::stringstream damaged("no package");
  EXPECT_FALSE(serializer.Deserialize(damaged, "any", &known, ExportVariant::Basic).IsSuccessful());
}

TEST(Uri, QueriesStayAsWritten) {
  using Query = UriUtils::Query;
  EXPECT_EQ(UriUtils::GetQueryInfoList("https://h/p?a=1&b&c=x=y;;d=&=&=e#f?g=1"),
            (Query{{"a", "1"}, {"b", ""}, {"c", "x=y"}, {"d", ""}, {"e", ""}}));
  EXPECT_EQ(UriUtils::GetQueryInfoList("/p?a=1"), Query());
  EXPECT_EQ(UriUtils::AddQueryInfoList("https://h", {{"k", "v"}, {"n", std::nullopt}}), "https://h?k=v&n=");
  EXPECT_EQ(UriUtils::AddQueryInfoList("https://h?a=1#f", {{"k", "v"}}), "https://h?a=1&k=v#f");
  EXPECT_EQ(StringUtil::ParseInt("12.5", 7), 7);
  EXPECT_EQ(StringUtil::ParseFloat("1,000.5", 0), 1000.5f);
  EXPECT_FALSE(StringUtil::ParseBool(" FALSE ", true));
}
