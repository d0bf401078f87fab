// What a player has agreed to, and what is left after they ask to be forgotten.
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "backend/players/accounts.h"
#include "backend/players/players.h"
#include "base/tasks/clock.h"
#include "engine/device/browser.h"
#include "engine/device/reminders.h"
#include "engine/ui/label.h"
#include "game/account/erased_player.h"
#include "game/account/login_prompts.h"
#include "game/entry/game_component.h"
#include "game/shell/local_player_info.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "game/shell/web_pages.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/compliance/compliance_helper.h"
#include "game/social/compliance/compliance_screens.h"
#include "game/social/compliance/consent.h"
#include "game/social/notifications/phone_reminders.h"
#include "game/social/notifications/push_messages.h"
#include "game/social/support.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/to_do_list.h"
#include "sdk/bootstrap/feature_switches.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/guilds/guilds_client.h"
#include "sdk/services/log/remote_log.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/browser.h"
#include "tests/kit/fetch.h"
#include "tests/kit/game_server/game_calls.h"
#include "tests/kit/start/served.h"

namespace game {
namespace {

// The helpers ask ModelRoot for its instance at each call, so they act on the game that runs at
// that moment. A test that ends its game must therefore read player() beforehand and pass the id
// to markAtServer().
struct Compliance : kit::ServedGame {
  std::string topScreen() const {
    // With no screen open the result is an empty string, so tests can poll it in every frame and
    // compare it without a null check.
    const GameController* screen = ToDoList::Instance().Controller();
    return screen ? screen->Name() : "";
  }
  bool signIn() {
    ClientPackages& packages = *ModelRoot::Instance().ClientPackages;
    // The prompt is replaced by an answer that is ready at once, with name and password joined by
    // a slash. The login flow then needs no dialog. The answer is set at the current
    // ClientPackages, so a test that restarts the game calls signIn() again.
    packages.Prompts().AskNetworkUser = [] { return base::finished(base::OptText("ada/long password")); };
    return wait(packages.Sdk().Authentication()->Flow()->Attach(sdk::AuthenticationMethod::Facebook)).IsSuccessful();
  }
  std::string player() const { return ModelRoot::Instance().LocalPlayerInfo->Pid.Value().ToString(); }
  void markAtServer(const sdk::Pid& owner, GdprState state) {
    // This changes only the save that the backend stores. A running game does not notice before
    // its next pull, and no game has to be running.
    kit::editSave(backend, owner, [&](PlayerBlob& blob) { blob.GDPRFlag.SetValue(static_cast<int32_t>(state)); });
  }
  void mark(GdprState state) {
    markAtServer(sdk::Pid(player()), state);
    // The pull hands the edited flag to the game, so the new state has arrived when mark()
    // returns. Without it, the game would go on with the old state until it asked by itself.
    wait(ModelRoot::Instance().TransactionProcessor->PullAsync());
  }
  // A call to the server that is still running may save the city once more. The game erases it again afterwards.
  void awaitErasing() {
    // The running call is waited for first, since it may write files again; the frames after it
    // give the game time to erase those as well.
    wait(ModelRoot::Instance().TransactionProcessor->GetSuspendStateAsync());
    game.stage.frames(100);
  }
  void forgetPlayer() {
    // Unlike mark(), this does not pull. The game has to find out for itself, which is what its
    // callers test.
    backend.loop().call([&] { backend.forgetPlayer(player()); });
  }
};

// One game goes through both sides of the consent: first the test looks at what has arrived at the
// backend while the terms are still open, then it accepts them and expects the same channels to
// fill.
TEST_F(Compliance, NothingIsReportedAboutAPlayerBeforeConsent) {
  game.acceptedTerms = false;
  PushMessages::SetWanted();  // by an earlier player of this device
  game.play();
  // Waiting for the login as well gives the empty lists below their meaning: the game could
  // already talk to the services and still stays silent.
  game.run(
      [&] { return ModelRoot::Instance().ClientPackages->LoggedIn.Value() && topScreen() == "TermsOfServiceDialog"; });
  sdk::ZarediVireve& sdk = ModelRoot::Instance().ClientPackages->Sdk();
  const auto fail = [&] {  // and waits until the services have received it
    // The count is taken before the message is written, so back() cannot return a line of an
    // earlier call.
    const size_t before = backend.received("loggingDevices").size();
    sdk.Log()->Appender().WriteMessage({.Level = sdk::LogLevel::Error, .Name = "Test", .Message = "It has failed."});
    game.run([&] { return backend.received("loggingDevices").size() > before; });
    return backend.received("loggingDevices").back();
  };
  // Errors are sent even without consent, but they must not tell which device they come from.
  EXPECT_TRUE(fail()["DeviceId"].isNull());
  // Going from false to true announces a login once more, so whatever reacts to it gets a chance
  // to report something too early.
  for (const bool isLoggedIn : {false, true}) ModelRoot::Instance().ClientPackages->LoggedIn.SetValue(isLoggedIn);
  ModelRoot::Instance().BackButtonStack->OnBackButton();
  // That nothing was sent can be checked only after events have had time to leave, hence the many
  // frames.
  game.stage.frames(2000);
  EXPECT_TRUE(backend.received("tracking").empty());
  // Log lines may have arrived by now, but none of them may carry a metric.
  for (const base::Value& line : backend.received("logs")) EXPECT_TRUE(line["metric"].isNull());
  EXPECT_TRUE(backend.received("identity").back()["adv_metadata"].isNull());
  EXPECT_TRUE(backend.received("contacts").empty());
  EXPECT_EQ(topScreen(), "TermsOfServiceDialog") << "the back key must not close the terms";
  const auto phone = engine::emulateReminders(PhoneReminders::ClassName);
  // The game plans its reminders when it is paused, so the list is read during the pause.
  // Afterwards the game is resumed, or the following waits would run with a paused game.
  const auto remindsAnAbsentPlayer = [&] {
    game.stage.app->setPaused(true);
    const bool isPlanned = !phone->planned().empty();
    game.stage.app->setPaused(false);
    return isPlanned;
  };
  EXPECT_FALSE(remindsAnAbsentPlayer());

  EXPECT_TRUE(wait(AcceptTerms(*ModelRoot::Instance().TransactionProcessor)));
  EXPECT_TRUE(remindsAnAbsentPlayer());
  game.run([&] { return !backend.received("contacts").empty(); });
  EXPECT_FALSE(fail()["DeviceId"].isNull());
  // The earlier identity request was sent without the metadata. A new login causes another one,
  // and back() is then the request made after the consent.
  EXPECT_TRUE(wait(sdk.Authentication()->Flow()->LoginNew(false)).IsSuccessful());
  EXPECT_FALSE(backend.received("identity").back()["adv_metadata"].isNull());
  // The acceptance itself is among the events that are reported, so the test waits for that one
  // and not for just any event.
  game.run([&] {
    const auto events = backend.received("tracking");
    return std::ranges::any_of(
        events, [](const base::Value& event) { return event["phylum"] == base::Value("terms_of_service"); });
  });
}

// The deletion is checked in three stages: while the game still runs, on the disk after it has
// ended, and in two further starts that must bring a new city and then keep it.
TEST_F(Compliance, AForgottenPlayerLeavesNothingOnTheDevice) {
  game.play();
  const ModelRoot& root = ModelRoot::Instance();
  game.run([&] { return root.ClientPackages->LoggedIn.Value(); });
  // mark() edits the save at the server, so the city is brought there first.
  wait(root.TransactionProcessor->SynchronizeAsync());
  const std::string before = player();
  PlayerPrefsManager::PreferredName.Set("Ada");
  const auto phone = engine::emulateReminders(PhoneReminders::ClassName);
  // Read as Unix seconds, this date lies in the year 2096, so the reminder cannot become due
  // during the test and vanish from the list for that reason.
  PhoneReminders::QueueNotification({.firedateunixts = "4000000000", .alertBody = "Your city has earned coins"});
  EXPECT_FALSE(phone->planned().empty());
  mark(GdprState::Delete);
  game.run([&] { return topScreen() == "GDPRDialog"; });
  awaitErasing();
  // Events up to this point are allowed. The count is the base for the comparison below, which
  // must find no further ones.
  const size_t eventCount = backend.received("tracking").size();
  EXPECT_TRUE(phone->planned().empty());
  // A pause makes the game plan reminders for a player who has agreed; for an erased one it must
  // leave the list empty.
  game.stage.app->setPaused(true);
  EXPECT_TRUE(phone->planned().empty());
  game.stage.app->setPaused(false);
  // Even a renewed consent must not start the tracking again once the player is erased.
  root.ClientPackages->SetAgreedToTracking(true);
  game.stage.frames(2000);
  EXPECT_EQ(backend.received("tracking").size(), eventCount);
  EXPECT_FALSE(base::fileExists(game.player.file("PlayerBlob.json")));
  EXPECT_FALSE(base::fileExists(game.player.file("account.key")));
  EXPECT_EQ(PlayerPrefsManager::PreferredName.Value(), "");

  game.end();
  // This is the second half of the deletion, run when the game no longer writes to the folder.
  FinishErasing(game.player.path());
  // The prefix also admits files whose names continue after preferences.json. Everything else in
  // the folder must be one of the two other names.
  EXPECT_THAT(base::listFiles(game.player.path()),
              testing::Each(testing::AnyOf("accounts.json", "lock", testing::StartsWith("preferences.json"))));
  // A subset may lack either folder or both, so the test does not depend on whether the game
  // created them.
  EXPECT_THAT(base::listFolders(game.player.path()), testing::IsSubsetOf({"DLC", "services"}));
  game.play();
  // The instance is fetched again, since root was taken from the game that has ended.
  game.run([&] { return ModelRoot::Instance().ClientPackages->LoggedIn.Value(); });
  EXPECT_NE(player(), before);
  EXPECT_TRUE(ModelRoot::Instance().IsFirstLoad);

  // If a mark of the deletion were left over, this start would erase the city of the previous one
  // and count as a first load again.
  game.play();
  EXPECT_FALSE(ModelRoot::Instance().IsFirstLoad) << "the new city is deleted, too";
}

TEST_F(Compliance, ACityThatIsDeletedInTheBrowserEndsWhileItIsLookedAt) {
  const ModelRoot& root = logIn();
  wait(root.TransactionProcessor->SynchronizeAsync());
  const kit::Browser browser;
  // The clock starts at the real time and then moves only by hand, so the game's waiting time
  // passes with the checks below and not in real seconds. It is in use before the page is opened,
  // so that the opening and the later questions to the server go by the same clock.
  const auto clock = std::make_shared<base::ManualClock>(base::utcNow());
  const base::Hold usesClock = base::useClock(clock);
  wait(root.ComplianceHelper->OpenPortalUrl());
  forgetPlayer();
  game.run([&] {
    // Each check adds 0.05 seconds, so 100 checks make five seconds.
    clock->advance(0.05);  // after some seconds, the game asks the server
    return topScreen() == "GDPRDialog";
  });
}

TEST_F(Compliance, ADeletedPlayerWhoAsksForTheDataIsToldOfTheDeletion) {
  const ModelRoot& root = logIn();
  wait(root.TransactionProcessor->SynchronizeAsync());
  forgetPlayer();
  // The count of -1 keeps the fault in place without an end. The dialog can then come only from
  // the answer to the request for the page.
  backend.fault("game", "503", -1);  // else the next request for the save would report it, too
  const auto openTask = root.ComplianceHelper->OpenPortalUrl();
  game.run([&] { return topScreen() == "GDPRDialog"; });
}

// Off in this game; if switched on, events are sent from the first tap on.
TEST_F(Compliance, TypedEventsAreSentFromTheFirstTapIfSwitchedOn) {
  sdk::FeaturesEnabledSwitch::Current().QTrackEnabled = true;
  // The switch is shared by the whole process. The hold turns it off again even if an assertion
  // ends the test early.
  const base::Hold off([] { sdk::FeaturesEnabledSwitch::Current().QTrackEnabled = false; });
  game.acceptedTerms = false;
  const ModelRoot& root = logIn();
  game.run([&] { return topScreen() == "TermsOfServiceDialog"; });
  // The button is pressed here instead of calling AcceptTerms(), because the events to be checked
  // begin with the player's own tap.
  game.press("Agree");
  const auto guilds = root.ClientPackages->Sdk().Guilds()->Service();
  const sdk::Pid founder = root.LocalPlayerInfo->Pid.Value();
  ASSERT_TRUE(wait(guilds->GuildCreate({.CreatorPlayerId = founder, .Name = "Bridge Club"})).IsSuccessful());
  // For each name the test waits for exactly one event, such as install.player_auth.1.0.0 for the
  // first. An event that was sent twice makes the count 2 and the wait cannot succeed.
  for (const char* name : {"install.player_auth", "count.terms_of_service", "count.guilds_guild_create"}) {
    game.run([&] {
      const auto events = backend.received("tracking");
      return std::ranges::count_if(events, [&](const base::Value& event) {
               return event["qtrackEvent"] == base::Value(std::string(name) + ".1.0.0");
             }) == 1;
    });
  }
}

// The dialog of a suspended player appears above any question. The message must appear above it.
TEST_F(Compliance, ThePlayerIsToldIfTheDataPageDoesNotOpen) {
  const ModelRoot& root = logIn();
  // The question stays unanswered for the whole test, so each later screen has to find its place
  // above it.
  const auto question = AskToConfirm(AuthQuestion::SwitchAccount);
  game.run([&] { return topScreen() == "AuthConfirm"; });
  mark(GdprState::Suspend);
  game.run([&] { return topScreen() == "GDPRDialog"; });
  // Raising the event by hand has the effect of an address that could not be opened.
  engine::addressFailed().raise("http://help");  // there is no browser
  game.run([&] { return topScreen() == "GenericDialog"; });
  // The back key closes only the message. The dialog of the suspension lies below it and must be
  // on top again.
  ToDoList::Instance().Controller()->OnBackButton();
  game.run([&] { return topScreen() == "GDPRDialog"; });
  const auto captcha = AskCaptcha("");  // without it, the login could never tell that the suspension is over
  game.run([&] { return topScreen() != "GDPRDialog"; });
  ToDoList::Instance().Controller()->OnBackButton();
  game.run([&] { return topScreen() == "GDPRDialog"; });
  backend.fault("compliance", "503");
  const auto openTask = root.ComplianceHelper->OpenPortalUrl();
  // The task has to end, too: a failed request must not leave the caller waiting behind the
  // message.
  game.run([&] { return openTask.ended() && topScreen() == "GenericDialog"; });
}

// The dialog of a pending deletion is still open when the account is deleted.
TEST_F(Compliance, AnOpenDialogFollowsTheStateOfTheAccount) {
  const ModelRoot& root = logIn();
  // Both states use a screen with the same name, so only the translated title tells which one is
  // shown. The title may be missing for a moment while the dialog is built; that counts as not
  // shown yet.
  const auto showsTitle = [&](const char* key) {
    if (topScreen() != "GDPRDialog") return false;
    const auto title = root.UIContext->DialogRoot->find("Title");
    return title && title->get<engine::Label>()->text() == T("Dialogs", key);
  };
  // This reads the widget directly, so it is meant for use after showsTitle() has held.
  const auto isOffered = [&](const char* widget) { return root.UIContext->DialogRoot->find(widget)->active(); };
  mark(GdprState::PendingDeletion);
  game.run([&] { return showsTitle("GDPR_PendingDeletion_Title"); });
  EXPECT_TRUE(isOffered("Check") && isOffered("Help"));
  // The address is put together from the game's setting and then really fetched, so the test also
  // notices a setting that leads to a page without the matching answer.
  const std::string help = WebPages::FullAddress(root.ProtoDB->SettingAsText("CustomerServiceURL").value_or(""));
  EXPECT_THAT(kit::fetch({.url = help}).text, testing::HasSubstr("My city is gone!"));
  // The state changes while the first dialog is still open, so the title and the buttons have to
  // follow it.
  mark(GdprState::Delete);
  game.run([&] { return showsTitle("GDPR_Deleted_Title"); });
  EXPECT_FALSE(isOffered("Check") || isOffered("Help")) << "there is no page about a deleted account";
  // The deletion has begun by now, so the test lets it finish before the fixture is taken down.
  awaitErasing();
}

TEST_F(Compliance, ASuspensionEndsOnceItIsLifted) {
  logIn();
  mark(GdprState::Suspend);
  game.run([&] { return topScreen() == "GDPRDialog"; });
  ShowDataProtectionError();  // above it
  game.run([&] { return topScreen() == "GenericDialog"; });
  mark(GdprState::Clear);
  // The message may still lie on top, so the test searches the whole list. Looking at the top
  // screen would miss a dialog left below.
  EXPECT_FALSE(ToDoList::Instance().Contains("GDPRDialog"));
  const auto isBlocked = [] { return GameComponent::Instance()->DLCStartupBlocked.Value(); };
  // The suspension is lifted while the game is closed. If the server answers, the start learns of
  // it and goes through; if the server is down, the start knows only the suspended save on the
  // device and stays blocked.
  for (const bool isServerDown : {false, true}) {
    mark(GdprState::Suspend);
    // The id is copied before the game ends, because player() reads it from the running game.
    const sdk::Pid ada(player());
    game.end();
    markAtServer(ada, GdprState::Clear);
    if (isServerDown) backend.fault("game", "503", -1);
    game.begin();
    // Early in the start there is no GameComponent yet. After that the start ends in one of two
    // ways, blocked or complete, and the wait accepts both so that the check below can tell them
    // apart.
    game.run([&] {
      return GameComponent::Instance() && (isBlocked() || GameComponent::Instance()->DLCStartupComplete.Value());
    });
    EXPECT_EQ(isBlocked(), isServerDown);
    if (!isServerDown) continue;
    // A count of 0 takes back the endless fault that was set above.
    backend.fault("game", "503", 0);
    // The restart is announced before the pull, since the pull is what finds the suspension lifted
    // and causes it. The pull itself is not waited for; waitForCity() covers the restart that
    // follows.
    game.expectRestart();
    ModelRoot::Instance().TransactionProcessor->PullAsync();
    game.waitForCity();
    EXPECT_FALSE(isBlocked());
  }
  game.run([&] { return topScreen() != "GDPRDialog"; });
}

TEST_F(Compliance, WithoutABrowserThePlayerIsToldTheAddresses) {
  const ModelRoot& root = logIn();
  // The value is copied into a string, since setenv() may invalidate the pointer that getenv()
  // returned. With the path set to the root folder, no program to open a page can be found.
  const std::string path = std::getenv("PATH");
  ::setenv("PATH", "/", 1);
  // The environment belongs to the whole process, so later tests need the old path back.
  const base::Hold cleanup([&] { ::setenv("PATH", path.c_str(), 1); });
  std::vector<std::string> pages;
  const base::Subscription subscription =
      engine::addressFailed().on([&](const std::string& page) { pages.push_back(page); });
  ShowSupport();
  game.run([&] { return pages.size() == 1; });
  const auto openTask = root.ComplianceHelper->OpenPortalUrl();
  game.run([&] { return pages.size() == 2; });
  // The backend has one address for browsers and another that the game itself uses. The player
  // must be told the first one.
  for (const std::string& page : pages)
    EXPECT_TRUE(page.starts_with(backend.address().browserUrl()) && !page.starts_with(backend.url())) << page;
}

// Players ask for it on their page, which only the pin opens.
TEST_F(Compliance, TheServicesForgetAPlayerWhoAsksForIt) {
  game.play();
  const ModelRoot& root = ModelRoot::Instance();
  game.run([&] { return root.ClientPackages->LoggedIn.Value(); });
  // The login has to belong to this player first, or the checks that it is free again after the
  // deletion would prove nothing.
  ASSERT_TRUE(signIn());
  wait(root.TransactionProcessor->SynchronizeAsync());
  const sdk::Pid ada = root.LocalPlayerInfo->Pid.Value();
  const std::string path = "compliance/v1/apps/1/players/" + ada.ToString() + "/pin";
  const auto result =
      wait(root.ClientPackages->Client()->RequestJson(path, sdk::WebMethod::Post, base::Value::map({})));
  // DecodePin() gives nothing for an answer about another app or player. The request below then
  // carries an empty pin, and the check of its status fails.
  const auto pin = ComplianceHelper::DecodePin(result.Response->Text, "1", ada.Value());
  // This request is built without the game's client, as a browser would send it, so the pin is all
  // that identifies the player.
  base::HttpRequest deletion({.method = "POST", .url = backend.url() + "portal?pin=" + pin.value_or("")});
  deletion.send();
  game.run([&] { return deletion.isDone(); });
  EXPECT_EQ(deletion.status(), 200);

  // The checks run on the backend's own loop, where its stores are used.
  backend.loop().call([&] {
    const auto& players = *backend.find<backend::Players>();
    const std::string folder = base::joinPath(players.folder(), ada.ToString());
    for (const std::string& name : base::listFiles(folder))
      EXPECT_TRUE(name == "save.bin" || name == "save.bin.twin" || name == "had_save" || name == "forgotten") << name;
    // A save may still exist, but it must no longer contain a first city.
    EXPECT_THAT(*players.readSave(ada).BlobText, testing::Not(testing::HasSubstr("\"Cities\":{\"0\"")));
    EXPECT_EQ(backend.find<backend::Accounts>()->loginOf(ada), nullptr);
  });
  // The running game still sends what the player did meanwhile; then it learns of the request.
  const std::string content = game.player.file("DLC/bundle");  // which the game may be reading
  base::makeFolder(game.player.file("DLC"));
  base::writeFile(content, "");
  // Both calls reach the server after the deletion. They must not bring the player back, and the
  // answers lead the game to the dialog.
  wait(AcceptTerms(*root.TransactionProcessor));
  wait(root.TransactionProcessor->SynchronizeAsync());
  game.run([&] { return topScreen() == "GDPRDialog"; });
  awaitErasing();
  EXPECT_FALSE(base::fileExists(game.player.file("PlayerBlob.json")));
  // Downloaded content does not belong to the player, so erasing leaves it in place.
  EXPECT_TRUE(base::fileExists(content));

  game.play();  // the same login can start a new account
  const ModelRoot& next = ModelRoot::Instance();
  game.run([&] { return next.ClientPackages->LoggedIn.Value(); });
  EXPECT_NE(player(), ada.ToString());
  // This works only if the deletion has freed the login from the old player.
  EXPECT_TRUE(signIn());
}

TEST_F(Compliance, ASuspensionAppliesEvenIfTheNetworkSeemsDown) {
  game.play();
  ModelRoot& root = ModelRoot::Instance();
  game.run([&] { return root.ClientPackages->LoggedIn.Value(); });
  wait(root.TransactionProcessor->SynchronizeAsync());  // a first pull after this would remove the mark
  const auto& network = root.ClientPackages->Sdk().Net()->NetStatus();
  network->SetIsOnline(false);
  // The flag is changed in the local save, because a pull could not fetch it while the network is
  // off. The dialog waits until the network is back.
  root.LocalPlayerInfo->Blob.GDPRFlag.SetValue(static_cast<int32_t>(GdprState::Suspend));
  EXPECT_NE(topScreen(), "GDPRDialog");
  network->SetIsOnline(true);
  game.run([&] { return topScreen() == "GDPRDialog"; });
  network->SetIsOnline(false);
  root.LocalPlayerInfo->Blob.GDPRFlag.SetValue(0);  // as in the empty save of a start without a connection
  // A flag of 0 that turns up while offline does not count as the end of the suspension, so the
  // check still returns true.
  EXPECT_TRUE(root.ComplianceHelper->CheckGDPRFlag());
}

// The game may be killed while it deletes; then the next start must go on.
TEST(ErasedPlayer, StaysMarkedUntilAllIsDeleted) {
  // Each message logged during a deletion is used as a moment to look at the disk. The appender
  // notes whether the mark exists right then, which shows the state in the middle of the work and
  // not just after it.
  struct Watcher : sdk::AppenderBase {
    void WriteMessage(const sdk::LogMessage&) override { isMarked.push_back(base::fileExists(mark)); }
    std::string mark;
    std::vector<bool> isMarked;
  };
  const base::TempFolder folder;
  base::writeFile(folder.file("accounts.json"), "damaged");  // each deletion reads and logs it
  const auto watcher = std::make_shared<Watcher>();
  watcher->mark = folder.file("erased");
  // The log configuration is global. The hold keeps the current one and puts it back when the test
  // ends.
  const base::Hold before([config = sdk::Config::Current()] { sdk::Config::SetCurrent(config); });
  sdk::Config::RegisterAppender("watcher", watcher);
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>(std::vector<sdk::Config::Rule>{
      std::make_shared<sdk::Config::LogConfig>(true, sdk::LogLevel::Error, ".*", std::set<std::string>{"watcher"})}));
  ErasePlayer(folder.path(), sdk::Pid(7));
  FinishErasing(folder.path());
  // Both calls log one error about the damaged file, so there are two entries, and the mark must
  // have existed at both moments. It goes only as the last step.
  EXPECT_EQ(watcher->isMarked, std::vector<bool>(2, true));
  EXPECT_FALSE(base::fileExists(watcher->mark));
}

// Players may have chosen a folder with other files, even their home folder.
TEST(ErasedPlayer, TakesNoOtherFilesAlong) {
  const base::TempFolder folder;
  // Many of these resemble files of the game: a save in a foreign folder, a strange file in a
  // folder of the game, or a replaced city that has an installation file and so belongs to another
  // account.
  const std::vector<std::string> others = {"letter.txt",
                                           "photos/PlayerBlob.json",
                                           "replaced/tax.pdf",
                                           "replaced-2/installation",  // another account's city
                                           "replaced-2/PlayerBlob.json",
                                           "socialimages/cat.jpg",
                                           "shared/list.txt",
                                           "trackCallsHigh/song.ogg",
                                           "IAP/notes",
                                           "logService/logCalls/diary",
                                           "services/accounts",
                                           "DLC/manifest.zip",
                                           "lock"};
  // These must go, including copies with endings such as .temp or .twin.damaged and folders with a
  // number. replaced-3 has no installation file, unlike replaced-2 above, so its content is
  // deleted.
  const std::vector<std::string> own = {"PlayerBlob.json",
                                        "PlayerBlob.json.temp",
                                        "Flushed.bin",
                                        "account.key.twin.damaged",
                                        "preferences.json",
                                        "replaced/account.key",
                                        "replaced.old/Seal.bin",
                                        "replaced-3/Seal.bin",
                                        "leaving/Variants.bin",
                                        "socialimages/09AF13C200400040",
                                        "trackCallsHigh/trackCalls/TrackCalls12.txt.2.old",
                                        "trackCallsNormal/trackCalls.safe",
                                        "logService/queuedCalls/logCalls/LogCalls0.txt"};
  // This can be called again after a deletion: it creates missing folders and writes each file
  // anew.
  const auto fill = [&] {
    for (const auto* names : {&others, &own}) {
      for (const std::string& name : *names) {
        base::makeFolder(std::string(base::folderOf(folder.file(name))));
        base::writeFile(folder.file(name), "");
      }
    }
  };
  // The foreign files must exist in any case; the game's own exist exactly if andOwn is true.
  const auto expectOthers = [&](bool andOwn) {
    for (const std::string& name : others) EXPECT_TRUE(base::fileExists(folder.file(name))) << name;
    for (const std::string& name : own) EXPECT_EQ(base::fileExists(folder.file(name)), andOwn) << name;
  };
  fill();
  ErasePlayer(folder.path(), sdk::Pid(7));
  expectOthers(false);
  // This folder held nothing but a file of the game, so it must go along with it.
  EXPECT_FALSE(base::folderExists(folder.file("leaving")));
  fill();  // by the game, which was still running
  FinishErasing(folder.path());
  expectOthers(false);

  fill();
  // Here the player has a file with the very name of the mark. Its content shows that it is none,
  // so FinishErasing() must not delete anything, not even the game's own files.
  base::writeFile(folder.file("erased"), "bread\nmilk\n");
  FinishErasing(folder.path());
  expectOthers(true);
  // Starting a deletion must not overwrite the player's file with a mark either.
  ErasePlayer(folder.path(), sdk::Pid(7));
  EXPECT_EQ(base::readFile(folder.file("erased")), "bread\nmilk\n");
}

TEST(ComplianceHelper, TakesOnlyThePinOfItsOwnPlayer) {
  const auto pin = [](const char* answer) { return ComplianceHelper::DecodePin(base::OptText(answer), "1", 7); };
  // The ids are accepted as a number or as text: here the app is the number 1 and the player the
  // text 7.
  EXPECT_EQ(pin(R"({"data":{"app_id":1,"player_id":"7","pin":"ab"}})"), "ab");
  // Each answer has one flaw: no text, a list, app 2, player 8, an empty pin, and an error next to
  // data that would otherwise fit.
  for (const char* other :
       {"", "[]", R"({"data":{"app_id":"2","player_id":7,"pin":"ab"}})",
        R"({"data":{"app_id":"1","player_id":8,"pin":"ab"}})", R"({"data":{"app_id":"1","player_id":7,"pin":""}})",
        R"({"error_data":{"code":1},"data":{"app_id":"1","player_id":7,"pin":"ab"}})"})
    EXPECT_FALSE(pin(other)) << other;
}

}  // namespace
}  // namespace game
