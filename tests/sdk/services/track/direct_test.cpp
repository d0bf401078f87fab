// Calls that go directly to the server, and its answers.
#include "sdk/services/track/direct.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/track/call_words.h"
#include "sdk/services/track/typed_events.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/web_server.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::track {
namespace {

// Sends events straight to a backend through DirectCalls and compares the names of the fields that
// arrive, then checks how answers are read. Each awaited call leaves its record with the backend,
// where lastFieldNames looks at the newest one; it therefore belongs after a call that has
// succeeded. The hook adds up the calls generated, which tells a call refused before sending from
// one that the server refused. Other tests swap the backend for a web server with set answers, or
// need no server and look only at log lines and parsing errors.
class TrackedDirectly : public testing::Test {
 protected:
  TrackedDirectly() {
    // Registered before any test logs in with this token, and on the backend's own loop.
    backend.loop().call([&] { backend.tokens().allow("mine", "20000000001"); });
    // The events that AppLoadIds itself reports are accepted and dropped here. Otherwise they
    // could mix with the calls that a test looks at.
    ids.LogEvent = [](const EventPtr&) { return true; };
    // Adds the number reported and not simply one, since a single report can stand for several
    // calls.
    counted += hooks.CallsGenerated.on([this](std::string_view, int32_t count) { calls += count; });
  }
  // The names in the last request, in order.
  std::string lastFieldNames() {
    std::string names;
    // Needs at least one recorded request. The record is kept in a local because the loop below
    // walks through a map that belongs to it.
    const base::Value record = backend.received("tracking").back();
    // The order is part of the result, so a field in another place fails a test as surely as a
    // missing one.
    for (const auto& [name, value] : record.asMap()) names += (names.empty() ? "" : " ") + name.str();
    return names;
  }

