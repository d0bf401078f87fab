// What players are asked after a success, and what their answers do: stars, push messages, messages to support.
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "base/data/json.h"
#include "base/io/http.h"
#include "engine/device/push_service.h"
#include "engine/ui/label.h"
#include "engine/ui/widgets/button.h"
#include "game/account/incentive_chest.h"
#include "game/shell/engine_notices.h"
#include "game/shell/local_player_info.h"
#include "game/shell/player_prefs.h"
#include "game/shell/statistics.h"
#include "game/social/app_rating.h"
#include "game/social/notifications/native_replies.h"
#include "game/social/notifications/push_messages.h"
#include "game/social/quiet_questions.h"
#include "game/social/social_screens.h"
#include "game/social/support.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/core/device_info.h"
#include "sdk/net/service_client.h"
#include "tests/kit/browser.h"
#include "tests/kit/screens/played_city.h"
#include "tests/kit/start/served.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace game {
namespace {

// Checks how the game asks its players for stars, messages, a name or a letter to support, and
// what follows from the answers. Most tests log in to a served game, press buttons in the dialog
// on top and compare what the backend has received, what was tracked or what the player's
// inventory holds. The phone's side is played through the native bridge, which outlives a single
// test, so the fixture removes the emulated push service when it is destroyed. Requests are
// answered only while frames run, so the tests wait for a result before they count it. The last
// test needs no backend and plays a city by its own clock instead.
struct Asking : kit::ServedGame {
  ~Asking() override { engine::NativeBridge::current().remove(PushMessages::ClassName); }
  void tapButton(const char* button) {  // in the dialog on top
    game.press(button);
    game.stage.frames(2);  // until the next page has started
  }
  const ModelRoot& root = logIn();
};

TEST_F(Asking, ForStarsHappensOncePerVersionAndNotTooOften) {
  // Pretends that the player rated this version so many hours ago and tells whether that keeps the
  // game from asking. Each call replaces the Android entry, so the cases don't depend on one
  // another.
  const auto rated = [&](const char* version, double hoursAgo) {
    const base::OffsetDate date = base::offsetNow().plusSeconds(-hoursAgo * 3600);
    root.LocalPlayerInfo->Blob.SetAppRatingHistory("Android", AppRatingData(version, date));
    return !AppRatingHelper::IsPlayerEligibleToRateOnDevice(root, "2.0", "Android");
  };
  // Has to stand before the first call of rated, as it is the case without any history.
  EXPECT_TRUE(AppRatingHelper::IsPlayerEligibleToRateOnDevice(root, "2.0", "Android"));
  EXPECT_TRUE(rated("2.0", 1000));
  // For another version it is the time that counts: 47 hours are too short and 49 are enough. For
  // the same version even 1000 hours don't help.
  EXPECT_TRUE(rated("1.0", 47));
  EXPECT_FALSE(rated("1.0", 49));
  // The history is kept for each platform, so the Android rating of version 1.0 does not count on
  // iOS.
  EXPECT_TRUE(AppRatingHelper::IsPlayerEligibleToRateOnDevice(root, "1.0", "iOS"));
}

TEST_F(Asking, ForStarsAlsoAsksWhatCouldBeBetter) {
  std::string feedback;
  int ratings = 0;
  const base::Subscription subscription = CountTracked().on([&](const CountStat& stat) {
    ratings += stat.phylum == "rating_prompt_submit";
    if (stat.phylum == "feedback_prompt_submit") feedback = stat.class_.value_or("");
  });
  ASSERT_TRUE(AppRatingHelper::TryPromptUserForAppRating(root, true));
  tapButton("Stars/Star4");
  // Both taps come while the processor is busy with the pull, so the second arrives before the
  // first could take effect. Only one rating may be tracked in the end.
  wait(root.TransactionProcessor->PullAsync(false, [&] {  // a double tap while the action has to wait
    for (int taps = 0; taps < 2; ++taps) game.press("Choices/Send");
  }));
  // Each tap switches an option over, so the second tap on the third option takes it back. The
  // first and the fifth remain, and counted from zero they are reported as "0-4".
  for (const char* option : {"Options/Option1", "Options/Option3", "Options/Option3", "Options/Option5"})
    tapButton(option);
  const std::string platform = base::nameOf(sdk::DeviceInfo::Platform());
  // The rating is looked up before the feedback is sent: a player who leaves the second page must
  // not be asked again either.
  const AppRatingData* rating = root.LocalPlayerInfo->Blob.AppRatingHistory.TryGetValue(platform);
  ASSERT_TRUE(rating);
  EXPECT_EQ(rating->ReleaseVersion, JXPlugin::GetBundleVersion()) << "this version must not ask again";
  tapButton("Choices/Send");
  EXPECT_EQ(feedback, "0-4");
  EXPECT_EQ(ratings, 1);
  game.run([&] { return root.UIContext->DialogRoot->children().empty(); });
}

TEST_F(Asking, ForStarsLeadsContentPlayersToTheStore) {
  const kit::Browser browser;
  ASSERT_TRUE(AppRatingHelper::TryPromptUserForAppRating(root, true));
  // Five stars and sending are enough here. There is no page asking what could be better, and the
  // dialog closes after the store has been opened.
  for (const char* button : {"Stars/Star5", "Choices/Send"}) tapButton(button);
  EXPECT_THAT(browser.waitForAddresses(), testing::HasSubstr("/store/"));
  game.run([&] { return root.UIContext->DialogRoot->children().empty(); });
}

TEST_F(Asking, ForMessagesLeadsToTheMessagingService) {
  EXPECT_TRUE(TryAskForPushMessages());
  EXPECT_FALSE(TryAskForPushMessages()) << "the player has just been asked";
  PushMessages& messages = *PushMessages::Current();
  // The emulated service takes the place of the phone's own under the same name and reports to the
  // callbacks object. The fixture's destructor removes it.
  const auto phone = engine::emulatePushService(PushMessages::ClassName, QorvaneKilnCallbacks::ObjectName);
  phone->allowed = false;
  EXPECT_FALSE(wait(messages.RegisterDevice()).IsSuccessful());
  phone->allowed = true;
  // Without a count the fault is used up by one request, so the next registration goes through.
  backend.fault("messaging", "503");
  EXPECT_FALSE(wait(messages.RegisterDevice()).IsSuccessful());
  // The phone has given its permission even though the messaging service failed, and the status
  // speaks of the permission only.
  EXPECT_EQ(messages.GetAuthStatusStr(), "Authorized");
  EXPECT_TRUE(wait(messages.RegisterDevice()).IsSuccessful());
  EXPECT_TRUE(wait(messages.RegisterDevice(true)).IsSuccessful());  // through another manufacturer's service

  // The name has to be set before the message is sent, because it travels along as the "friend"
  // parameter.
  PlayerPrefsManager::PreferredName.Set("Ada");
  messages.SendToFriend("30000000001", PushMessages::CityLiked, "7");
  game.run([&] { return !backend.received("messaging").empty(); });
  const base::Value request = backend.received("messaging").back();
  EXPECT_EQ(request["player"].asText(), "30000000001");
  EXPECT_EQ(request["message"]["params"]["level"].asText(), "7");
  EXPECT_EQ(request["message"]["params"]["friend"].asText(), "Ada");
  EXPECT_EQ(request["message"]["extra"]["category"].asText(), "visit");
}

TEST_F(Asking, IsRewardedOnce) {
  const IncentiveChest thanks(*root.TransactionProcessor, "pn_soft_prompt_incentive_chest_id");
  const auto gold = [&] { return root.LocalPlayerInfo->Blob.Inventory.Items().valueOr("gold", 0); };
  // The promised amount is read before the chest is claimed, as the final sum is checked against
  // it.
  const int before = gold(), promised = thanks.Gold();
  ASSERT_GT(promised, 0);
  TryAskForPushMessages();
  const auto& yes = game.awaitWidget("Choices/YesPlease").need<engine::Button>();
  // The handlers are called twice with no frame in between, so the dialog has no chance to close
  // after the first tap.
  for (int taps = 0; taps < 2; ++taps) engine::callAll(yes.tapped);
  game.run([&] { return gold() != before; });
  EXPECT_FALSE(thanks.IsWaiting());
  // Claiming once more must change nothing. The synchronisation afterwards lets a second reward
  // show up if there was one: with 100 before and 20 promised, the result is 120 and not 140.
  thanks.Claim();
  wait(root.TransactionProcessor->SynchronizeAsync());
  EXPECT_EQ(gold(), before + promised);
}

// The phone reports the same message at every return to the game.
TEST_F(Asking, CountsAMessageThatOpenedTheGameOnce) {
  const auto clicks = [&] {
    return std::ranges::count_if(backend.received("tracking"), [](const base::Value& event) {
      return event["qtrackEvent"] == base::Value("message.messaging_notification_local.1.0.0");
    });
  };
  const auto payload = [](const char* key) {
    return base::Value::map({{"sendkey", key}, {"LaunchReason", "visit"}, {"category", "city"}});
  };
  // Two different keys in three reports make two clicks.
  for (const char* key : {"a", "a", "b"}) PushMessages::Current()->HandleLaunchReason(payload(key));
  game.run([&] { return clicks() >= 2; });
  // Waiting for two clicks would also succeed if a third were still on its way, so the game runs
  // on before the final count.
  game.stage.frames(500);
  EXPECT_EQ(clicks(), 2);
}

// What the phone reports reaches the scene's object by its name.
TEST_F(Asking, ReceivesWhatThePhoneReports) {
  // The recorder has to be there before the phone sends anything, as it is asked later for the
  // lines written from here on.
  const sdk::LogRecorder log(sdk::LogLevel::Info);
  engine::NativeBridge& phone = engine::NativeBridge::current();
  const std::string name(QorvaneKilnCallbacks::ObjectName);
  phone.send({name, "OnDeepLinkingCalled", "city://park?id=7"});
  std::vector<std::string> received;
  const base::Subscription subscription = QorvaneKilnCallbacks::Instance().PushReceived.on(
      [&](const base::Value& payload) { received.push_back(base::writeJson(payload)); });
  // Only a JSON object is passed on. A list is valid JSON too, but is dropped just like the text
  // that is none.
  for (const char* payload : {R"({"a":1})", "[1]", "no JSON"})
    phone.send({name, "PushNotificationReceivedCallback", payload});
  game.stage.frames(2);
  EXPECT_EQ(received, std::vector<std::string>{R"({"a":1})"});
  // A key has to be text. The number is raised first, so when "summer" has arrived, the other one
  // has had its chance.
  for (const base::Value& key : {base::Value(7), base::Value("summer")})
    QorvaneKilnCallbacks::Instance().PushClicked.raise(base::Value::map({{"sendkey", key}}));
  std::string logText;
  for (const sdk::LogMessage& line : log.lines()) logText += line.Message + "\n";
  EXPECT_THAT(logText, testing::HasSubstr("ClientPackages.HandleDeeplink: city://park?id=7"));
  EXPECT_THAT(logText, testing::HasSubstr(R"(Push notif click track: {"sendkey":"summer"})"));
  const auto isTracked = [&](const char* key) {
    return std::ranges::any_of(backend.received("tracking"),
                               [key](const base::Value& event) { return event["sendKey"] == base::Value(key); });
  };
  game.run([&] { return isTracked("summer"); });
  EXPECT_FALSE(isTracked("7")) << "no send key";
}

TEST_F(Asking, ForHelpOpensThePlayersOwnPage) {
  const int64_t player = root.ClientPackages->Pid.Value().Value();
  const base::Value configuration = SupportConfiguration(player, {"money", "loss"}, "or", true);
  EXPECT_EQ(configuration["metadata"]["Origin"].asText(), "feedback");
  EXPECT_EQ(configuration["metadata"]["Last Played Date"].kind(), base::Kind::Int);  // whole seconds
  EXPECT_EQ(configuration["tagFilter"]["operator"].asText(), "or");
  // This has to be checked before the purchases are added below.
  EXPECT_EQ(configuration["metadata"]["Date of Last Purchase"].asText(), "none");
  for (const char* bought :
       {"[a (01/01/2026 03:04:05 +00:00)]: gold-2", "[a (01/02/2026 03:04:05 +00:00)]: gold-40, hat-1"})
    root.LocalPlayerInfo->Blob.PurchaseHistory.Add(bought);
  const base::Value buyer = SupportConfiguration(player)["metadata"];
  EXPECT_EQ(buyer["Date of Last Purchase"].asText(), "01/02/2026 03:04:05 +00:00");
  // Only the gold counts: 2 from the first purchase and 40 from the second make 42, and the hat is
  // left out. The date is that of the later purchase.
  EXPECT_EQ(buyer["Premium Purchase Amount"].asText(), "42");
  const auto opened = wait(root.ClientPackages->Client()->RequestJson(
      "support/v1/apps/1/conversations", sdk::WebMethod::Post, SupportConfiguration(player)));
  const std::string page(base::parseJson(*opened.Response->Text)["data"]["page"].asText());
  // Takes the rest of the address from "key=" on, as it is put behind the question mark of the
  // letter's own address.
  const std::string key = page.substr(page.find("key="));
  base::HttpRequest letter({.method = "POST", .url = backend.url() + "help?" + key, .body = "words=Hello"});
  letter.send();
  game.run([&] { return letter.isDone(); });
  ASSERT_EQ(backend.received("support").size(), 1u);
  // The letter itself names no player. The id can only come from the conversation that belongs to
  // the key.
  EXPECT_EQ(backend.received("support")[0]["metadata"]["qid"].asText(), std::to_string(player));
}

TEST_F(Asking, ForHelpIsAnsweredEvenIfThePageDoesNotOpen) {
  backend.fault("support", "503", -1);
  ShowSupport();
  game.awaitWords("We couldn't open the help page.");
  backend.fault("support", "503", 0);
  // The refusal is lifted first, so that the next request is merely answered late and not refused.
  backend.fault("support", "delay", 1, 1);
  root.InnerToDoList->Controller()->OnBackButton();
  ShowSupport();
  // These frames send the request on its way. The game then ends while the answer is outstanding,
  // and the late answer must not disturb the game that is started next.
  game.stage.frames(20);
  game.end();  // before the answer
  logIn();
  const kit::Browser browser;
  ShowSupport();
  game.run([frames = 0]() mutable { return ++frames > 100; });
  EXPECT_NE(browser.waitForAddresses(), "");
}

TEST(QuietQuestions, WaitUntilAPlayerWhoWasAwayHasSeenTheCity) {
  kit::PlayedCity city;
  city.root->GameboardCameraSystem->IsHeldByTutorial = {};
  // Marks this very player as one without a name, which is what the question at the end is about.
  PrefKey<std::string>("namelessPlayer").Set(city.root->LocalPlayerInfo->Pid.Value().ToString());
  QuietQuestions questions(*city.root);
  questions.AskSoon();
  // 55 frames of 0.1 seconds are 5.5 seconds of playing.
  city.stage.frames(55, 0.1);  // the question would come within the next second
  // The clock jumps by a minute without a single frame, as when the player has left the game and
  // comes back.
  city.stage.clock->advance(60);
  // One more second of frames would be enough if the time before the absence still counted. No
  // dialog may be open yet, as the wait has to begin again.
  city.stage.frames(10, 0.1);
  EXPECT_EQ(city.top(), "");
  city.until([&] { return city.top() == "NameSetDialog"; });
}

}  // namespace
}  // namespace game
