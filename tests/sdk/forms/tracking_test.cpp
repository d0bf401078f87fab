#include "sdk/forms/tracking.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/forms/track_names.h"
#include "tests/kit/connection/connection.h"

namespace sdk::forms {
namespace {

TEST(OlderTracking, BuildsCustomEvents) {
  const auto built = [](TrackEventBuilder& builder) {
    const track::EventPtr event = builder.ClientDeviceTs(5).Build();
    return event ? event->FullName() + (event->HighPriority ? "! " : " ") + event->Data : "none";
  };
  TrackEventBuilder plain("count.tap", "1.0.0"), rich("count.tap", "1.0.0"), empty("count.tap", "1.0.0"),
      unnamed("", "1");
  EXPECT_EQ(built(plain.Datum("a", 1)), R"(count.tap.1.0.0 "a":1,"clientDeviceTs":5)");
  rich.HighPriority()
      .DatumIfSet("none", std::optional<int64_t>())
      .DatumIfSet("nothing", std::string())
      .DatumIfSet("nothing", base::OptText(""))
      .DatumIfSet("never", base::Date())
      .DatumSetEmptyIfNotSet("empty", std::nullopt)
      .DatumIfSet("yes", std::optional(true), true)
      .DatumIfSet("player", std::optional(Pid(int64_t{7})))
      .DatumIfSet("network", std::optional(Snid::Facebook), true);
  EXPECT_EQ(built(rich), R"(count.tap.1.0.0! "empty":"","yes":"true","player":7,"network":"1","clientDeviceTs":5)");
  EXPECT_EQ(built(empty), "none");
  EXPECT_EQ(built(unnamed.Datum("a", 1)), "none");
}

TEST(OlderTracking, SettingsAreBuiltOnlyIfTheyAreComplete) {
  TrackSettings::Builder builder;
  EXPECT_FALSE(builder.Build()) << "the folder is missing";
  builder.StoragePath = "/somewhere";
  builder.BatchedTrackSettings.MaxCallsSentBeforeFlood = 7;
  const auto settings = builder.Build();
  ASSERT_TRUE(settings);
  EXPECT_EQ(settings->MaxCallsSentBeforeFlood, 7);
  EXPECT_EQ(settings->HighPriority.MaxQueuedJobs, 10000);
  EXPECT_EQ(BatchedTrackSettings(*settings).FloodTimeInMilliseconds(), 60000);
  EXPECT_EQ(TrackSettings::Builder(*settings).Build()->StoragePath, "/somewhere");
  builder.BatchedTrackSettings.MaxCallsSentBeforeFlood = -1;
  EXPECT_FALSE(builder.Build());
  EXPECT_FALSE(BatchedTrackSettings::Builder().Build());
  const auto usual = [](const ServiceClientPtr& client) {
    return TrackPackage::CreateDefaultTrackSettings("/else", std::nullopt, client, "1.2", true, 30);
  };
  EXPECT_FALSE(usual(nullptr));
  EXPECT_EQ(usual(kit::Connection("http://127.0.0.1:1/").client)->StoragePath, "/else");
  EXPECT_FALSE((TrackHeartbeatSettings::Builder{.Interval = {}}.Build()));
}

TEST(OlderTracking, ABatchSucceedsOnlyWithCode200) {
  for (const auto& [code, failed] : {std::pair{200, false}, {202, true}, {500, true}}) {
    track::BatchResponse answer;
    answer.HttpCode = code;
    EXPECT_EQ(LogBatchUniqueBatchResponse(answer).IsBatchFailure(), failed) << code;
  }
}

TEST(OlderTracking, ComparesEventsAndStaysSilentAfterTheEnd) {
  const auto event = TrackEvent::Make("count.tap", "1.0.0", R"({"a":1})", false);
  ASSERT_TRUE(event);
  TrackEvent other = *event;
  other.BatchUuidAndIndex("batch", 3);
  EXPECT_EQ(other, *event);
  EXPECT_EQ(other.GetHashCode(), event->GetHashCode());
  for (const char* text : {"", "[]", "word"}) EXPECT_FALSE(TrackEvent::Make("count.tap", "1.0.0", text, false)) << text;
  const JsonTrackCall call(R"("a":1)", "count"), batched(R"("a":1)", "count", "batch", 3, TrackCallTag::HeartbeatStat);
  EXPECT_EQ(call, batched);
  EXPECT_EQ(call.GetHashCode(), batched.GetHashCode());
  EXPECT_TRUE(batched.Tag() == TrackCallTag::HeartbeatStat && batched.BatchIndex == 3);
  EXPECT_EQ(JsonTrackCall(R"({"a":1})", "count").TrackType(), "") << "the members must come without braces";
  std::vector<CancelableJob<track::EventPtr>> jobs{{event}, {std::make_shared<JsonTrackCall>(call)}};
  CancelableTrackBatchEventArgs(jobs, false).TrackCalls.at(0)->IsCanceled = true;
  EXPECT_TRUE(!jobs[0].IsCanceled && jobs[1].IsCanceled);
  EXPECT_EQ(ToString(track::Taxonomy{.Kingdom = "a", .Phylum = "", .Genus = "g"}), "Kingdom = a, Phylum = , Genus = g");
  const AnalyticsFlowResponse flow{"standard", true};
  EXPECT_EQ(flow.ToString() + "; " + AnalyticsFlowResponse().ToString(),
            "AnalyticsFlow = standard, IsSandbox = True; IsSandbox = False");
  EXPECT_EQ(PaymentProvider("game_card").ToString(), PaymentProvider::GAME_CARD.Provider());

  TrackHooks hooks;
  int calls = 0;
  const auto heard = hooks.TrackCallsGenerated().on([&](std::string_view, int32_t count) { calls += count; });
  hooks.RaiseTrackCallsGenerated("count", 2);
  hooks.Dispose();
  hooks.RaiseTrackCallsGenerated("count");
  EXPECT_EQ(calls, 2);
}

TEST(OlderTracking, TheServersAnswerToASingleEventIsReported) {
  backend::Backend backend{backend::Options{}, backend::allServices()};
  kit::Connection connection(backend.url());
  InMemoryPreferences preferences;
  TrackPackage package(
      {connection.client, [] { return true; }, connection.dispatcher->GenerateHeartBeat(), connection.dispatcher},
      preferences, {});
  const auto tell = [&] {
    return connection.wait(package.RawService().LogEvent(JsonTrackCallFactory::CreateLevelTrack({7})));
  };
  connection.login("mine", Pid(20000000001));
  EXPECT_TRUE(tell().IsSuccessful());
  backend.fault("tracking", "refuseRecord", 1, 0);
  EXPECT_EQ(tell().ErrorValue().ErrorCode, 7);
  EXPECT_EQ(package.RawService().AppLoadId(), package.BatchedService().AppLoadId());
  EXPECT_EQ(package.RawService().CurrentAppLoadId(), package.AppLoadIdProvider().Current());
  EXPECT_EQ(package.BatchedTrackSettings().HighPrioritySettings.MaxQueuedJobs, 10000);
  EXPECT_EQ(package.TrackHeartbeat()->SampleRate(), 1000);
  package.Dispose();
  EXPECT_FALSE(package.Service() || package.TrackHeartbeat());
  EXPECT_EQ(TrackApi::LogPreinstallSendkey.TrackType, "preinstallSendkey");
  EXPECT_EQ(TrackApi::LogVisitSendKey.Id, TrackApi::TrackApis().back().Id);
}

TEST(OlderTracking, HasAClassForEachEvent) {
  QTrackGuildMemberBanEvent ban;
  ban.Id = 3;
  ban.Role = QTrackGuildEvent::RoleLeader;
  ban.Rank = 2;
  ban.Action = QTrackGuildMemberBanEvent::ActionBanPlayer;
  ban.ClientDeviceTs = 5;
  EXPECT_EQ(ban.ToTrackEvent()->FullName(), "count.guilds_member_ban.1.0.0");
  EXPECT_EQ(ban.ToTrackEvent()->Data, R"("counter":"game_client","value":3,"kingdom":"ban_player","phylum":"LEADER:2",)"
                                      R"("attribute":null,"family":"0","clientDeviceTs":5)");
  QTrackScheduledNotificationAction note;
  note.SourceChannel = note.ChannelEmail;
  note.Status = note.StatusCancelled;
  EXPECT_THAT(note.ToTrackEvent()->Data, testing::HasSubstr(R"("status":"canceled")"));
  EXPECT_EQ(TrackEnums::StringValue(track::GoodsSubtype::Null), "null");
  EXPECT_EQ(TrackEnums::StringValue(static_cast<track::GoodsSubtype>(7)), "");
}

TEST(OlderTracking, CreatesCallsWithoutSendingThem) {
  const base::Date at = base::Date::fromUnixSeconds(5);
  const track::EventPtr made = JsonTrackCallFactory::CreateLevelTrack({7}, at);
  EXPECT_EQ(made->Name + made->Data, R"(level"level":7,"clientDeviceTs":5)");
  EXPECT_EQ(JsonTrackCallFactory::CreateCountTrack({.Counter = ""}), nullptr);
  const track::EventPtr again = JsonTrackCallFactory::FromString(made->Data, made->Name, false, "batch", 3);
  EXPECT_EQ(again->Data + again->BatchUuid, made->Data + "batch");
  track::Data data(at);
  EXPECT_TRUE(TrackUtils::WriteLevel(data, {7}));
  EXPECT_EQ(data.Text(), made->Data);
}

TEST(OlderTracking, HasAClassForEachFactOfTheDevice) {
  const auto said = [](const QTrackAppLoadMetaData& fact) {
    const track::EventPtr event = fact.ToTrackEvent();
    return event->Name + " " + event->Data.substr(0, event->Data.find(",\"clientDeviceTs"));
  };
  QTrackAndroidId id;
  id.AndroidId() = "7f";
  EXPECT_EQ(said(id), R"(count.android_id "counter":"android_id","value":1,"kingdom":"7f")");
  for (const bool analyticsTriggered : {false, true}) {
    QTrackWarmAppLoadId load(analyticsTriggered);
    load.SetAction("OnAppStarted");
    EXPECT_EQ(said(load), R"(count.warm_app_load_id "counter":"warm_app_load_id",")" +
                              std::string(analyticsTriggered ? "kingdom" : "phylum") + R"(":"OnAppStarted")");
  }
  EXPECT_THAT(said(QTrackDeviceLocale()), testing::HasSubstr(R"(,"phylum":"device_platform_lang")"));
}

}  // namespace
}  // namespace sdk::forms
