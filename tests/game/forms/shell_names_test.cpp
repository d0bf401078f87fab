// Functions of the shell under their promised API names.
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "game/forms/content_names.h"
#include "game/forms/game_helper.h"
#include "game/forms/grant_payload.h"
#include "game/forms/hub.h"
#include "game/forms/preferences.h"
#include "game/forms/record_forms.h"
#include "game/forms/shell_assets.h"
#include "game/forms/shell_screens.h"
#include "game/forms/telemetry.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

TEST(ShellNames, CountsAndGrantsReachTheStatistics) {
  // Keeps the name and data of each event as one text. The comma in Add lets a single expression
  // store the event and report success.
  struct Heard final : sdk::track::Tracker {
    std::vector<std::string> told;
    bool Add(sdk::track::EventPtr event, bool) override { return told.push_back(event->Name + event->Data), true; }
    std::optional<int64_t> InitializeAppLoadId(const std::string&, bool) override { return {}; }
    std::optional<int64_t> RefreshAppLoadId(const std::string&, bool) override { return {}; }
    void WhenLoggedIn(std::function<void(std::optional<sdk::Pid>)>) override {}
  };
  const auto heard = std::make_shared<Heard>();
  // The tracker is set for the whole process, so it is cleared again at the end of the test.
  SetCurrentTracker(heard);
  std::string counts;
  const base::Subscription counting = CountTracked().on([&](const CountStat& stat) {
    // A missing level is written as a dash, which keeps the six columns in place and tells a
    // missing level from an empty text.
    for (const base::OptText& level : {stat.kingdom, stat.phylum, stat.class_, stat.family, stat.genus, stat.milestone})
      counts += level.value_or("-") + " ";
    counts += std::to_string(stat.value) + "\n";
  });
  using Stats = forms::StatManager;
  Stats::TrackCount("hud_click", "market", 1);
  Stats::TrackCount("hud_click", "market", "view", base::OptText(), "d", "e", "first", 2);
  Stats::TrackCount("hud_click", sdk::track::Taxonomy{.Kingdom = "storage", .Genus = "7"}, 3);
  // Seconds become whole milliseconds with the rest cut off: 1.9999 gives 1999, where rounding
  // would give 2000. The time arrives at the same listener as the counts.
  Stats::TrackLoadingTime("load_game_time", {}, 1.9999f, {});
  EXPECT_TRUE(counts.starts_with("market - - - - - 1\nmarket view - d e first 2\nstorage - - - 7 - 3\n")) << counts;
  EXPECT_TRUE(counts.ends_with(" - 1999\n")) << counts;
  // Drops the events of the counts above, so that the size checked below belongs to the grant
  // alone.
  heard->told.clear();
  Stats::TrackEconomyGrant(5, 12, "quest", "", "", "3");
  ASSERT_EQ(heard->told.size(), 1u);
  for (const char* part : {"economy", "\"Coin\"", "game_grant", "free_credit", "\"quest\""})
    EXPECT_THAT(heard->told[0], testing::HasSubstr(part));
  // The nine parts keep their places. Missing ones are written as nothing between the slashes, so
  // a reader can still split the text by position.
  EXPECT_EQ(Stats::econReasonField({"a", {}, "c", {}, {}, {}, {}, {}, "9"}), "a//c//////9");
  heard->told.clear();
  forms::ProtoTrackStatCount{{"Story", 2, ProtoTrackStatTaxonomy{"Quest001"}, "First"}}.Track(*heard);
  ASSERT_EQ(heard->told.size(), 1u);
  for (const char* part : {"Story", "Quest001", "First"}) EXPECT_THAT(heard->told[0], testing::HasSubstr(part));
  SetCurrentTracker({});
}

