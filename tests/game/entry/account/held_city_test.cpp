// Which city a player has. Whatever happens to the key of the account, here or at the services, players get back their
// own city, and no stranger takes it over.
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "backend/players/accounts.h"
#include "backend/players/players.h"
#include "backend/services/table.h"
#include "base/data/per_run.h"
#include "engine/device/preferences.h"
#include "engine/ui/widgets/button.h"
#include "game/account/city_account.h"
#include "game/account/client_packages.h"
#include "game/account/login_prompts.h"
#include "game/entry/game_component.h"
#include "game/entry/loading_screen_controller.h"
#include "game/shell/local_player_info.h"
#include "game/social/accounts/accounts.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/to_do_list.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/device/kiln_preferences.h"
#include "sdk/services/authentication/authentication_package.h"
#include "tests/kit/game_server/game_calls.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/start/start.h"

namespace game {
namespace {

// Runs the game against a backend in the same process and checks which player and city it ends up
// with. The temporary folder holds one subfolder per device and one per set of services, so
// starting the same name again is a restart with the files that were left. A test calls serve()
// first, since start() needs the backend's address, and then agree() before it compares both
// sides. Cities are recognised by their salt, players by their Pid. Faults set at the backend,
// damaged files and late answers then disturb a login or a start.
class HeldCity : public testing::Test {
 protected:
  // Members are destroyed in reverse order, so the backend and the folder would go before the
  // device. Stopping here ends the game while both still exist.
  ~HeldCity() override { stop(); }

