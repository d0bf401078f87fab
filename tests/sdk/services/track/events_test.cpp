// How events are written in a request, letter by letter: the server reads them by these names.
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "sdk/services/track/calls.h"
#include "sdk/services/track/stored_events.h"
#include "sdk/services/track/typed_events.h"

namespace sdk::track {
namespace {

// Every event in the table and in the round trip carries this moment, which is why the expected
// texts hold "clientDeviceTs":5.
const base::Date at = base::Date::fromUnixSeconds(5);

// A null event becomes "none", so a case in which MakeEvent refuses the input can stand in the
// same table as the others. Name and data are joined by one space, as in the expected texts.
std::string textOf(const EventPtr& event) { return event ? event->FullName() + " " + event->Data : "none"; }
template <Trackable T>
std::string textOf(const T& event) {
  // MakeEvent may give null here, and the overload above turns that into "none".
  return textOf(MakeEvent(event, at));
}

// Typed values go through MakeEvent, and the full name and data must match to the letter, order of
// fields included. An unset value can be written as null while an empty text is left out: Count
// gives "value":null but neither phylum nor attribute. Skipped entries keep their numbers: the
// keys "c", "", "x" give overrideKey1 and overrideKey3. Contradictory or incomplete input gives no
// event, as with a friend list of both kinds.
TEST(TrackEvents, AreWrittenAsTheServerReadsThem) {
  // This is kept apart because the time stands in the middle of the fields, at a place that
  // differs between events, and the rows splice it in there.
  const std::string time = R"("clientDeviceTs":5)";
  const struct {
    std::string event, expected;
  } cases[] = {
      {textOf(Count{.Counter = "a\"ü", .Levels = {.Kingdom = "k", .Phylum = "", .Genus = "g"}, .Attribute = ""}),
       R"(count "counter":"a\"\u00fc",)" + time + R"(,"value":null,"kingdom":"k","genus":"g")"},
      {textOf(CountDetail{.StringValues = {"a", {}}, .NumberValues = {7}, .SampleByUser = false}),
       "countDetail " + time + R"(,"sampleByUser":false,"string1":"a","string2":null,"number1":7)"},
      {textOf(AppFriend{.Action = AppFriendAction::Remove, .FriendPlayerIds = std::vector{Pid(7), Pid(8)}}),
       R"(appFriend "action":"remove",)" + time + R"(,"friendPlayerIds":["7","8"])"},
      {textOf(AppFriend{.Action = AppFriendAction::Add,
                        .FriendQidList = std::vector<Qid>(),
                        .FriendPlayerIds = std::vector{Pid(7)}}),
       "none"},
      {textOf(Demographic{.Age = 3, .Gender = Gender::Female, .AgeMin = 2, .Birthdate = base::Date::of(1999, 2, 3)}),
       R"(demographic "age":3,"firstName":null,"lastName":null,"userName":null,"gender":"female","email":null,)"
       R"("locale":null,"timezone":null,)" +
           time + R"(,"ageMin":"2","birthdate":"1999-02-03")"},
      {textOf(Associate{.Attribute = "a", .Value1 = "b", .Value2 = 4, .OverrideSnid = Snid::Email, .Qid = Qid(9)}),
       R"(associate "attribute":"a","value1":"b",)" + time + R"(,"value2":4,"overrideSnid":"19","qid":9)"},
      {textOf(EncryptAssociate{.EncryptFields = {"value", "phylum"}, .Key = "k", .Value = "v"}), "none"},
      {textOf(Economy{.Amount1 = 2.5, .Currency1 = "Coin", .Levels = {.Kingdom = "k"}, .Amount2 = 1}),
       R"(economy "amount1":2.5,"currency1":"Coin",)" + time + R"(,"amount2":1,"kingdom":"k")"},
      {textOf(MessageClick{.OverrideKeys = {"c", "", "x"}, .SendPrimaryQid = Qid(3), .TargetPlayerId = Pid(4)}),
       "messageClick " + time + R"(,"overrideKey1":"c","overrideKey3":"x","sendPrimaryQid":3,"targetPlayerId":"4")"},
      {textOf(
           GameEconomyAction{.Currency = "Coin", .Action = "a", .PaidStartingBalance = 42, .FreeStartingBalance = 42}),
       R"(economy.game_economy.1.0.0 "currency1":"Coin","kingdom":"a","currencyFlow":null,"amount3":42,"family":"42",)"
       R"("currency2":null,"amount2":0,)" +
           time},
      {textOf(ScheduledNotificationAction{.Sender = Pid(5)}),
       R"(message.messaging_notification_scheduled.1.0.0 "fromPlayerId":"5","channel":null,"overrideFamily":":",)"
       R"("overrideClass":":","overrideGenus":null,"overrideKingdom":"scheduled","status":null,)" +
           time},
      {textOf(PlayerDemographicsData{.SourceAppId = "1", .SourceLocation = "x"}),
       R"(demographic.player_demographics.1.0.0 "firstName":"","lastName":"","age":0,"gender":"",)" + time},
      {textOf(InAppPurchaseEvent{}), "none"},
      {textOf(GuildEvent{.Activity = GuildActivity::MemberRole,
                         .Id = 6,
                         .Role = "LEADER",
                         .Rank = 3,
                         .Action = "add_role",
                         .TargetPlayer = Pid(8),
                         .TargetPlayerRole = "MEMBER"}),
       R"(count.guilds_member_role.1.0.0 "counter":"game_client","value":6,"kingdom":"add_role","phylum":"LEADER:3",)"
       R"("attribute":null,"family":"8","genus":"MEMBER:",)" +
           time},
      {textOf(
           GuildEvent{.Activity = GuildActivity::PlayerSystemBan, .Role = "LEADER", .Rank = 3, .Action = "System_Ban"}),
       R"(count.guilds_player_system_ban.1.0.0 "counter":"game_client","value":0,"kingdom":"System_Ban",)"
       R"("phylum":"SYSTEM:3","attribute":null,)" +
           time},
  };
  // EXPECT rather than ASSERT lets the remaining rows run after a mismatch.
  for (const auto& test : cases) EXPECT_EQ(test.event, test.expected);
}

// Writes an event as a stored line, reads it back and compares, then does the same with lines in
// older forms and with broken ones. One StoredForm does both directions.
TEST(TrackEvents, ComeBackFromTheDeviceAsTheyWere) {
  StoredForm form;
  const auto read = [&](const std::string& line) { return ReadStoredJob(form, line); };
  // Comma, bar and line break also separate things in the stored text, so they must come back as
  // part of the value and not split the line.
  const EventPtr typed = MakeEvent(TermsOfServiceAction{.Action = "a,|\n"}, at);
  // Neither the batch id nor the heartbeat mark shows in textOf, so they are set to unusual values
  // here and compared separately below.
  typed->BatchUuid = "u";
  typed->BatchIndex = 3;
  const EventPtr call = MakeEvent(Session{.StartTs = at, .EndTs = at}, at);
  call->IsHeartbeat = true;
  for (const EventPtr& event : {typed, call}) {
    const EventPtr parsed = read(form.Serialize(event));
    EXPECT_EQ(textOf(parsed), textOf(event));
    // These four travel beside the name and data. If one were lost in the file, the comparison of
    // texts above would still pass.
    EXPECT_EQ(std::tuple(parsed->HighPriority, parsed->IsHeartbeat, parsed->BatchUuid, parsed->BatchIndex),
              std::tuple(event->HighPriority, event->IsHeartbeat, event->BatchUuid, event->BatchIndex));
  }
  // Lines of earlier versions.
  EXPECT_EQ(textOf(read(R"("counter":"x","value":1,count)")), R"(count "counter":"x","value":1)");
  // Reading and writing again must give the same line, byte for byte, with the inner quotes still
  // escaped once.
  EXPECT_EQ(form.Serialize(read(R"({"eventName":"count.server_load_id","eventVersion":"1.0.0","isHPEvent":false,)"
                                R"("trackEvent":"\"counter\":\"server_load_id\",\"value\":4"},|v2)")),
            R"({"eventName":"count.server_load_id","eventVersion":"1.0.0","isHPEvent":false,)"
            R"("trackEvent":"\"counter\":\"server_load_id\",\"value\":4"},|v2)");
  // Each line breaks one thing: data that would close its object and open a second one, a missing
  // event name, version v3, one bar too many in the name, and a list in place of an object.
  for (const char* bad : {R"({"trackCall":"\"a\":1}, {"},count|v1)", R"({"trackEvent":"\"a\":1"},|v2)",
                          R"({"trackCall":""},count|v3)", R"({"trackCall":""},a|b|v1)", "[],|v2"}) {
    // Reading must throw rather than return a half filled event. The line is printed on failure,
    // since the loop gives no other hint which one it was.
    EXPECT_ANY_THROW(read(bad)) << bad;
  }
}

// Each was sent on its own, without an answer.
TEST(TrackEvents, StayOnTheDeviceHoweverManyFilesTheyFill) {
  const base::TempFolder folder;
  StoredEvents storedEvents(std::make_shared<ManualThreadDispatcher>(false), folder.path(), BatcherSettings());
  storedEvents.Load();
  constexpr size_t count = 1100;
  for (size_t i = 0; i < count; ++i) {
    const EventPtr event = MakeEvent(Count{.Counter = "tap"}, at);
    storedEvents.Keep(event);
    // Closing the file after every event keeps the next one from joining it, so 1100 events spread
    // over many files instead of filling a few.
    storedEvents.CloseFileOf({event});
  }
  // The store is ended before its folder is read, so the count below looks at its final state.
  storedEvents.Dispose();
  size_t lines = 0;
  const std::string files = folder.file("trackCalls");
  // Each stored event ends with one line break, so adding these up over the files counts events,
  // however they are distributed.
  for (const std::string& name : base::listFiles(files))
    lines += static_cast<size_t>(std::ranges::count(base::readFile(base::joinPath(files, name)), '\n'));
  EXPECT_EQ(lines, count);
}

}  // namespace
}  // namespace sdk::track
