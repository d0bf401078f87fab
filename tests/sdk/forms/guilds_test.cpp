/*
 * Checks that the older guild names turn enum values into the words of the services and read
 * replies into results. Most conversions are compared as text in one table. After it a recorder
 * looks at the log lines for odd replies, and at the end whole answers, wrapped in finished tasks,
 * go through the two response parsers.
 */
#include "sdk/forms/guilds.h"

#include <gtest/gtest.h>

#include "sdk/tasks/logging/config.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::forms {

using base::Value;

TEST(OldTeamNames, StillGiveTheSameResults) {
  Config::SetCurrent(std::make_shared<Config>());  // the unknown format logs an error
  using Util = GuildsUtil;
  using Role = GuildRole;
  std::vector<std::string> roles;
  // Two results come back: the flags of the roles that are known, and the list of texts. GARDENER
  // has no flag but stays in the list, while the null entry is left out of both.
  const Role known = Util::ParseCustomRoles(Value::list({"OWNER", "GARDENER", Value(), "MEMBER"}), roles);
  // A dash stands for a missing part, which keeps it apart from an empty text.
  const auto status = [](const base::OptText& reply) {
    const auto all = Util::GuildResponse::Parse(reply);
    return all.Status.value_or("-") + "|" + all.Code.value_or("-") + "|" + all.Message.value_or("-");
  };
  const Value made = Value::map({{"id", "7"}, {"location", "here"}, {"object", 5}});
  // The number behind the text is the parsed object itself, because ToString shows just dots in
  // its place. An empty list gives no result.
  const auto create = [](const Value& objects) {
    const auto first = GuildCreateSuccess<int64_t>::Parse(Value::map({{"objects", objects}}),
                                                          [](const Value& object) { return object.asInt(); });
    return first ? first->ToString() + std::to_string(first->Object) : "none";
  };
  // Combined roles are written in a fixed order, so OWNER given first still comes out as "MEMBER,
  // OWNER". The two services spell the sort order differently, and the number 9, which names no
  // format, gives no text.
  const std::pair<std::string, std::string> cases[] = {
      {Util::ToGuildService(Role::Member | Role::Owner), "MEMBER, OWNER"},
      {Util::ToGuildService(Role::None), "NONE"},
      {Util::ToGuildService(known), "MEMBER, OWNER"},
      {JsonText(ToJson(roles)), R"(["OWNER","GARDENER","MEMBER"])"},
      {Util::ToGuildService(GuildFieldSort::Descending).value(), "DESC"},
      {Util::ToFinderService(GuildFieldSort::Ascending).value(), "asc"},
      {Util::ToGuildService(static_cast<GuildResultFormat>(9)).value_or("none"), "none"},
      {status(R"({"status":"success","code":"OK"})"), "success|OK|-"},
      {status("[]"), "fail|EXCEPTION|Unable to parse guild response json. Not object."},
      {status(std::nullopt), "fail|EXCEPTION|Unable to parse guild response json. Null string."},
      {create(Value::list({made, made})), R"({"id":"7","location":"here","object":"..."}5)"},
      {create(Value::list()), "none"}};
  for (const auto& [given, wanted] : cases) EXPECT_EQ(given, wanted);
  // Made after the table has been worked out, so the lines logged for its odd values are not among
  // those taken below.
  LogRecorder log;
  status(R"({"status":"success","news":5})");
  create(Value::list({made, 5}));
  // Neither oddity stops the parsing. The unknown key is reported and passed over, and of several
  // objects the first is used and the extra one reported.
  EXPECT_EQ(log.take(),
            (std::vector<std::string>{"INFO Unknown key 'news' in parsing GuildResponse with value '5'",
                                      "INFO Unexpected >1 instance value '5' in parsing GuildCreateSuccess"}));
  EXPECT_EQ(Util::GuildSuccessCodes().at("REQUEST_JOIN_OPEN_GUILD_CREATED"),
            RequestJoinGuildResponseCode::RequestJoinOpenGuildCreated);
  EXPECT_EQ(Util::GuildErrors().front().first, "EXCEPTION");

  // The task has already ended, so value() can be read at once without waiting.
  const auto answer = [](const char* reply) {
    return base::finished(StringResult(base::OptText(reply), nullptr, nullptr));
  };
  const auto level = [&](const char* reply) {
    return Util::ParseGuildResponse(answer(reply), [](const Value& data) { return data["level"].asInt(); }).value();
  };
  EXPECT_EQ(level(R"({"status":"success","data":{"level":3}})").SuccessValue(), 3);
  // The status decides, even though the data could be read. Without a code the error is Unknown.
  EXPECT_EQ(level(R"({"status":"fail","data":{"level":3}})").ErrorValue(), GuildError::Unknown);

  const auto joined = [&](const char* reply) {
    return Util::ParseDataResponse(answer(reply), Util::GuildErrors(), GuildError::Unknown, GuildError::Internal,
                                   Util::GuildSuccessCodes())
        .value();
  };
  EXPECT_EQ(joined(R"({"status":"success","code":"REQUEST_JOIN_CLOSED_GUILD_CREATED"})").SuccessValue(),
            RequestJoinGuildResponseCode::RequestJoinClosedGuildCreated);
  // A success needs a code from the table of success codes. "OK" is not in it, so the reply
  // becomes the fallback error.
  EXPECT_EQ(joined(R"({"status":"success","code":"OK"})").ErrorValue(), GuildError::Unknown);
}

}  // namespace sdk::forms