  // The name selects the folder of the services. With "other" instead of "services" they begin
  // without the accounts and saves that the test has made so far.
  void serve(const std::string& services) {
    backend.reset();
    backend.emplace(
        backend::Options{.folder = folder.file(services), .definitions = kit::shippedDefinitions(), .restored = true},
        backend::allServices());
  }
  // The name stands for a device rather than a person: after a change of player, start("ada")
  // opens Ben's city on Ada's device. The preferences must be opened before the game begins to
  // play, because it reads them from there.
  void start(const std::string& player) {
    stop();
    engine::openPreferences(folder.file(player + "/preferences.json"));
    device.locations.player = folder.file(player);
    device.locations.services = backend->address();
    game = &device.play();
  }
  // Clears the pointer before the game that it points into ends, and leaves the player's
  // preferences. Tests call this before they change files, so that the running game cannot write
  // over them.
  void stop() {
    game = nullptr;
    device.end();
    engine::openPreferences({});
  }
  // Returns once the player is logged in and no transaction waits to be sent. One synchronisation
  // may not be enough, as the game can add transactions meanwhile, so it repeats until the batcher
  // is empty, and checks the limit after a round that left something.
  void agree(kit::Place place = kit::Place::current()) {
    device.run([&] { return game->ClientPackages->LoggedIn.Value(); }, place);
    for (const kit::WaitLimit limit(place);; limit.check()) {
      const auto syncing = game->TransactionProcessor->SynchronizeAsync();
      device.run([&] { return syncing.ended(); }, place);
      if (!game->TransactionProcessor->Batcher.GetFirstTransaction()) return;
    }
  }
  // Changes the save at the services behind the game's back: the device learns of the item only if
  // it takes over their version. The work runs on the backend's loop, where the saves are written.
  void discoverAtServices(const char* item) {
    const sdk::Pid player = game->ClientPackages->Pid.Value();
    backend->loop().call([&] {
      auto& players = *backend->find<backend::Players>();
      backend::StoredSave save = players.readSave(player);
      PlayerBlob blob(player, game->ProtoDB, nullptr);
      blob.Deserialize(save.BlobText);
      blob.DiscoveredIds.Add(item);
      save.BlobText = blob.Serialize();
      players.writeSave(player, save);
    });
  }
  // Reads the city that the services have stored, whatever the device shows. The blob lives
  // outside the lambda and is filled on the backend's loop; call() has to be over before the salt
  // is read.
  int32_t saltAtServices() {
    PlayerBlob blob(game->ClientPackages->Pid.Value(), game->ProtoDB, nullptr);
    backend->loop().call([&] {
      blob.Deserialize(backend->find<backend::Players>()->readSave(game->ClientPackages->Pid.Value()).BlobText);
    });
    return blob.Cities["0"]->Salt;
  }
  // Stands in for the login dialog with an answer that is ready at once, in the form of user,
  // slash, password.
  static base::Task<base::OptText> asBen() { return base::finished(base::OptText("ben/long password")); }
  sdk::AuthenticationFlow& flow() { return *game->ClientPackages->Sdk().Authentication()->Flow(); }
  // Needs serve() first, and leaves Ben's game running until the next start() or stop(). The Pid
  // is read after the login has been attached.
  sdk::Pid beginAsBen() {  // on his own device; his login leads to his account from others
    start("ben");
    agree();
    game->ClientPackages->Prompts().AskNetworkUser = asBen;
    const auto attaching = flow().Attach(sdk::AuthenticationMethod::Facebook);
    device.run([&] { return attaching.ended(); });
    EXPECT_TRUE(attaching.value().IsSuccessful()) << attaching.value().ToString();
    return game->ClientPackages->Pid.Value();
  }
  // Performs the login inside a hard synchronisation, so that the change of player and the loading
  // of his city are one operation. It presses no button and expects no restart, unlike
  // connectAsBen().
  HardSyncResultType changeToBen() {
    game->ClientPackages->Prompts().AskNetworkUser = asBen;
    const auto hardSync = game->TransactionProcessor->HardSynchronizeAsync([&]() -> base::Task<> {
      const auto logging = flow().Login(sdk::AuthenticationMethod::Facebook, false);
      co_await logging;
    });
    device.run([&] { return hardSync.ended(); });
    return hardSync.value().ResultType;
  }
  void connectAsBen(bool expectsRestart = false) {  // and confirms that she wants his city
    // Has to be announced before the connection begins, since the restart can follow as soon as
    // the player agrees.
    if (expectsRestart) device.expectRestart();
    bool hasLeft = false;
    const base::Subscription subscription =
        game->ClientPackages->Login().StartOverRequested.on([&] { hasLeft = true; });
    const auto connection = Accounts::Current()->Connect(sdk::AuthenticationMethod::Facebook,
                                                         sdk::TrackAuthenticationPromptSource::SettingsPage);
    // The question can appear in any frame, so the button is tried again and again. If a restart
    // is expected, the end of the connection is not enough and only the request to start over ends
    // the wait; otherwise either will do.
    device.run([&] {
      if (hasLeft || (!expectsRestart && connection.ended())) return true;
      press("Yes");
      return hasLeft;
    });
  }
  // Looks at the last dialog alone, the one on top. Without a dialog or such a button nothing
  // happens, which lets callers try it in every frame.
  void press(std::string_view name) {  // if there is such a button
    const auto dialogs = game->UIContext->DialogRoot->children();
    engine::SceneObject* button = dialogs.empty() ? nullptr : dialogs.back()->find(name);
    if (button && button->get<engine::Button>()) engine::callAll(button->get<engine::Button>()->tapped);
  }
  // The count of 1 means that one login uses up the challenge. A test that needs a second question
  // must call this again, and a count of 0 withdraws it.
  void askForProof() {
    const base::Value option = base::Value::map({{"email_authcode", base::Value::map({{"id", "a@b"}, {"label", ""}})}});
    backend->fault("identity", "securityChallenge", 1, base::Value::map({{"security_challenge_options", option}}));
  }
  // First waits until the old game is gone or has begun to load again. Without this step,
  // waitForCity() could find the city from before the restart. The pointer is then renewed, as the
  // old one no longer points to a living game.
  void awaitRestart() {
    device.run([] { return !GameComponent::Instance() || !GameComponent::Instance()->DLCStartupComplete.Value(); });
    game = &device.waitForCity();
  }
  // Spoils Ada's files with the city, but leaves the key and the list of accounts, so she can
  // still log in. The game must not be running.
  void damage() {
    for (const std::string& name : base::listFiles(folder.file("ada")))
      if (name.ends_with("Blob.json") || name.ends_with(".bin")) base::writeFile(file(name.c_str()), "damaged");
  }
  // Null as soon as no loading screen exists, so callers that cannot be sure use
  // asksWhetherToWait(), which checks this.
  LoadingScreenController* screen() { return device.stage.app->world().first<LoadingScreenController>(); }
  bool asksWhetherToWait() { return screen() && screen()->TryLoadingAnywayButton->object().active(); }
  int32_t city() { return game->LocalPlayerInfo->Blob.Cities["0"]->Salt; }
  struct CityOwner {
    sdk::Pid player;
    int32_t salt;
  };
  // Ada plays. She can log in as Ben, but his account is closed.
  CityOwner adaBesideForgottenBen() {
    serve("services");
    const sdk::Pid ben = beginAsBen();
    start("ada");
    agree();
    // Done after start("ada") has ended Ben's game, which could otherwise send its own save over
    // this one.
    kit::editSave(*backend, ben, [](PlayerBlob& blob) { blob.GDPRFlag.SetValue(3); });
    return {game->ClientPackages->Pid.Value(), city()};
  }
  CityOwner adaAlone() {
    serve("services");
    start("ada");
    agree();
    return {game->ClientPackages->Pid.Value(), city()};
  }
  // Synchronises first, so that a wrong change that was still on its way would show. A file under
  // "replaced" would mean that the city had been exchanged, even if it came back later.
  void expectUntouched(const CityOwner& ada) {
    agree();
    EXPECT_TRUE(game->ClientPackages->Pid.Value() == ada.player);
    EXPECT_EQ(city(), ada.salt);
    EXPECT_FALSE(Accounts::Current()->IsWorking());
    EXPECT_FALSE(base::fileExists(file("replaced/PlayerBlob.json")));
  }
  std::string file(const char* name) { return folder.file(std::string("ada/") + name); }