TEST(ShellNames, TheDevelopersConsoleShowsEveryValueThatHasAText) {
  using Console = forms::InGameConsoleDebugLog;
  Console::Clear();
  Console::AddDebugLog(7);
  // An empty optional has no text to show, so no line is added, not even a blank one.
  Console::AddWarningLog(std::optional<int32_t>());
  Console::AddErrorLog("no road");
  EXPECT_EQ(Console::Lines(), (std::vector<std::string>{"7", "no road"}));

  using Log = forms::JXDebugLog;
  std::string told;
  const base::Subscription hearing = Log::Logged().on([&](const std::string&, const Log::Fields& entry) {
    for (const char* key : {"errorType", "a", "stackTrace"}) {
      const base::OptText* value = entry.find(key);
      told += (value ? value->value_or("") : "-") + " ";
    }
  });
  // With a log level the text is split like a query into fields of its own, here a = 1. Without a
  // level, as in the next call, the whole text becomes the stack trace.
  Log::SplunkLog("lost", Log::ErrorType::DLCSystem, "a=1&b", Log::LogLevel::ERROR);
  Log::SplunkLog("lost", Log::ErrorType::GameEngine, "there");
  EXPECT_EQ(told, "DLCSystem 1 - GameEngine - there ");
}

TEST(ShellNames, AStoredSwitchIsOnOffOrUnset) {
  kit::Stage stage;
  using Prefs = forms::PlayerPrefsManager;
  EXPECT_EQ(Prefs::GetBool(Prefs::kMuteMusic), std::nullopt);
  Prefs::SetBool(Prefs::kMuteMusic, false);
  EXPECT_EQ(PlayerPrefsManager::MuteMusic.Value(), false);
  // Setting no value removes the key from the store instead of writing a third state. The store
  // knows the switch by the lower case name checked below.
  Prefs::SetBool(Prefs::kMuteMusic, std::nullopt);
  EXPECT_FALSE(Prefs::Preferences().HasKey("mutemusic"));

  DebugMenu menu;
  // The setting starts as true, so the first call of its command turns it off. The label shows the
  // state after the switch.
  const PlayerPrefsBoolSetting slow("SlowMotion", "Slow", true);
  slow.Draw(menu);
  EXPECT_EQ(menu.Commands().at(0).Call(), "Slow: off");
  EXPECT_FALSE(slow.Value());
  // Removes what the command stored, so that later tests start without it.
  Prefs::Preferences().DeleteKey("SlowMotion");
}

TEST(ShellNames, ThePackagesOfTheServicesAreNullUntilTheyExist) {
  kit::Stage stage;
  EXPECT_FALSE(forms::ClientPackages::Instance());
  EXPECT_FALSE(forms::ClientPackages::Net());
  EXPECT_FALSE(forms::ClientPackages::SplunkLog());
  {
    sdk::InMemoryPreferences preferences;
    // The static names find their packages through this object. The block limits its life, and the
    // null checks above must run before it exists.
    ClientPackages hub({.port = 9}, preferences);
    EXPECT_TRUE(forms::ClientPackages::Net());
    EXPECT_FALSE(forms::ClientPackages::Payments()) << "this player cannot buy anything";
    EXPECT_TRUE(forms::ClientPackages::SplunkLog());
  }
  const auto delay = [](int32_t attempts) {
    sdk::TesselSettings line;
    line.ReconnectionInterval = base::TimeSpan::exactSeconds(5);
    return forms::ClientPackages::TesselReconnectionDelayFunction(line, attempts).totalSeconds();
  };
  // The wait grows by the interval with each attempt: 5 seconds after the first and 15 after the
  // third make 20.
  EXPECT_EQ(delay(1) + delay(3), 20);
  EXPECT_EQ(delay(12), 60);
  // The wait stops growing at a minute. Attempt 12 reaches it exactly, with 12 * 5 = 60, and
  // attempt 500 would otherwise wait 2500 seconds.
  EXPECT_EQ(delay(500), 60);
  LoadingScreenController screen;
  int clicks = 0;
  const base::Subscription hearing = forms::LoadingScreenController::TryAgainClicked(screen, [&] { ++clicks; });
  // Both buttons are raised, but a single click is counted, since the form passes on nothing but
  // the try again button.
  for (const auto type :
       {LoadingScreenController::ButtonType::TryLoadingAnyway, LoadingScreenController::ButtonType::TryAgain})
    screen.ButtonClicked.raise(type);
  EXPECT_EQ(clicks, 1);
}