  // The order of these members matters: the connection needs the backend's address, ids needs the
  // preferences, the client and the hooks, and direct needs ids. They are destroyed the other way
  // round.
  backend::Backend backend{backend::Options{}, backend::allServices()};
  kit::Connection connection{backend.url()};
  InMemoryPreferences preferences;
  Hooks hooks;
  AppLoadIds ids{preferences, connection.client, hooks, "1.2", false};
  DirectCalls direct{connection.client, ids, hooks};
  base::Subscriptions counted;
  int calls = 0;
};

TEST_F(TrackedDirectly, EachKindOfCallNamesThePlayerInItsOwnFields) {
  // Refused before sending, as the count of 0 below shows. A level, in contrast, is sent without a
  // player, and then the failure comes from the answer.
  EXPECT_FALSE(connection.wait(direct.Log(Message{.Channel = "feed"})).IsSuccessful()) << "no player is logged in";
  EXPECT_EQ(calls, 0);
  EXPECT_FALSE(connection.wait(direct.Log(Level{.Reached = 4})).IsSuccessful());
  // Reads the count and sets it back to 0.
  EXPECT_EQ(std::exchange(calls, 0), 1) << "the call must be sent all the same";
  connection.login("mine", Pid(20000000001));
  // The fields that several kinds share, in a fixed order. The leading blank lets them be appended
  // to a kind's own fields.
  const std::string standard = " overrideSnid qid primarySn primaryQid clientId";
  // The fields are read only after a success. After a refusal the newest record would still be
  // that of an earlier call.
  const auto sentFields = [&](const auto& call) {
    return connection.wait(direct.Log(call)).IsSuccessful() ? lastFieldNames() : "refused";
  };
  EXPECT_EQ(sentFields(Count{.Counter = "tap"}),
            "counter clientDeviceTs value" + standard + " playerId appLoadId operation");
  // A level has the shared fields but no playerId, unlike the count above.
  EXPECT_EQ(sentFields(Level{.Reached = 4}), "level clientDeviceTs" + standard + " appLoadId operation");
  // The event has an overrideSnid of its own. It stands where the shared one would be, and the
  // field must not appear twice.
  EXPECT_EQ(
      sentFields(Associate{.Attribute = "a", .OverrideSnid = Snid::Email}),
      "attribute value1 clientDeviceTs overrideSnid qid primarySn primaryQid clientId playerId appLoadId operation");
  // An Auth without a session id is refused; the next check adds one and changes nothing else.
  EXPECT_EQ(sentFields(Auth{.AuthFlow = "f"}), "refused");
  EXPECT_EQ(sentFields(Auth{.AuthFlow = "f", .SessionId = "s"}),
            "clientDeviceTs authFlow sessionId qid clientId playerId appLoadId operation");
  EXPECT_EQ(sentFields(SocialNetworkTransition{Snid::Email, Qid(3)}),
            "clientDeviceTs value2 value3 playerId appLoadId qid clientId primarySn primaryQid operation");
  // A message names its player as the sender, in fields that begin with "from". The clicks below
  // name the player as the target instead.
  EXPECT_EQ(
      sentFields(Message{.Channel = "feed"}),
      "channel clientDeviceTs fromPlayerId qid clientId overrideSnid fromPrimarySn fromPrimaryQid appLoadId operation");
  EXPECT_EQ(sentFields(MessageSendKey{.SendKey = "k"}),
            "sendKey status clientDeviceTs clientId fromPrimarySn fromPrimaryQid overrideSnid appLoadId operation");
  EXPECT_EQ(sentFields(MessageClickSendKey{.SendKey = "k"}),
            "sendKey clientDeviceTs" + standard + " targetPrimarySn targetPrimaryQid appLoadId operation");
  EXPECT_EQ(
      sentFields(MessageClick{}),
      "clientDeviceTs targetPlayerId overrideSnid qid clientId targetPrimarySn targetPrimaryQid appLoadId operation");
  // A count without a counter is refused even though a player is logged in, so the login is not
  // what is lacking.
  EXPECT_EQ(sentFields(Count{}), "refused");
}

TEST_F(TrackedDirectly, EachRunNamesTheOneBeforeAndANewVersionItsMemory) {
  std::optional<int64_t> before;
  // Three runs of the app: the first ever, another of the same version, and one after an update.
  for (const bool isNew : {true, false, true}) {
    // Made anew each time, as at a start of the app, while the preferences stay and carry the last
    // id over. The versions are "1.2", "1.2" and "1.3", because before is still empty in the first
    // run.
    AppLoadIds run{preferences, connection.client, hooks, isNew && before ? "1.3" : "1.2", false};
    std::string eventData;
    // Collects the data of all events in one string, since it does not matter here which of them
    // holds the id. The comma then returns true, so each event counts as accepted.
    run.LogEvent = [&](const EventPtr& event) { return eventData += event->Data, true; };
    const std::optional<int64_t> id = run.Initialize("start", true);
    // The first run has no run before it and must name its own id. The second must name the id of
    // the first, and the third that of the second.
    EXPECT_THAT(eventData, testing::HasSubstr(std::to_string(before.value_or(*id))));
    // The memory is reported in the first and third runs, where the version is new, and left out
    // of the second.
    EXPECT_EQ(eventData.find("device_memory_capacity_bytes") != std::string::npos, isNew);
    before = id;
  }
}

TEST_F(TrackedDirectly, ManyCallsGoTogetherAndTheServerAnswersQuestions) {
  connection.login("mine", Pid(20000000001));
  const std::vector<EventPtr> taps{MakeEvent(Count{.Counter = "a"}), MakeEvent(Count{.Counter = "b"})};
  EXPECT_EQ(connection.wait(direct.LogMulti(taps)).SuccessValue(), (std::vector{true, true}));
  // Each record in a mixed batch says with qtrackEvent what kind it is. LogMultiCount, checked
  // next, sends counts without that field.
  EXPECT_EQ(lastFieldNames(), "counter clientDeviceTs value qtrackEvent");
  EXPECT_EQ(connection.wait(direct.LogMultiCount(taps)).SuccessValue(), (std::vector{true, true}));
  EXPECT_EQ(lastFieldNames(), "counter clientDeviceTs value");
  const EventPtr nameless = MakeEvent(Count{});
  EXPECT_FALSE(connection.wait(direct.LogMulti({taps[0], nameless})).IsSuccessful())
      << "either all events are sent or none";
  // LogEvents follows the same rule as LogMulti: one event without a name stops the valid one too.
  EXPECT_FALSE(connection.wait(direct.LogEvents({taps[0], nameless})).IsSuccessful());
  // Makes the server refuse the second record of the next batch.
  backend.fault("tracking", "refuseRecord", 1, 1);
  // The batch as a whole succeeds although a record was refused. A verdict is empty for an
  // accepted event and holds the error for a refused one.
  const auto verdicts = connection.wait(direct.LogBatch(taps)).SuccessValue();
  EXPECT_FALSE(verdicts[0]);
  ASSERT_TRUE(verdicts[1]);
  EXPECT_EQ(verdicts[1]->ErrorCode, 7);
  // Two events each from LogMulti, LogMultiCount and LogBatch make 6. The two calls with a
  // nameless event add nothing, since they were never sent.
  EXPECT_EQ(calls, 6);

  EXPECT_EQ(connection.wait(direct.BuildSendKey({.Levels = {"k"}, .ToSnid = Snid::Email})).SuccessValue(), "key-1");
  EXPECT_EQ(lastFieldNames(), "channel kingdom toSnid qid clientId appLoadId");
  // Without an old key there is nothing to rebuild. The failed attempt uses up no number: the next
  // key is "key-2".
  EXPECT_FALSE(connection.wait(direct.RebuildSendKey({})).IsSuccessful());
  EXPECT_EQ(connection.wait(direct.RebuildSendKey({.SendKeyOld = "key-1", .OverrideKeys = {"x"}})).SuccessValue(),
            "key-2");
  const AnalyticsFlow flow = connection.wait(direct.GetSandboxAndAnalyticsFlow("7")).SuccessValue();
  EXPECT_EQ(flow.Flow, "standard");
  EXPECT_TRUE(flow.IsSandbox);
}

TEST_F(TrackedDirectly, AFlowThatCannotBeReadIsAnError) {
  struct Case {
    const char *answer, *flow;  // null: an error
    bool isSandbox = false;
  };
  // The fixture's connection leads to the real backend, so this server needs its own connection,
  // with its own ids and calls on top of it.
  kit::WebServer server;
  kit::Connection serverConnection(server.url());
  serverConnection.login("mine", Pid(20000000001));
  AppLoadIds loads{preferences, serverConnection.client, hooks, "1.2", false};
  DirectCalls directCalls(serverConnection.client, loads, hooks);
  // A body that is not JSON, a list in place of an object, and an empty body are errors. An empty
  // object is a valid answer without a flow. In the last case isSandbox comes as the text "true"
  // and must still be read as true.
  for (const Case& test : {Case{"x", nullptr}, Case{"[]", nullptr}, Case{"", nullptr}, Case{"{}", ""},
                           Case{R"({"data":{"analyticsFlow":"short","isSandbox":"true"}})", "short", true}}) {
    server.on("track/getAnalyticsFlow", backend::Response{.body = test.answer});
    const auto result = serverConnection.wait(directCalls.GetAnalyticsFlow("7"));
    // Stops the test on a mismatch, because the lines below read a value that exists only after a
    // success.
    ASSERT_EQ(result.IsSuccessful(), test.flow != nullptr) << test.answer;
    if (!test.flow) continue;
    EXPECT_EQ(result.SuccessValue().Flow.value_or(""), test.flow);
    EXPECT_EQ(result.SuccessValue().IsSandbox, test.isSandbox);
  }
}

TEST(TrackedCalls, AreNamedInTheLog) {
  // Must exist before the first Trace, or that line would not be recorded.
  LogRecorder log;
  // Some kinds put their own values into the line, such as the metric and 60 for a Perf. A bare
  // Event has only "Log called.", and an event with a name and version is described by those two.
  const std::pair<EventPtr, const char*> calls[] = {
      {MakeEvent(Count{.Counter = "dialog"}), "LogCount called for counter dialog."},
      {MakeEvent(Perf{.Metric = PerfMetric::Fps, .Value = 60}), "LogPerf called with metric: fps, value: 60."},
      {MakeEvent(Level{.Reached = 4}), "LogLevel called with level: 4"},
      {MakeEvent(Uninstall{}), "LogUninstall called."},
      {MakeEvent(PreinstallSendkey{.SendKey = "k"}), "LogPreInstallSendkey called."},
      {std::make_shared<Event>(), "Log called."},
      {MakeEvent(TermsOfServiceAction{"accept"}),
       "LogEvent called with eventName: count.terms_of_service, eventVersion: 1.0.0"}};
  for (const auto& [call, expected] : calls) {
    Trace(*call);
    // Exactly one line is expected for each call. Taking it also clears the recorder for the next
    // round.
    EXPECT_EQ(log.take(), std::vector{"TRACE " + std::string(expected)});
  }
}

TEST(TrackingAnswer, SaysWhereItCannotBeRead) {
  // Each level of the answer puts its own prefix before the error from the level below. The last
  // argument of ParseOrThrow, ofCalls, decides which of these two it is.
  const char *events = "Unable to parse logEvents ", *calls = "Unable to parse logBatch ";
  // The string batch is deliberately left open after httpCode, so that each case can add records
  // or simply close it with "}]}".
  const std::string batches = "response json. Parsing 'batchResults[]' key failed. ",
                    records = "batch response json. Parsing 'records[]' key failed. ",
                    batch = R"({"batches":1,"batchResults":[{"batchUuid":"b","httpCode":200)";
  // A 7 where a record should be passes through three levels: the answer, its batchResults and
  // their records. With ofCalls false the message thus has the logEvents prefix three times before
  // "Null content". A batch without records is fine for events, but for calls it is an error that
  // names the batch, "b".
  const std::tuple<std::string, bool, std::string> answers[] = {
      {"null", false, events + std::string("response json. Null content")},
      {R"({"batches":1,"batchResults":[7]})", false,
       events + batches + "Unable to parse logBatch/logEvents batch response json. Null content"},
      {batch + R"(,"records":[7]}]})", false,
       events + batches + events + records + events + "batch record response json. Null content"},
      {batch + R"(,"records":[7]}]})", true,
       calls + batches + calls + records + calls + "batch record response json. Null content"},
      {batch + R"(}]})", false, ""},
      {batch + R"(}]})", true, calls + batches + "A batch was answered without its records: b"}};
  for (const auto& [answer, ofCalls, expected] : answers) {
    // Stays empty if nothing is thrown, which is just what the case without an error expects.
    std::string message;
    try {
      ServerResponse::ParseOrThrow(Json::Deserialize(answer), ofCalls);
    } catch (const base::BadFormat& error) {
      message = error.message();
    }
    EXPECT_EQ(message, expected) << answer;
  }
}

}  // namespace
}  // namespace sdk::track