  kit::Start device;
  base::TempFolder folder;
  std::optional<backend::Backend> backend;
  // Points into the running game and is null between stop() and the next start. After a restart it
  // has to be set anew.
  ModelRoot* game = nullptr;
};

// Ben plays first so that his files exist for the second case. The losses follow one another on
// the same device, so each also meets what the recovery from the last one has written.
TEST_F(HeldCity, IsFoundAgainWhereverTheKeyWasLost) {
  serve("services");
  start("ben");
  agree();
  start("ada");
  agree();
  const sdk::Pid ada = game->ClientPackages->Pid.Value();
  const int32_t salt = city();
  // Every case spares something. The first, second and fourth leave account.key, the third leaves
  // the preferences. The twins go together with their files, or the game could simply read the
  // copy.
  const std::function<void()> losses[] = {
      [&] {
        for (const char* name : {"preferences.json", "preferences.json.twin"}) base::removeFile(file(name));
      },
      [&] {
        // Not a loss but a mix-up: the preferences and accounts are Ben's while the key is still
        // Ada's. The game must not follow them into his account.
        for (const char* name : {"preferences.json", "preferences.json.twin", "accounts.json"})
          base::writeFile(file(name), base::readFile(folder.file(std::string("ben/") + name)));
      },
      [&] {
        for (const char* name : {"account.key", "account.key.twin", "accounts.json"}) base::writeFile(file(name), "");
      },
      [&] {
        for (const char* name : {"preferences.json", "preferences.json.twin", "accounts.json"})
          base::writeFile(file(name), "");
      }};
  for (const auto& lose : losses) {
    stop();
    lose();
    start("ada");
    agree();
    EXPECT_TRUE(game->ClientPackages->Pid.Value() == ada);
    EXPECT_EQ(city(), salt);
  }
}

// Goes through two failures in turn: first the services know neither account nor city, then they
// know the account but have no save. In both the device holds the good copy and has to supply it.
TEST_F(HeldCity, SurvivesServicesThatDoNotKnowIt) {
  serve("services");
  start("ada");
  agree();
  const int32_t salt = city();
  const std::string oldKey = flow().Account()->InstallCredentials->Secret;
  const int64_t deviceId = game->ClientPackages->AuthCredentialsDeviceId.Value();
  stop();

  serve("other");  // they know neither the account nor the city
  // The second round shows that the state of a lost account outlasts a restart, without a new
  // account being made unasked.
  for (int i = 0; i < 2; ++i) {
    start("ada");
    device.run([&] { return game->ClientPackages->Login().IsAccountLost(); });
    EXPECT_EQ(city(), salt);
    EXPECT_EQ(game->ClientPackages->AuthCredentialsDeviceId.Value(), deviceId)
        << "an update could undo quests that were finished before the login";
  }
  // Until this call the game keeps the city but stays logged out. The new account then takes over
  // the same city, which is why the salt is unchanged on both sides.
  game->ClientPackages->Login().LogInWithNewAccount();  // the player's choice
  agree();
  EXPECT_EQ(city(), salt);
  EXPECT_EQ(saltAtServices(), salt);
  EXPECT_TRUE(base::fileExists(file("replaced/account.key")));  // even if new services start numbering again
  EXPECT_THAT(base::readFile(file("account.key.twin")), testing::Not(testing::HasSubstr(oldKey)))
      << "if the new key is damaged, the city would return to the lost account";
  stop();

  backend->loop().call([&] {  // on the thread that writes there
    const std::string folder = backend->find<backend::Players>()->folder();
    for (const std::string& name : base::listFolders(folder)) base::removeFolder(base::joinPath(folder, name));
  });
  start("ada");  // the services have lost only the save, and get it back from the device
  agree();
  EXPECT_EQ(city(), salt);
  EXPECT_EQ(saltAtServices(), salt);
}

// A player who can't verify the account starts a new city; the old one is kept.
TEST_F(HeldCity, IsKeptWhenThePlayerStartsANewOne) {
  serve("services");
  start("ada");
  agree();
  const sdk::Pid ada = game->ClientPackages->Pid.Value();
  const int32_t salt = city();
  stop();
  // Set before the start, so that the first login already meets the question and the city has to
  // load without it.
  askForProof();
  start("ada");
  EXPECT_EQ(city(), salt) << "the city must load before the proof is given";
  game->ClientPackages->Prompts().AskCode = nullptr;  // cancels it
  device.expectRestart();
  // A value per run stands for whatever a game remembers about its player. It is set to 1 here and
  // must be back at 0 in the run after the restart.
  static base::PerRun<int> friendsCount;
  *friendsCount = 1;
  bool hasLeft = false;
  const base::Subscription subscription = game->ClientPackages->Login().StartOverRequested.on([&] { hasLeft = true; });
  askForProof();
  game->ClientPackages->Update(60);  // until the question is repeated
  // The refusal may end this game at once, so the flag is checked before the next press touches
  // the dialogs.
  device.run([&] {
    if (!hasLeft) press("No");
    return hasLeft;
  });
  backend->fault("identity", "securityChallenge", 0);  // if the first question was still open, nothing has used it up
  awaitRestart();
  EXPECT_EQ(*friendsCount, 0) << "the next player must not see the last one's friends";
  agree();
  EXPECT_TRUE(game->ClientPackages->Pid.Value() != ada);
  EXPECT_NE(city(), salt);
  EXPECT_TRUE(base::fileExists(file("replaced/PlayerBlob.json")));
  EXPECT_TRUE(base::fileExists(file("replaced/account.key")));
}

TEST_F(HeldCity, ChangesWithThePlayer) {
  serve("services");
  const sdk::Pid ben = beginAsBen();
  const int32_t bensCity = city();
  start("ada");
  agree();
  ASSERT_NE(city(), bensCity);
  EXPECT_EQ(changeToBen(), HardSyncResultType::Success);
  EXPECT_TRUE(base::fileExists(file("replaced/PlayerBlob.json"))) << "the replaced city must be kept";
  // The first round checks the game in which the change took place, the second one the same device
  // after a restart. Both must show Ben, though the folder is still called "ada".
  for (int i = 0; i < 2; ++i) {  // now, and after the next start
    EXPECT_TRUE(game->ClientPackages->Pid.Value() == ben);
    EXPECT_EQ(city(), bensCity);
    start("ada");
    agree();
  }
}

// Ada's city has been sent more often than Ben's, so the services would take it for a newer save of his.
TEST_F(HeldCity, IsNotTakenForThatOfTheNextPlayer) {
  serve("services");
  const sdk::Pid ben = beginAsBen();
  const int32_t bensCity = city();
  start("ada");
  agree();
  // Waiting for agreement after each of the 29 changes sends them one by one, instead of in a few
  // batches. That puts Ada's count of saves ahead of Ben's.
  for (int32_t i = 1; i < 30; ++i) {
    game->TransactionProcessor->CommitAsync(std::make_shared<SetBlobFlag>("seen", i));
    agree();
  }
  const auto expectBens = [&] {
    agree();
    EXPECT_TRUE(game->ClientPackages->Pid.Value() == ben);
    EXPECT_EQ(city(), bensCity);
    EXPECT_EQ(saltAtServices(), bensCity);
  };
  // A folder with the name of the temporary file makes storing Ben's city fail, so the change has
  // to be completed by a restart and from the services.
  const std::string inTheWay = file("PlayerBlob.json.temp");  // his save cannot be stored
  base::removeFile(inTheWay);
  base::makeFolder(inTheWay);
  game->ClientPackages->Prompts().AskNetworkUser = asBen;
  connectAsBen(true);
  awaitRestart();
  expectBens();
  base::removeFolder(inTheWay);
  start("ada");
  expectBens();
  stop();
  // Builds the worst mixture: Ada's city files beside Ben's account. Names that begin with
  // "account" are left out, because her key would make her the player again, and then her city
  // would be right.
  base::removeFile(file("Flushed.bin"));
  for (const std::string& name : base::listFiles(file("replaced"))) {  // her files are copied back by hand
    if (!name.starts_with("account")) base::writeFile(file(name.c_str()), base::readFile(file("replaced/") + name));
  }
  start("ada");
  expectBens();
}

// What files of a running game hold. Some disappear at this moment, as a new one takes the place of the old one.
static std::map<std::string, std::string> filesIn(const std::string& folder) {
  std::map<std::string, std::string> files;
  for (const std::string& name : base::listFiles(folder)) {
    try {
      // A file that vanishes between the listing and the reading is left out of the result, and
      // the others are still read.
      files[name] = base::readFile(base::joinPath(folder, name));
    } catch (const base::IoError&) {
    }
  }
  return files;
}
// Searches the raw text of the files, so it finds a key or password wherever it is written out,
// whichever file holds it.
static bool isIn(const std::string& folder, const std::string& text) {
  return std::ranges::any_of(filesIn(folder),
                             [&](const auto& file) { return file.second.find(text) != std::string::npos; });
}

// Otherwise the next player of this device could open the city without the login.
TEST_F(HeldCity, StoresItsKeyOnlyIfNoLoginCanOpenIt) {
  serve("services");
  const sdk::Pid ben = beginAsBen();
  // Ada has no login, so the stored key is her only way back and must stay. Lena can return by
  // email, so no trace of her key may remain.
  for (const bool hasLogin : {false, true}) {
    SCOPED_TRACE(hasLogin);
    const std::string phone = hasLogin ? "lena" : "ada";
    start(phone);
    agree();
    const std::string key = flow().Account()->InstallCredentials->Secret;
    const sdk::Pid player = game->ClientPackages->Pid.Value();
    if (hasLogin) {
      backend->loop().call([&] {
        backend->find<backend::Accounts>()->addLogin("EMAIL", "lena@b", player, backend::Accounts::Proof::Given);
      });
      // The email login was added at the services directly. Logging in again lets the game learn
      // of it before the player changes.
      const auto refreshing = flow().Login(*flow().Account());
      device.run([&] { return refreshing.ended(); });
    }
    // Proves that the search can find the key at all. Without this, its absence at the end would
    // prove nothing.
    EXPECT_TRUE(isIn(folder.file(phone), key));
    game->ClientPackages->Prompts().AskNetworkUser = asBen;
    connectAsBen(true);
    awaitRestart();
    agree();
    EXPECT_TRUE(game->ClientPackages->Pid.Value() == ben);
    // The files are searched after the game has ended, so that nothing is still being written.
    stop();
    EXPECT_EQ(isIn(folder.file(phone), key), !hasLogin);
    EXPECT_EQ(isIn(folder.file(phone + "/replaced"), key), !hasLogin);
  }
}

// The game may end before the new account exists.
TEST_F(HeldCity, ANewOneGetsAnAccountOfItsOwn) {
  constexpr int64_t kGuest = 29999999999;
  serve("services");
  beginAsBen();
  stop();
  // This test works on the stored files without a running game, so it opens the preferences itself
  // after stop() has left them.
  engine::openPreferences(folder.file("ben/preferences.json"));
  sdk::KilnPreferences preferences;
  sdk::AccountStorePreferences accounts(preferences, ClientPackages::AppId);
  sdk::AccountDetails guest = *accounts.GetLastUsedAccount();  // has played here before
  // The credentials are copied from Ben's account; a different identifier and Pid turn them into
  // those of a second account on this device.
  ++guest.InstallCredentials->Identifier;
  guest.GameAccount = sdk::GameAccount{.PlayerId = sdk::Pid(kGuest)};
  accounts.Save(guest);
  const CityAccount account(folder.file("ben"), accounts);
  // Scheduling and finishing are separate steps because a restart lies between them. The first
  // finish removes the old city; the second one, after the new city was written, must leave the
  // file alone although no account has been assigned yet.
  account.ScheduleStartOver();
  account.FinishStartOver();
  const std::string newCity = folder.file("ben/PlayerBlob.json");
  base::writeFile(newCity, "new");
  account.FinishStartOver();  // the next start
  EXPECT_EQ(base::readFile(newCity), "new") << "only the old city is left";
  EXPECT_TRUE(account.NeedsNewAccount());
  EXPECT_TRUE(account.Player() == sdk::Pid()) << "the guest's city would replace the new one";
  // Assigning an account is what ends the need for a new one; finishing the start over does not.
  account.AssignTo(guest);
  EXPECT_FALSE(account.NeedsNewAccount());
}

// The login is known, but has no city yet.
TEST_F(HeldCity, ALoginWithoutACityStartsANewOne) {
  serve("services");
  const sdk::Pid ben = beginAsBen();
  start("ada");
  agree();
  const int32_t salt = city();
  // Takes away the save but not the account, so Ben's login still succeeds and leads to a player
  // without a city.
  backend->loop().call([&] { backend->find<backend::Players>()->removeSave(ben); });
  game->ClientPackages->Prompts().AskNetworkUser = asBen;
  // Counts instead of setting a flag, so that a second request to start over would be noticed.
  int beginnings = 0;
  const base::Subscription subscription = game->ClientPackages->Login().StartOverRequested.on([&] { ++beginnings; });
  connectAsBen(true);
  awaitRestart();
  EXPECT_EQ(beginnings, 1);
  agree();
  EXPECT_TRUE(game->ClientPackages->Pid.Value() == ben);
  EXPECT_NE(city(), salt);
  EXPECT_TRUE(base::fileExists(file("replaced/PlayerBlob.json")));
}

// The game was closed during a question; an answer after that must have no effect.
TEST_F(HeldCity, IgnoresALoginThatBeganBeforeARestart) {
  const CityOwner ada = adaAlone();
  bool wasAsked = false;
  // Keeps the question open for as long as the test likes. It belongs to the test and so outlives
  // the game that asked.
  const base::TaskSource<base::OptText> user;
  game->ClientPackages->Prompts().AskNetworkUser = [&] {
    wasAsked = true;
    return user.task();
  };
  const auto connection = Accounts::Current()->Connect(sdk::AuthenticationMethod::Facebook,
                                                       sdk::TrackAuthenticationPromptSource::SettingsPage);
  // The restart must come after the question was asked, otherwise there would be no old login to
  // ignore.
  device.run([&] { return wasAsked; });
  start("ada");
  // Answers the question of the game that has ended. If that login went on, the new game would
  // turn to Ben's account.
  user.tryDone("ben/long password");
  expectUntouched(ada);
}

TEST_F(HeldCity, IgnoresAnAnswerToAQuestionFromBeforeARestart) {
  const CityOwner ada = adaAlone();
  stop();
  askForProof();
  start("ada");
  bool wasAsked = false;
  const base::TaskSource<bool> answer;
  game->ClientPackages->Prompts().AskCode = nullptr;  // cancels it
  // Replaces the dialog that asks whether to try again by one that stays open across the restart.
  game->ClientPackages->Prompts().TryAgain = [&](bool) {
    wasAsked = true;
    return answer.task();
  };
  // The login at the start has used up the first challenge, so the repeated one needs another.
  askForProof();
  game->ClientPackages->Update(60);  // until the question is repeated
  device.run([&] {
    press("Yes");  // the game may have asked before the test could answer
    return wasAsked;
  });
  start("ada");
  // A refusal leads to a new city when it comes in time, so here, after the restart, it must do
  // nothing.
  answer.tryDone(false);
  expectUntouched(ada);
}

// Player and city change together, or not at all.
TEST_F(HeldCity, StaysWithItsPlayerIfTheOtherCityDoesNotArrive) {
  serve("services");
  beginAsBen();
  start("ada");
  agree();
  const sdk::Pid ada = game->ClientPackages->Pid.Value();
  const int32_t salt = city();
  // In the first round only the game's services fail, and Ada's login can be restored on the spot.
  // In the second the identity service fails as well, so the way back leads through a restart.
  for (const bool comesBackAtOnce : {true, false}) {
    SCOPED_TRACE(comesBackAtOnce);
    game->ClientPackages->Prompts().AskNetworkUser = asBen;
    // The change of the Pid marks the moment between Ben's login and the arrival of his city.
    // Faults set earlier would hit the login itself, later ones might miss the city.
    const base::Subscription subscription = game->ClientPackages->Pid.Changed.on([&] {
      if (game->ClientPackages->Pid.Value() == ada) return;
      backend->fault("game", "503", -1);
      if (!comesBackAtOnce) backend->fault("identity", "503");
    });
    connectAsBen(!comesBackAtOnce);
    // Withdrawn before agree(), which needs the game's services to answer.
    backend->fault("game", "503", 0);
    if (!comesBackAtOnce) awaitRestart();
    agree();
    EXPECT_TRUE(game->ClientPackages->Pid.Value() == ada);
    EXPECT_EQ(city(), salt);
    EXPECT_EQ(saltAtServices(), salt);
    EXPECT_EQ(game->ClientPackages->Sdk().Authentication()->AccountStore()->GetAccounts().size(), 1u)
        << "otherwise the next guest would get Ben's city";
  }
}

// The game is killed after Ben's login, but before his city is here.
TEST_F(HeldCity, DropsTheLoginOfAPlayerWhoseCityNeverArrived) {
  serve("services");
  const sdk::Pid ben = beginAsBen();
  start("ada");
  agree();
  const sdk::Pid ada = game->ClientPackages->Pid.Value();
  game->ClientPackages->Prompts().AskNetworkUser = asBen;
  const base::Subscription subscription = game->ClientPackages->Pid.Changed.on([&] {
    if (game->ClientPackages->Pid.Value() != ben) return;
    backend->fault("game", "delay", -1, 1);  // so that a frame falls between the login and its end
    backend->fault("game", "cut", -1);
  });
  const std::string killed = folder.file("killed"), secret = "long password";
  // Imitates a killed process by copying its files at the first moment when Ben's password is
  // among them. The original game runs on, but the copy stays as it was. The existing folder
  // prevents a second copy of a later state.
  const auto kill = [&] {
    if (base::folderExists(killed) || !isIn(folder.file("ada"), secret)) return;
    base::makeFolder(killed);
    for (const auto& [name, text] : filesIn(folder.file("ada"))) base::writeFile(base::joinPath(killed, name), text);
    // From here on the city cannot arrive, so the connection fails and the loop below comes to its
    // end.
    backend->fault("game", "503", -1);
  };
  const auto connection = Accounts::Current()->Connect(sdk::AuthenticationMethod::Facebook,
                                                       sdk::TrackAuthenticationPromptSource::SettingsPage);
  device.run([&] {
    kill();  // between two frames no thread is writing
    press("Yes");
    return connection.ended();
  });
  // If the password never appeared between two frames, the rest of the test would check nothing.
  ASSERT_TRUE(base::folderExists(killed));
  // The surviving game must clean up as well. Its files are written by a thread, so the password
  // may disappear some frames after the connection has ended.
  device.run([&] { return !isIn(folder.file("ada"), secret); });  // a thread writes it
  for (const char* fault : {"503", "delay", "cut"}) backend->fault("game", fault, 0);
  // The copied folder serves as a device of its own, whose files say that Ada's city is here while
  // Ben's login is stored.
  start("killed");
  agree();
  EXPECT_TRUE(game->ClientPackages->Pid.Value() == ada);
  EXPECT_EQ(game->ClientPackages->Sdk().Authentication()->AccountStore()->GetAccounts().size(), 1u);
  EXPECT_FALSE(isIn(killed, secret));
}

TEST_F(HeldCity, OutlivesAnotherPlayerWhoIsForgottenOnItsDevice) {
  const auto [ada, salt] = adaBesideForgottenBen();
  changeToBen();
  start("ada");
  // Limits the wait by frames, so that a city which never returns fails the comparison below
  // instead of the wait.
  int frames = 4000;  // the first pull loads it
  device.run([&, &salt = salt] { return city() == salt || --frames == 0; });
  EXPECT_TRUE(game->ClientPackages->Pid.Value() == ada);
  EXPECT_EQ(city(), salt);
}

TEST_F(HeldCity, IsNotLeftForAForgottenAccount) {
  const CityOwner ada = adaBesideForgottenBen();
  game->ClientPackages->Prompts().AskNetworkUser = asBen;
  // No restart is expected: the connection ends by itself with an error, and that ends the wait,
  // too.
  connectAsBen();
  EXPECT_EQ(Accounts::Current()->Error(), Accounts::ErrorState::AccountRests);
  expectUntouched(ada);
  EXPECT_TRUE(base::fileExists(file("PlayerBlob.json")));
}

// Two failures at once: the files here are unreadable, and the services have no copy.
TEST_F(HeldCity, ItsUnreadableFilesAreKept) {
  serve("services");
  start("ada");
  agree();
  const int32_t salt = city();
  stop();
  serve("other");
  damage();
  // Followed by no agree(), because these services do not know Ada's account and the login would
  // not succeed.
  start("ada");
  EXPECT_NE(city(), salt);
  EXPECT_EQ(base::readFile(file("replaced/PlayerBlob.json")), "damaged");
}

// The files here are unreadable, and the services don't answer. A player who doesn't wait starts a new city; it must
// not replace the old one when that comes back.
TEST_F(HeldCity, ComesBackIfThePlayerContinuedWithoutIt) {
  serve("services");
  start("ada");
  agree();
  const int32_t salt = city();
  // Compares the city by the building on each tile, which shows more than the salt: a mixture of
  // both cities would differ here.
  const auto tiles = [&] {
    std::map<int32_t, base::OptText> ids;
    for (const auto& [index, tile] : game->LocalPlayerInfo->Blob.Cities["0"]->TileDict) ids[index] = tile->Id;
    return ids;
  };
  const auto oldTiles = tiles();
  // The device never sees this discovery before its files are damaged. Finding it at the end shows
  // that the city came from the services.
  discoverAtServices("EPYellow");
  stop();
  damage();
  backend->fault("game", "503", -1);
  // Used in place of start(), which would wait for a city while the loading screen waits for the
  // player. The locations from the last start still apply.
  device.begin();
  device.run([&] { return asksWhetherToWait(); });
  // Trying again must lead back to the same question as long as the services fail. Hiding the
  // button first keeps the next wait from being met by the old question.
  screen()->TryAgainButton->clicked.raise();
  screen()->TryLoadingAnywayButton->object().setActive(false);  // as will soon happen, maybe within a frame
  device.run([&] { return asksWhetherToWait(); });
  EXPECT_EQ(base::readFile(file("PlayerBlob.json")), "damaged") << "nothing may be deleted without asking";
  screen()->TryLoadingAnywayButton->clicked.raise();
  device.stage.frames(2);
  EXPECT_FALSE(screen()->ErrorContent->active());
  game = &device.waitForCity();
  EXPECT_NE(city(), salt);
  // Builds roads in the new city wherever the old one had something. If the return merged the two
  // instead of replacing the new one, these tiles would differ from the old ones.
  for (const auto& [index, id] : oldTiles) {
    if (id == TileData::kEmptyPlotId) continue;
    const TileCoordinates tile(index);
    const auto building = game->TransactionProcessor->CommitAsync(std::make_shared<ModifyCity>(
        "0", std::vector{ModifyCityAction{tile.x, tile.y, std::make_shared<TileData>("BuildingRoad_0", index)}}));
    device.run([&] { return building.ended(); });
    EXPECT_TRUE(building.value()->IsSuccess());
  }
  // The new city must also outlast a restart while the services are still silent. The subscription
  // comes after it, since it belongs to the new game.
  start("ada");
  EXPECT_NE(city(), salt);
  bool hasReturned = false;
  const base::Subscription returnSubscription =
      game->TransactionProcessor->CityReturned.on([&] { hasReturned = true; });
  // Once the services answer again, the next synchronisation finds the old city there and has to
  // prefer it to the newer one on the device.
  backend->fault("game", "503", 0);
  agree();
  EXPECT_TRUE(hasReturned);
  EXPECT_NE(base::readFile(file("replaced/PlayerBlob.json")), "damaged") << "what was built without it is kept, too";
  EXPECT_EQ(city(), salt);
  EXPECT_EQ(tiles(), oldTiles);
  EXPECT_EQ(saltAtServices(), salt);
  EXPECT_TRUE(game->LocalPlayerInfo->Blob.DiscoveredIds.Contains("EPYellow"));
  EXPECT_FALSE(ToDoList::Instance().Contains("ProjectCompleteDialog"))
      << "old discoveries must not be celebrated again";
}

// The disk has a bad sector there.
TEST_F(HeldCity, ComesBackFromItsCopyIfAFileCannotBeRead) {
  const CityOwner ada = adaAlone();
  stop();
  base::removeFile(file("PlayerBlob.json"));
  std::filesystem::create_symlink("/proc/self/mem", file("PlayerBlob.json"));  // each read fails
  device.begin();
  // A file that exists but can't be read leads to the question instead of silently beginning a new
  // city.
  device.run([&] { return asksWhetherToWait(); });
  screen()->TryLoadingAnywayButton->clicked.raise();
  game = &device.waitForCity();
  EXPECT_EQ(city(), ada.salt);
}

// A folder in the place of a file makes every access fail.
TEST_F(HeldCity, StaysPlayableIfAFileCannotBeWritten) {
  serve("services");
  start("ada");
  agree();
  const int32_t salt = city();
  // Blocks one file at a time, so a failure can be traced to its name. Since agree() has to
  // succeed, neither a blocked key nor blocked preferences may prevent the login.
  for (const char* name : {"Flushed.bin", "account.key", "account.key.twin", "accounts.json", "preferences.json"}) {
    SCOPED_TRACE(name);
    stop();
    const std::string bytes = base::readFile(file(name));
    base::removeFile(file(name));
    base::makeFolder(file(name));
    start("ada");
    agree();
    EXPECT_EQ(city(), salt);
    // The game must have ended before the folder makes way for the old bytes. The next case then
    // starts with a complete set of files.
    stop();
    base::removeFolder(file(name));
    base::writeFile(file(name), bytes);
  }
}

}  // namespace
}  // namespace game