TEST(ShellNames, AssetsAreFoundInTheirBundles) {
  kit::Stage stage;
  engine::registerAsset<ServerVersionInfo>();
  const base::TempFolder folder;
  engine::writeBundle(folder.file("one"), {{"server.json", R"({"type": "ServerVersionInfo", "Label": "v7"})"}});
  LoadedBundle bundle("one", engine::openBundle(folder.file("one")), "art/");
  // The slash at the end of the given prefix is removed when the bundle is made.
  EXPECT_EQ(bundle.PrefixPath, "art");
  // The asset is asked for without the extension of its file.
  EXPECT_TRUE(bundle.Contains("server"));
  EXPECT_EQ(bundle.LoadAsset<ServerVersionInfo>("server")->Label, "v7");
  // An asset in an opened bundle doesn't become visible to Resources.
  EXPECT_FALSE(Resources::Load("server"));
  JXAssetManager assets(folder.path());
  EXPECT_EQ(forms::JXAssetManager::GetLocaleFiles(assets, "fr_FR"),
            std::vector<std::string>{"Localization/Startup/fr_FR"});
  EXPECT_FALSE(forms::JXAssetManager::OpenLocaleStream(assets, "fr_FR/game.bytes"));
  EXPECT_EQ(forms::QLocAssetLoader::FindResource(assets, "fr").ErrorInfo()->Message,
            "Could not find locale file at: fr.bytes");
  EXPECT_EQ(forms::KilnQLocAssetLoader::FindResource(assets, "fr").ErrorInfo()->Message,
            "Could not find Kiln asset at: fr");
  // The device reports a hyphen and lower case, and the game's code needs an underscore and an
  // upper case region. The old locale is put back right after the check.
  const std::string spoken = std::exchange(engine::deviceFacts().locale, "pt-br");
  EXPECT_EQ(forms::DeviceLocale::GetDeviceLocaleCode(), "pt_BR");
  engine::deviceFacts().locale = spoken;
  bundle.Clean();
  EXPECT_FALSE(bundle.Contains("server"));
}

TEST(ShellNames, ANestedRoutineReportsItsEndOrItsError) {
  kit::Stage stage;
  engine::SceneObject& host = engine::makeObject("Host");
  std::string told;
  struct Steps {
    // Waits a frame before it throws, so the error appears during a later step of the routine and
    // not inside StartCoroutine.
    static engine::Routine inner(bool fails) {
      co_yield engine::NextFrame{};
      if (fails) throw base::BadOperation("no");
    }
    static engine::Routine outer(bool fails, std::string& told) {
      // An error of the inner routine passes through this line, so the text below is not added and
      // the callback of the outer one receives it.
      co_yield inner(fails);
      told += "outer ";
    }
  };
  for (const bool fails : {false, true}) {
    CoroutineExtension::StartCoroutine(host, Steps::outer(fails, told), [&](bool success, std::exception_ptr error) {
      told += success ? "done " : base::messageOf(error);
    });
    // Runs the routine to its end before the next one starts, which keeps the texts in order:
    // "outer done " from the first pass, then "no" from the second.
    stage.frames(3);
  }
  EXPECT_EQ(told, "outer done no");
  using enum ManifestSufficiency;
  EXPECT_EQ(Comparer::Max(NewManifestSufficient, NeitherSufficient), NeitherSufficient);
}

