// A guest who signs in to keep the city is told what goes wrong on the way.
#include <gtest/gtest.h>

#include "backend/players/accounts.h"
#include "engine/device/facts.h"
#include "engine/scene/assets.h"
#include "engine/ui/label.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/text_field.h"
#include "game/account/login_prompts.h"
#include "game/data/records/setting.h"
#include "game/entry/game_component.h"
#include "game/input/locks.h"
#include "game/shell/local_player_info.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/accounts.h"
#include "game/social/network/social_manager.h"
#include "game/social/support.h"
#include "game/ui/context/ui_context.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/authentication/network_stand_in.h"
#include "tests/kit/browser.h"
#include "tests/kit/editable.h"
#include "tests/kit/start/served.h"

namespace game {
namespace {

// Plays the account dialogs as a player would, by filling in fields and pressing buttons found by
// their path, while a backend under the test's control answers. The fixture logs a guest in first.
// A test then starts a task such as Connect, SignIn, Switch or ToggleFacebook, answers the dialog
// it opens and runs frames until the task has ended or the expected words appear. Faults set on
// the backend make a service refuse, delay or drop. Accounts::Current() and root are the shared
// state from which the outcome is read. The captcha test at the end uses the plain served game, as
// its fault has to be there before the first login.
struct SigningIn : kit::ServedGame {
  // The task is returned while its dialog is still open. It ends only after the test has answered
  // or cancelled, so waiting for it right here would never finish.
  static auto connectByEmail() {
    return Accounts::Current()->Connect(sdk::AuthenticationMethod::QorvaneEmailUnverified,
                                        sdk::TrackAuthenticationPromptSource::SettingsPage);
  }
  const ModelRoot& root = logIn();
};

TEST_F(SigningIn, AnAddressThatTheServicesCannotCheckIsAnsweredInWords) {
  const auto connectTask = connectByEmail();
  game.fillIn("Address/View", "ada@example.com");
  // With a count of -1 the fault stays until it is set to 0 below, so the address is refused
  // however often the request is repeated.
  backend.fault("identity", "503", -1);
  game.press("SendCode");
  // The object is kept by reference, because the last step has to see this same widget become
  // inactive again.
  const engine::SceneObject& trouble = game.awaitWidget("Trouble");
  EXPECT_FALSE(connectTask.ended());  // the player can try again
  backend.fault("identity", "503", 0);
  game.press("SendCode");
  game.press("Buttons/No");
  game.run([&] { return !trouble.activeSelf(); });  // no error, as the player cancelled
}

TEST_F(SigningIn, AMissingConnectionIsNamedUntilThePlayerTypes) {
  const auto connectTask = connectByEmail();
  auto& address = *game.awaitWidget("Address/View").get<engine::TextField>();
  address.setText("ada@example.com");
  // Making the backend unreachable and dropping the realtime connection belong together: the first
  // keeps the game from coming back, the second ends what is already open. Pressing before
  // IsOnline() has turned false would test the ordinary path instead.
  backend.setUnreachable(true);
  backend.fault("realtime", "drop");
  game.run([&] { return !root.ClientPackages->IsOnline(); });
  game.press("SendCode");
  const auto& words = *game.awaitWidget("Trouble/Words").get<engine::Label>();
  // The label can be found before its words are filled in, so the test waits for the text and not
  // just for the widget.
  game.run([&] { return !words.text().empty(); });
  EXPECT_TRUE(words.text().starts_with("There's no connection."));
  // Only the event is raised and the text stays as it was, so the message has to vanish because of
  // the edit itself, not because the address is now a different one.
  address.edited.raise();
  game.stage.frames(2);
  EXPECT_FALSE(words.object().active());
}

TEST_F(SigningIn, ACodeIsTakenAsItWasCopied) {
  const auto connectTask = connectByEmail();
  // Types the text into the field's editor and raises the event that a real edit would raise. The
  // field is returned so that the caller can read what the game has left of the text.
  const auto paste = [&](const char* path, const std::string& text) -> engine::TextField& {
    auto& field = *game.awaitWidget(path).get<engine::TextField>();
    field.editor().type(text);
    field.edited.raise();
    return field;
  };
  // The blanks around the address have to be gone before it is sent: the code is looked up further
  // down under the bare address.
  paste("Address/View", "  ada@example.com ");
  game.press("SendCode");
  game.press("Buttons/Yes");
  const auto& entry = *game.awaitWidget("Code/View").get<engine::TextField>();
  engine::EventSystem::current().select({});  // as by a touch beside it
  game.press("NewLetter");
  game.awaitWidget("News");
  EXPECT_TRUE(entry.selected());  // ready for typing the code
  std::string code;
  // The lookup runs on the backend's own loop, where its accounts are used. The lambda writes to a
  // local variable, and the next lines rely on the call having finished.
  backend.loop().call([&] { code = backend.find<backend::Accounts>()->lastCode("ada@example.com"); });
  paste("Code/View", "000000");
  game.press("Choices/Done");
  game.awaitWidget("Trouble");  // the refused code stays, until another one is typed behind it
  // Behind the refused 000000 comes the new code with a blank before it, one in its middle and a
  // no-break space (C2 A0 in UTF-8) after it. For a code 123456 that is " 123 456" and the
  // no-break space, and the field must end up with 123456 alone.
  EXPECT_EQ(paste("Code/View", " " + code.substr(0, 3) + " " + code.substr(3) + "\xC2\xA0").text(), code);
  game.press("Choices/Done");
  game.run([&] { return connectTask.ended(); });
  EXPECT_EQ(Accounts::Current()->GetEmailState(), Accounts::EmailState::Verified);
}

TEST_F(SigningIn, TooManyWrongCodesMakeThePlayerWait) {
  const auto connectTask = connectByEmail();
  game.fillIn("Address/View", "ada@example.com");
  game.press("SendCode");
  game.press("Buttons/Yes");
  game.awaitWidget("Code/View");
  backend.loop().call([&] {
    // Each round asks for a code and spends a wrong try on it. An empty answer from newCode means
    // that the backend gives out no more codes, which ends the loop. Nothing else ends it.
    auto* accounts = backend.find<backend::Accounts>();
    while (!accounts->newCode("ada@example.com").empty()) accounts->tryCode("ada@example.com", "wrong");
  });
  // The wrong tries went past the dialog, straight to the backend, so the dialog learns of the
  // limit only from the answer to this request.
  game.press("NewLetter");
  const auto& words = *game.awaitWidget("Trouble/Words").get<engine::Label>();
  game.run([&] { return words.text().starts_with("Too many wrong codes"); });
}

// The simulated social network accepts any user.
TEST_F(SigningIn, AMistypedLoginGetsNoCityUnasked) {
  const auto signing = Accounts::Current()->SignIn(sdk::TrackAuthenticationPromptSource::SettingsPage);
  game.press("Network");
  // The order matters. "No" leads back to the form, which is filled in anew, and "Yes" creates the
  // account and ends the task. The other way round there would be no form left for the second
  // round.
  for (const char* answer : {"Buttons/No", "Buttons/Yes"}) {
    game.fillIn("Name/View", "ada");
    game.fillIn("Secret/View", "long password");
    game.press("SignIn");
    // The name is typed as "ada" and shown as "Ada".
    game.awaitWords("No city belongs to Ada with that password yet.");
    // This is checked in both rounds before the answer is given: the login alone, even a second
    // time, must not turn the guest into a user with an account.
    EXPECT_EQ(Accounts::Current()->GetState(), Accounts::State::Anonymous);
    game.press(answer);
  }
  game.run([&] { return signing.ended(); });
  EXPECT_EQ(Accounts::Current()->GetState(), Accounts::State::QorvaneUserAccount);
}

TEST_F(SigningIn, ACodeThatHasExpiredIsNotShown) {
  std::string code = "123456";
  // The code is captured by reference, so changing the variable later changes what the dialog gets
  // at its next call.
  LocalEmailCode() = [&](const std::string&) { return code; };
  // The hook is global and refers to a local variable. The hold is declared after that variable
  // and is therefore destroyed before it, so no later call can reach a string that is gone.
  const base::Hold cleanup([] { LocalEmailCode() = nullptr; });
  const auto connectTask = connectByEmail();
  game.fillIn("Address/View", "ada@example.com");
  game.press("SendCode");
  game.press("Buttons/Yes");
  game.awaitWords("123456");
  // An empty string means that there is no valid code any more. The open dialog has to notice this
  // without being pressed.
  code.clear();
  game.awaitWords("ask for a new one");
}

// The game reconnects by itself only every few seconds.
TEST_F(SigningIn, WorksAsSoonAsTheConnectionIsBack) {
  backend.setUnreachable(true);
  backend.fault("realtime", "drop");
  game.run([&] { return !root.ClientPackages->IsOnline(); });
  // 1000 frames of 0.01 seconds are ten seconds of game time without a connection.
  game.stage.frames(1000, 0.01);
  // While the services are still away, the attempt must end without the player's help. Once they
  // are back, it must go on and stay open, although no reconnection was awaited in between.
  for (const bool isBack : {false, true}) {
    backend.setUnreachable(!isBack);
    const auto connectTask = connectByEmail();
    // The game waits for a second of its own time, which must not be over before a busy machine has connected.
    kit::waitUntil([&] { return connectTask.ended() || Accounts::Current()->IsWorking(); },
                   [&] { game.stage.frame(0.0001); });
    // The two must differ: ended while the connection is away, not ended when it is back.
    EXPECT_NE(connectTask.ended(), isBack);
  }
}

// The pending request may still succeed; if it is refused, the dialog closes then.
TEST_F(SigningIn, CancellingWaitsForThePendingRequest) {
  const auto connectTask = connectByEmail();
  game.fillIn("Address/View", "ada@example.com");
  backend.fault("identity", "503", -1);
  game.press("SendCode");
  // No frames are awaited on purpose between sending and cancelling, so that the request is still
  // without an answer when the player leaves.
  game.press("Later");
  EXPECT_FALSE(connectTask.ended());
  // Nobody presses anything from here on. The refusal alone has to end the task, and the address
  // must not count as given.
  game.run([&] { return connectTask.ended(); });
  EXPECT_EQ(Accounts::Current()->GetEmailState(), Accounts::EmailState::None);
  backend.fault("identity", "503", 0);
  // A cancellation remembered from the first attempt would close this one as soon as its request
  // is answered, and the question would not appear.
  const auto retry = connectByEmail();
  game.fillIn("Address/View", "ada@example.com");
  game.press("SendCode");
  game.awaitWidget("Buttons/Yes");  // the new attempt is not cancelled, too
}

// The network is connected, left and connected again; the reward comes once.
TEST_F(SigningIn, TheSocialNetworkIsThankedForAndCanBeLeft) {
  Accounts& accounts = *Accounts::Current();
  const auto gold = [&] { return root.LocalPlayerInfo->Blob.Inventory.Items().valueOr("gold", 0); };
  // Serves for the first connection and for the one after leaving, so it has to cope with both.
  // The question behind "Buttons/Yes" is answered only if the player is still anonymous after the
  // login.
  const auto signIn = [&] {
    const auto connectTask = accounts.ToggleFacebook(sdk::TrackAuthenticationPromptSource::SettingsPage);
    game.fillIn("Name/View", "ben");
    EXPECT_FALSE(InputDisablerSystem::IsDisabled());  // the network's page must take touches
    game.fillIn("Secret/View", "long password");
    game.press("SignIn");
    if (accounts.GetState() == Accounts::State::Anonymous) game.press("Buttons/Yes");
    // The expectation stands inside the condition so that it is checked again and again while the
    // task runs, not just once at its end.
    game.run([&] {
      EXPECT_FALSE(InputDisablerSystem::IsDisabled());  // the player goes on playing, however slow the services are
      return connectTask.ended();
    });
    EXPECT_EQ(accounts.GetFacebookState(), Accounts::FacebookState::Connected);
  };
  const int before = gold();
  int changes = 0;
  // The subscription is kept until the end of the test, as the count has to cover all three
  // changes.
  const base::Subscription subscription = accounts.FacebookConnectedChanged.on([&] { ++changes; });
  EXPECT_FALSE(root.SocialManager->IsLoggedIn()) << "no login can bring this account back yet";
  signIn();
  EXPECT_TRUE(root.SocialManager->IsLoggedIn());
  game.run([&] { return gold() > before; });
  // The gold has already risen when TakeReward is called, so the call tells the amount and must
  // not add it again. With 100 before and 50 as thanks, the player has 150, not 200.
  const int thanks = accounts.TakeReward();
  EXPECT_EQ(gold(), before + thanks);
  const auto disconnectTask = accounts.ToggleFacebook(sdk::TrackAuthenticationPromptSource::SettingsPage);
  game.press("Buttons/Yes");
  game.run([&] { return disconnectTask.ended(); });
  EXPECT_EQ(accounts.GetFacebookState(), Accounts::FacebookState::Disconnected);
  signIn();
  // One change each for connecting, leaving and connecting again.
  EXPECT_EQ(changes, 3);
  // The second connection brings nothing: no amount is reported and the gold stays where the first
  // one left it.
  EXPECT_EQ(accounts.TakeReward(), 0);
  EXPECT_EQ(gold(), before + thanks);
}

TEST_F(SigningIn, TheProfileLeadsToTheSocialNetwork) {
  ShowProfileCenter();
  game.press("Network");
  game.awaitWidget("Name/View");
}

// If the player has no city yet, the game restarts after the login, before it can be rewarded.
TEST_F(SigningIn, ALoginIsRewardedOnceItsPlayerHasTheirCity) {
  // The prompt is answered at once with name and password in one text, divided by a slash. Thus
  // Attach can run without a dialog, and the reward is not handled by the usual screens.
  root.ClientPackages->Prompts().AskNetworkUser = [] { return base::finished(base::OptText("ben/long password")); };
  EXPECT_TRUE(wait(root.ClientPackages->Sdk().Authentication()->Flow()->Attach(sdk::AuthenticationMethod::Facebook))
                  .IsSuccessful());
  Accounts& accounts = *Accounts::Current();
  // Both files have to go. They tie the city on this device to its account, and while one is left
  // the city could still be recognised as the player's.
  for (const char* key : {"account.key", "account.key.twin"}) base::removeFile(game.player.file(key));
  accounts.OnScreenOpened();
  EXPECT_EQ(accounts.TakeReward(), 0) << "the city is not known to be this player's";
  // This makes the city the account's own again. The screen has to be opened once more afterwards,
  // as the reward is decided there.
  root.ClientPackages->Login().AssignSaveToAccount();
  accounts.OnScreenOpened();
  ASSERT_GT(accounts.TakeReward(), 0);
  // TakeReward returns the amount before the reward is settled, so the test lets the game run
  // until nothing is waiting.
  game.run([&] { return !accounts.IsRewardWaiting(); });
}

// A player who comes back is logged in before the session is there to notice it.
TEST_F(SigningIn, TheFriendsAreLoadedAtEveryStart) {
  // The cast to a reference throws if another wrapper is in use, so the test can't go on with a
  // network that it does not control.
  auto& network = dynamic_cast<sdk::FacebookWrapperStandIn&>(
      *root.ClientPackages->Sdk().Settings()->FacebookSettings.FacebookWrapper);
  network.AskUser = [] { return base::finished(base::OptText("ben/long password")); };
  wait(network.Login({}));
  // The login is kept for this player before the game begins again, so that the new start finds it
  // already there.
  network.KeepLoginFor(root.ClientPackages->Pid.Value());
  engine::deviceFacts().dataFolder = game.player.path();  // for their pictures
  const base::Hold device([] { engine::deviceFacts().dataFolder.clear(); });
  // The game starts anew here. What follows is read from GameComponent and ModelRoot::Instance(),
  // not from root, which was taken at the start before.
  game.begin();
  game.run([] { return GameComponent::Instance() != nullptr; });
  const GameComponent& started = *GameComponent::Instance();
  // Switches the loading of friends on if the setting is there. Before the settings are loaded
  // there may be no such row, and then nothing happens.
  const auto loadFriends = [&started] {
    if (auto* loads = kit::editable<ProtoSetting>(started.ProtoDB, "fb_friends_onoff")) loads->stringValue = "true";
  };
  // Called right away in case the settings are already loaded, and through the subscription in
  // case they are loaded or replaced later.
  loadFriends();
  const base::Subscription subscription = started.ProtoDB.IsLoaded().Changed.on(loadFriends);  // before the session
  game.run([&started] { return started.DLCStartupComplete.Value(); });
  game.run([] { return ModelRoot::Instance().SocialManager->FriendsUpdated; });
}

TEST_F(SigningIn, SigningInAgainKeepsTheCity) {
  using Source = sdk::TrackAuthenticationPromptSource;
  // The first round ties the city to the login. The second signs in with the same login through
  // Switch, which must lead back to this city and not to another one.
  for (const bool isSecond : {false, true}) {
    const auto signInTask =
        isSecond ? Accounts::Current()->Switch(Source::SettingsPage)
                 : Accounts::Current()->Connect(sdk::AuthenticationMethod::Facebook, Source::SettingsPage);
    if (isSecond) game.press("Network");
    game.fillIn("Name/View", "ben");
    game.fillIn("Secret/View", "long password");
    game.press("SignIn");
    // Only the first round has something to confirm. In the second the login already belongs to
    // the city, so a question would be left open and the task would not end.
    if (!isSecond) game.press("Buttons/Yes");
    game.run([&] { return signInTask.ended(); });
    EXPECT_TRUE(root.ClientPackages->Login().IsOwnCity());
  }
}

// The services lose the account while the player is asked whether to go to the city of a login.
TEST_F(SigningIn, ThePlayerStaysInTheCityIfTheAccountIsLostMeanwhile) {
  // Gives the login to a newly installed second player in advance. Connecting it from this city
  // therefore raises the question whether to go to the other one.
  backend.loop().call([&] {
    auto* accounts = backend.find<backend::Accounts>();
    accounts->addLogin("FB", *accounts->identifyNetworkUser("ben/long password"),
                       accounts->addInstall(std::nullopt).player, backend::Accounts::Proof::Given);
  });
  // Returns while that question is still open, so that each caller can decide how and when it is
  // answered.
  const auto connect = [&] {
    const auto connectTask = Accounts::Current()->Connect(sdk::AuthenticationMethod::Facebook,
                                                          sdk::TrackAuthenticationPromptSource::SettingsPage);
    game.fillIn("Name/View", "ben");
    game.fillIn("Secret/View", "long password");
    game.press("SignIn");
    return connectTask;
  };
  const auto declined = connect();
  game.press("Buttons/No");
  game.run([&] { return declined.ended(); });
  EXPECT_EQ(Accounts::Current()->GetFacebookState(), Accounts::FacebookState::Disconnected)
      << "this login belongs to the other city";

  const auto connectTask = connect();
  // The button is looked up before the account is lost and is tapped only after it.
  engine::SceneObject& yes = game.awaitWidget("Buttons/Yes");
  // The fault holds for one request, which the forced login below uses up. The answer "Yes" is
  // then given with an account that the services no longer know.
  backend.fault("identity", "accountNotFound", 1);
  const auto refreshing = root.ClientPackages->Sdk().Authentication()->Flow()->Login(true);
  game.run([&] { return refreshing.ended(); });
  // The handlers are called directly on the button found before, so the tap comes through whatever
  // the refresh has done to the screen meanwhile.
  engine::callAll(yes.get<engine::Button>()->tapped);
  game.run([&] { return connectTask.ended(); });
  EXPECT_EQ(Accounts::Current()->Error(), Accounts::ErrorState::Unknown);
  Accounts::Current()->OnScreenOpened();
  EXPECT_EQ(Accounts::Current()->Error(), Accounts::ErrorState::None) << "the page would open with an old error";
}

TEST_F(SigningIn, APasswordThatTheNetworkWouldRefuseIsAnsweredAtOnce) {
  const auto connectTask = Accounts::Current()->ToggleFacebook(sdk::TrackAuthenticationPromptSource::SettingsPage);
  game.fillIn("Name/View", "ben");
  // Seven characters are too few and eight are enough. The first try must bring up the trouble
  // message and leave the form usable for the second.
  for (const char* password : {"1234567", "12345678"}) {
    game.fillIn("Secret/View", password);
    game.press("SignIn");
    // The comparison goes through std::string, as comparing two char pointers would compare
    // addresses and not characters.
    if (password == std::string("1234567")) game.awaitWidget("Trouble");
  }
  game.press("Buttons/Yes");
  game.run([&] { return connectTask.ended(); });
  EXPECT_EQ(Accounts::Current()->GetFacebookState(), Accounts::FacebookState::Connected);
}

// The player's address from another of the publisher's games on this device. This game has no store for it, so the test
// adds one.
TEST_F(SigningIn, AnAddressOfAnotherGameIsRecognised) {
  sdk::InMemoryPreferences shared;
  // The store is held by reference, so the assignment below replaces the one that the running SDK
  // uses.
  sdk::SingularSsoTokenStore& store = *root.ClientPackages->Sdk().Authentication()->SsoTokenStore();
  store = sdk::SingularSsoTokenStore(std::make_shared<sdk::SsoTokenStorePreferences>(shared, "1"));
  // The store works on the local preferences. The hold is declared after them and so disposes of
  // the store before they are destroyed.
  const base::Hold alone([&] { store.Dispose(); });
  sdk::SsoTokenInfo tokenInfo;
  // The account, its address and the token are optional parts that start out empty, so each has to
  // be created before it can be filled.
  tokenInfo.UserAccount.emplace().Email.emplace().Id = "ada@example.com";
  tokenInfo.SsoToken.emplace().Token = "token";
  store.Save(tokenInfo);
  const auto row = engine::load<engine::SceneObject>("ui/account");  // from the settings
  engine::copy(*row, root.UIContext->DialogRoot.get(), engine::Attach::Fresh);
  EXPECT_EQ(game.awaitWidget("Face/Guest/Known/Title").get<engine::Label>()->text(), "Play as ada@example.com?");
  game.press("Face/Guest/Known/GoOn");
  game.run([&] { return !Accounts::Current()->IsWorking(); });
  EXPECT_EQ(Accounts::Current()->GetState(), Accounts::State::Anonymous);  // our services don't accept such a token
}

TEST_F(SigningIn, APlayerMayRecoverAFoundLogin) {
  LoginPrompts& prompts = root.ClientPackages->Prompts();
  using enum sdk::FrictionlessRecoveryChoice;
  // No button is pressed here: without ConfirmRecovery the answer has to come by itself.
  EXPECT_EQ(wait(prompts.Recover()), Cancel);  // this game's default
  prompts.ConfirmRecovery = AskToRecover;
  for (const char* answer : {"Buttons/Yes", "Buttons/No"}) {
    const auto prompt = prompts.Recover();
    game.press(answer);
    // "Yes" gives RecoverOrCreateAttached and "No" gives Cancel, the same as if nobody had been
    // asked.
    EXPECT_EQ(wait(prompt), std::string(answer) == "Buttons/Yes" ? RecoverOrCreateAttached : Cancel);
  }
}

// The services ask a captcha before they create an account, but the player can already play. Players who put it off are
// asked again in the settings.
using Newcomer = kit::ServedGame;
TEST_F(Newcomer, MayAnswerTheCaptchaNowOrLater) {
  // Has to come before play(), because the first login already runs into the captcha.
  backend.fault("identity", "captcha");
  const ModelRoot& root = game.play();
  EXPECT_FALSE(root.ClientPackages->LoggedIn.Value());
  const auto answer = [&](int sum) {
    game.fillIn("Answer/View", std::to_string(sum));
    game.press("Choices/Done");
  };
  game.awaitWords("What is");
  game.press("Choices/Back");
  game.press("Close");
  game.run([&] { return root.UIContext->DialogRoot->children().empty(); });
  game.stage.frames(2, 0.02);
  // The first captcha was put off, so the fault is set again for the login that the settings are
  // about to start.
  backend.fault("identity", "captcha");
  const kit::Browser browser;
  for (int taps = 0; taps < 2; ++taps) ShowSupport();
  const auto signing = Accounts::Current()->SignIn(sdk::TrackAuthenticationPromptSource::SettingsPage);
  game.awaitWords("What is");
  // The question is read before the wrong answer is given, because afterwards the same label has
  // other words in front of it.
  const std::string question = game.awaitWidget("Body").get<engine::Label>()->text();
  // Zero can't be right, as the smallest number word that is counted below stands for one.
  answer(0);
  game.awaitWords("That's not it. " + question);
  static constexpr const char* words[] = {"one", "two", "three", "four", "five", "six", "seven", "eight", "nine"};
  int sum = 0;
  // Adds up the number words before the question mark and skips the others. The list starts with
  // "one" at index 0, hence the + 1: "two" and "five" are found at 1 and 4 and add up to 2 + 5 =
  // 7.
  for (const std::string& word : base::split(question.substr(0, question.find('?')), " ")) {
    const auto found = std::ranges::find(words, word);
    if (found != std::end(words)) sum += static_cast<int>(found - words) + 1;
  }
  // 100 frames of 0.1 seconds make ten seconds of game time.
  game.stage.frames(100, 0.1);  // the player takes longer than the services may
  answer(sum);
  game.awaitWidget("Login");  // signing in goes on
  EXPECT_TRUE(root.ClientPackages->LoggedIn.Value());
  // A second help page would need some time to show, so the game runs on for 101 frames before the
  // addresses are counted.
  game.run([frames = 0]() mutable { return ++frames > 100; });
  EXPECT_EQ(std::ranges::count(browser.waitForAddresses(), '\n'), 1);  // the help page waited for the same login
}

}  // namespace
}  // namespace game
