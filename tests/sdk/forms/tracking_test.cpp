#include "sdk/forms/tracking.h"

#include <gtest/gtest.h>

namespace sdk::forms {
namespace {

TEST(OlderTracking, BuildsEventsOfOnesOwn) {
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
      .DatumIfSet("never", base::Date())
      .DatumSetEmptyIfNotSet("empty", std::nullopt)
      .DatumIfSet("yes", std::optional(true), true)
      .DatumIfSet("player", std::optional(Pid(int64_t{7})))
      .DatumIfSet("network", std::optional(Snid::Facebook), true);
  EXPECT_EQ(built(rich), R"(count.tap.1.0.0! "empty":"","yes":"true","player":7,"network":"1","clientDeviceTs":5)");
  EXPECT_EQ(built(empty), "none");
  EXPECT_EQ(built(unnamed.Datum("a", 1)), "none");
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
  EXPECT_NE(note.ToTrackEvent()->Data.find(R"("status":"canceled")"), std::string::npos);
  EXPECT_EQ(TrackEnums::StringValue(track::GoodsSubtype::Null), "null");
}

TEST(OlderTracking, MakesCallsForLater) {
  const base::Date at = base::Date::fromUnixSeconds(5);
  const track::EventPtr made = JsonTrackCallFactory::CreateLevelTrack({7}, at);
  EXPECT_EQ(made->Name + made->Data, R"(level"level":7,"clientDeviceTs":5)");
  EXPECT_EQ(JsonTrackCallFactory::CreateCountTrack({.Counter = ""}), nullptr);
  const track::EventPtr again = JsonTrackCallFactory::FromString(made->Data, made->Name, false, "batch", 3);
  EXPECT_EQ(again->Data + again->BatchUuid, made->Data + "batch");
  track::Data data(at);
  EXPECT_TRUE(TrackUtils::WriteLevel(data, {7}));
  EXPECT_EQ(data.text(), made->Data);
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
  EXPECT_NE(said(QTrackDeviceLocale()).find(R"(,"phylum":"device_platform_lang")"), std::string::npos);
}

}  // namespace
}  // namespace sdk::forms