// A tap takes from a grant what has not arrived yet.
TEST(ShellNames, AGrantPaysOnlyWhatTapsHaveLeft) {
  kit::District city({"H#S"}, [](ContentMaker& content) {
    for (const char* id : {"Coin", "Cone"}) content.add<ProtoCityItem>(id);
  });
  Timeline timeline;
  const int32_t shop = kit::District::at(2, 0);
  CityEarnings& earnings = city.sim.Earnings;
  const int32_t coins = city.device.blob().GetInventoryAmount("Coin");
  // Without items there is nothing to schedule, and the result is null.
  EXPECT_FALSE(GrantPayload::Schedule(timeline, earnings, shop, shop, nullptr, {}, 1));
  const auto coming =
      GrantPayload::Schedule(timeline, earnings, shop, shop, nullptr, {{"Coin", 5}, {"Cone", 1}, {"Cone", 2}}, 1);
  EXPECT_THAT(timeline.DebugString(), testing::HasSubstr("GrantPayload"));
  // A tap takes the whole amount of its item, so a second tap gets 0.
  EXPECT_EQ(coming->RobItem("Coin"), 5);
  EXPECT_EQ(coming->RobItem("Coin"), 0);
  // Pays what is left, the three cones, ahead of time. The payload stays on the timeline, so its
  // later action must find nothing more to pay.
  coming->SilentGrant();
  timeline.Update(1);
  coming->TimelineAction();  // nothing is left
  // Has to come before the inventory is read, so that earnings still waiting are included in the
  // amounts.
  earnings.CollectAccumulatedGold();
  EXPECT_EQ(city.device.blob().GetInventoryAmount("Cone"), 3);
  // The five coins went to the caller of RobItem, and the grant must not pay them a second time.
  EXPECT_EQ(city.device.blob().GetInventoryAmount("Coin"), coins);
}

TEST(ShellNames, ObjectsAreFoundByTheirPaths) {
  kit::Stage stage;
  engine::SceneObject& canvas = GameHelper::AddChild(nullptr);
  canvas.rename("Canvas");
  // Set before the child is made, because AddChild gives a new object the layer of its parent.
  canvas.setLayer(5);
  engine::SceneObject& popup = GameHelper::AddChild(&canvas);
  popup.rename("Popup(Clone)");
  EXPECT_EQ(popup.layer(), 5);
  // The trace shows names as they are, with the "(Clone)" that the searches below may leave out.
  EXPECT_EQ(GameHelper::TraceSource(popup.transform()), "/Canvas/Popup(Clone)");
  EXPECT_EQ(GameHelper::FindObjectByName("Popup"), &popup);
  EXPECT_EQ(GameHelper::FindObjectByName("Canvas/Popup"), &popup);
  EXPECT_EQ(GameHelper::FindInChildren(&canvas, "Popup(Clone)"), &popup);
  engine::SceneObject& panel = GameHelper::AddChild(&popup);
  panel.rename("Panel");
  GameHelper::AddChild(&panel).rename("Button");
  EXPECT_TRUE(GameHelper::FindInChildren(&canvas, "Panel/Button")) << "the path may begin anywhere";
  EXPECT_TRUE(GameHelper::IsAncestor(canvas.transform(), popup.transform()));
  popup.transform().setLocalPosition({1, 2, 3});
  GameHelper::SetParentAndReset(&popup, &canvas);
  // The popup already had this parent, so the zero shows that the position is reset even when the
  // parent doesn't change.
  EXPECT_EQ(popup.transform().localPosition(), glm::vec3(0));
  EXPECT_EQ(GameHelper::T("", "key"), " ");
  EXPECT_THROW(GameHelper::T2("a", "b", {base::Any(std::string("one"))}), base::BadArgument);
  // The pitch stops rising with the step: 9 sounds the same as 7.
  EXPECT_FLOAT_EQ(GameHelper::ShiftAudioPitch(9), GameHelper::ShiftAudioPitch(7));
  // An empty function isn't called, and the second argument is returned in its place.
  EXPECT_EQ(GameHelper::Raise(std::function<int()>(), 4), 4);
}

}  // namespace
}  // namespace game
