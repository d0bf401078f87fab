/*
 * Checks the older parameter types: how they compare, how builders fill them in, and how account
 * details take over new data. Comparison and update both have to cope with missing metadata, which
 * is passed as an empty value.
 */
#include "sdk/forms/parameters.h"

#include <gtest/gtest.h>

namespace sdk {

TEST(OldParameters, AreComparedByRoomAndOrderedMetadata) {
  using base::Value;
  // The text "x" is missing from the compared messages, yet the first row is equal: room and
  // metadata decide. The order of the entries counts, so b before a is different.
  const struct {
    const char* room;
    Value meta;
    bool same;
  } cases[] = {{"room", Value::map({{"a", 1}, {"b", 2}}), true},
               {"room", Value::map({{"b", 2}, {"a", 1}}), false},
               {"room", {}, false},
               {"hall", Value::map({{"a", 1}, {"b", 2}}), false}};
  const conversation::MessageParameters said{
      .ConversationId = "room", .Text = "x", .MetaData = Value::map({{"a", 1}, {"b", 2}})};
  const conversation::EditMetaParameters edited{.ConversationId = "room", .MetaData = said.MetaData};
  for (const auto& one : cases) {
    EXPECT_EQ(said == (conversation::MessageParameters{.ConversationId = one.room, .MetaData = one.meta}), one.same);
    EXPECT_EQ(edited == (conversation::EditMetaParameters{.ConversationId = one.room, .MetaData = one.meta}), one.same);
  }
}

TEST(OldParameters, AreFilledInOneByOne) {
  conversation::Builder<conversation::MessageParameters> message("room", "Hello", "en");
  message.IgnorePermissionChecks = true;
  const conversation::MessageParameters said = message.Build();
  // The built message is a copy, so this later change must not reach it.
  message.Text = "Bye";
  EXPECT_EQ(said.ConversationId + *said.Text + said.ProfanityFilterLanguage, "roomHelloen");
  EXPECT_TRUE(said.IgnorePermissionChecks);
  const conversation::CreateParameters created = conversation::Builder<conversation::CreateParameters>().Build();
  // Without any setting the time to live is 30 days: 30 * 24 * 3600 = 2592000 seconds.
  EXPECT_EQ(created.TimeToLive.ticks, 2592000 * base::TimeSpan::kSecond);
}

TEST(OldParameters, TakeOnlyWhatIsThere) {
  AccountDetails account;
  SetMetadata(account, base::Value::map({{"seen", 1}}));
  // An empty value means nothing new and must not clear what is there; the same holds for the
  // token below.
  SetMetadata(account, {});
  UpdateToken(account, QisToken{.Token = "t"});
  UpdateToken(account, std::nullopt);
  EXPECT_EQ(account.Metadata["seen"].asInt(), 1);
  EXPECT_EQ(account.QisToken->Token, "t");
}

}  // namespace sdk
