// Whole stories of players and their accounts, over real sockets.
#include <filesystem>
#include <future>

#include <gmock/gmock-matchers.h>

#include "backend/players/players.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "tests/sdk/services/authentication/phone.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk {
namespace {

struct Accounts : testing::Test {
  // Each call is a new device with its own storage, already started, and all of them talk to the
  // fixture's backend. Tests hold their phones as local variables, so these are gone before the
  // backend is.
  std::shared_ptr<Phone> phone() {
    const auto newPhone = std::make_shared<Phone>(backend);
    newPhone->start();
    return newPhone;
  }
  // The next identity request is refused.
  void refuseLogin(const std::string& fault, const base::Value& detail = {}) {
    // The 1 limits the fault to a single request, so a retry or a second login meets a healthy
    // service.
    backend.fault("identity", fault, 1, detail);
  }
  backend::Backend backend{{}, backend::allServices()};
};

// Reduces a failed attach to its login error. A conflict carries no such error and becomes
// Unknown, so a test that expects a certain error also fails when a conflict comes instead. The
// text of the error must name its kind in both cases.
LoginError errorOf(const AttachResult& result) {
  EXPECT_FALSE(result.IsSuccessful());
  // A local copy, because get_if needs the address of something that lives on.
  const AttachError error = result.ErrorValue();
  const auto* info = std::get_if<LoginErrorInfo>(&error);
  EXPECT_THAT(result.ErrorInfo()->ToString(), testing::HasSubstr(info ? "LoginError: " : "AttachConflict: "));
  return info ? info->LoginError : LoginError::Unknown;
}

TEST_F(Accounts, AGuestStaysTheSamePlayer) {
  const auto anna = phone();
  const LoginResult first = anna->login();
  ASSERT_TRUE(first.IsSuccessful()) << first.ErrorInfo()->ToString();
  // The network is tried first without asking, and since it knows nobody, a new account is
  // created.
  EXPECT_EQ(anna->steps, (std::vector<std::string>{"facebook_auth connect_frictionless submit 4",
                                                   "facebook_auth connect_frictionless cancel 4",
                                                   "game_account create submit 10", "game_account create success 11"}));
  EXPECT_TRUE(anna->line->client->HasUserAuth());
  const Pid player = anna->player();
  anna->steps.clear();
  // A restart finds the stored account and refreshes it; neither the network nor the creation
  // appears in the steps any more.
  anna->start();
  EXPECT_TRUE(anna->login().IsSuccessful());
  EXPECT_EQ(anna->player(), player);
  EXPECT_EQ(anna->steps, (std::vector<std::string>{"game_account refresh submit 1", "game_account refresh success 2"}));

  // Logging out does not touch an account that no login could find again.
  EXPECT_TRUE(anna->line->wait(anna->flow().Logout()).IsSuccessful());
  EXPECT_FALSE(anna->line->client->HasUserAuth());
  // The second logout has nothing to end and says so instead of succeeding silently.
  EXPECT_EQ(anna->line->wait(anna->flow().Logout()).ErrorValue(), LogoutError::NotLoggedIn);
  EXPECT_TRUE(anna->login().IsSuccessful());
  EXPECT_EQ(anna->player(), player);
}

TEST_F(Accounts, ARenewalNeverBringsBackTheLastPlayer) {
  const auto anna = phone();
  ASSERT_TRUE(anna->login().IsSuccessful());
  const Pid first = anna->player();
  // The login for a new player is started but not awaited, so the renewal is requested while it is
  // under way. It must wait for the login and renew the new player, not the one still known when
  // it was called.
  const auto loginTask = anna->flow().LoginNew(false);
  const auto renewing = anna->flow().Renew();
  EXPECT_TRUE(anna->line->wait(renewing).IsSuccessful());
  EXPECT_TRUE(loginTask.ended());
  EXPECT_NE(anna->player(), first);
}

TEST_F(Accounts, AreKeptThroughTroubleAndForgottenOnlyWhenRefused) {
  const auto anna = phone();
  ASSERT_TRUE(anna->login().IsSuccessful());
  const Pid player = anna->player();
  // The suffix belongs to the stored key. Tests write to it directly to play damage from outside.
  const std::string key = std::string(AccountStorePreferences::DefaultPreferencesKey) + "_1";
  const std::string stored = anna->preferences.GetString(key);

  // Nothing, half of the real text, and texts that are not a list of accounts. Each time the same
  // player must return, so the login cannot depend on this one value.
  for (const std::string& damaged : {std::string(), stored.substr(0, stored.size() / 2), std::string("[{}]"),
                                     std::string("nothing"), std::string("[1]")}) {
    SCOPED_TRACE(damaged);
    anna->preferences.SetString(key, damaged);
    anna->start();
    EXPECT_TRUE(anna->login().IsSuccessful());
    EXPECT_EQ(anna->player(), player);
  }
  for (const char* trouble : {"503", "cut", "noData"}) {
    refuseLogin(trouble);
    anna->start();
    // The outcome of the login that meets the fault is left open. What counts is that the next one
    // still finds the same player, so the trouble has not cost the stored account.
    anna->login();
    EXPECT_TRUE(anna->login().IsSuccessful());
    EXPECT_EQ(anna->player(), player);
  }
  // A backup of the device restores an older token, and the clock may be wrong by years.
  const InMemoryPreferences backup = anna->preferences;
  // This login comes after the copy was taken, so the copy put back below is the older state.
  ASSERT_TRUE(anna->login().IsSuccessful());
  anna->preferences = backup;
  const auto wrong = std::make_shared<base::ManualClock>(base::Date::of(2014, 1, 1, 0, 0, 0, 0, base::DateKind::Utc));
  // Optional, so that the wrong clock can be taken away before the refusals below.
  std::optional<base::Hold> usesClock = base::useClock(wrong);
  anna->start();
  EXPECT_TRUE(anna->login().IsSuccessful());
  EXPECT_EQ(anna->player(), player);
  usesClock.reset();
  // Here the services say that the account is gone or its credentials are wrong. The first login
  // fails and gives the account up, and the second creates a new player.
  for (const char* refusal : {"accountNotFound", "invalidAccountCredentials"}) {
    refuseLogin(refusal);
    anna->start();
    // Read from the store, because the restarted flow has not logged in yet, and read in each
    // round, because the round before has changed the player.
    const Pid before = anna->package->AccountStore()->GetLastUsedAccount()->GameAccount->PlayerId;
    EXPECT_FALSE(anna->login().IsSuccessful());
    EXPECT_TRUE(anna->login().IsSuccessful());  // the device recovers by itself
    EXPECT_NE(anna->player(), before);
  }
}

TEST_F(Accounts, ThePlayerContinuesOnAnotherDeviceByEmail) {
  const auto anna = phone(), other = phone();
  ASSERT_TRUE(anna->login().IsSuccessful());
  const Pid player = anna->player();
  anna->address = "no address";
  EXPECT_EQ(errorOf(anna->attach(AuthenticationMethod::QorvaneEmailUnverified)), LoginError::InvalidEmailAddress);
  EXPECT_EQ(errorOf(anna->attach(AuthenticationMethod::QorvaneEmailAuthCode)), LoginError::Preconditions)
      << "only the other method leads to the account";
  anna->address = "anna@example.org";
  // With -1 the fault stays until it is set to 0, so retries inside the attach fail as well.
  backend.fault("identity", "cut", -1);
  EXPECT_EQ(errorOf(anna->attach(AuthenticationMethod::QorvaneEmailUnverified)), LoginError::NoConnection);
  backend.fault("identity", "cut", 0);
  // Two wrong codes are answered by asking again. The third entry is right, and the attach goes on
  // without starting over.
  anna->wrongCodes = 2;
  const AttachResult attached = anna->attach(AuthenticationMethod::QorvaneEmailUnverified);
  ASSERT_TRUE(attached.IsSuccessful()) << attached.ErrorInfo()->ToString();
  EXPECT_TRUE(attached.SuccessValue().UserAccount->Email->Verified);
  EXPECT_EQ(std::count(anna->asked.begin(), anna->asked.end(), "Invalid"), 2);
  EXPECT_EQ(anna->player(), player);

  // A guest on another device enters the same address: it is taken, and the guest may switch to that account. The
  // guest's own city is kept.
  ASSERT_TRUE(other->login().IsSuccessful());
  const Pid guest = other->player();
  const AttachResult conflict = other->attach(AuthenticationMethod::QorvaneEmailUnverified);
  ASSERT_FALSE(conflict.IsSuccessful());
  // The conflict brings the credentials that were just proven, so the switch below needs no second
  // code, and the player they lead to.
  const auto [login, owner] = std::get<AttachConflict>(conflict.ErrorInfo()->Error);
  EXPECT_EQ(owner, player);
  // The conflict alone changes nothing: the guest keeps playing until the login with these
  // credentials.
  EXPECT_EQ(other->player(), guest);
  const LoginResult switched = other->line->wait(other->flow().Login(login, false));
  ASSERT_TRUE(switched.IsSuccessful()) << switched.ErrorInfo()->ToString();
  EXPECT_EQ(other->player(), player);
  const auto accounts = other->package->AccountStore();
  EXPECT_EQ(accounts->GetAccounts().size(), 2u);
  AccountDetails newest = *other->flow().Account();
  // Without the stored mark, the newest token decides which account was used last. A minute is
  // added so that this one is clearly newer than the guest's.
  newest.QisToken->IssuedAt.ticks += 60 * base::TimeSpan::kSecond;
  accounts->Save(newest);
  other->preferences.DeleteKey(std::string(AccountStorePreferences::DefaultPreferencesKey) + "_1_last");
  EXPECT_EQ(accounts->GetLastUsedAccount()->GameAccount->PlayerId, player) << "older games did not store which it is";

  // Two devices of one player: neither locks out the other, whatever token it still has.
  anna->start(), other->start();
  // Both devices log in one after the other with the tokens they kept. If a login made the other
  // device's token worthless, the second would fail.
  EXPECT_TRUE(anna->login().IsSuccessful());
  EXPECT_TRUE(other->login().IsSuccessful());
  EXPECT_EQ(anna->player(), other->player());

  // After a logout, the other device returns to the city of its guest.
  ASSERT_TRUE(other->line->wait(other->flow().Logout()).IsSuccessful());
  ASSERT_TRUE(other->login().IsSuccessful());
  EXPECT_EQ(other->player(), guest);

  // A player who logs out can come back with the address.
  ASSERT_TRUE(anna->line->wait(anna->flow().Logout()).IsSuccessful());
  // Her only account was secured by the address, so nothing stays on the device. A guest's account
  // would have been kept.
  EXPECT_TRUE(anna->package->AccountStore()->GetAccounts().empty());
  anna->skipsCodes = true;
  // Leaving the question for the code unanswered counts as the player's own cancellation, not as a
  // failure of the service.
  EXPECT_EQ(anna->line->wait(anna->flow().Login(AuthenticationMethod::QorvaneEmailUnverified, true))
                .ErrorInfo()
                ->Error.LoginError,
            LoginError::SecuringCanceledLogin);
  anna->skipsCodes = false;
  ASSERT_TRUE(anna->line->wait(anna->flow().Login(AuthenticationMethod::QorvaneEmailUnverified, true)).IsSuccessful());
  EXPECT_EQ(anna->player(), player);
}

TEST_F(Accounts, ASocialNetworkCreatesAttachesAndRecovers) {
  const auto anna = phone(), other = phone();
  ASSERT_TRUE(anna->login().IsSuccessful());
  // No user is set for the network yet, so its question is cancelled. Attaching and logging in
  // must report this in the same way.
  EXPECT_EQ(errorOf(anna->attach(AuthenticationMethod::Facebook)), LoginError::SecuringCanceledLogin);
  const LoginResult cancelled = anna->line->wait(anna->flow().Login(AuthenticationMethod::Facebook, true));
  EXPECT_EQ(cancelled.ErrorValue().LoginError, LoginError::SecuringCanceledLogin);
  anna->networkUser = "anna/long password";
  std::vector<Snid> registered;
  const auto subscription = anna->flow().Registered.on([&](Snid network) { registered.push_back(network); });
  ASSERT_TRUE(anna->attach(AuthenticationMethod::Facebook).IsSuccessful());
  // Checked before the second attach, which succeeds although the network is connected already.
  EXPECT_EQ(registered, std::vector{Snid::Facebook});
  EXPECT_TRUE(anna->attach(AuthenticationMethod::Facebook).IsSuccessful());  // it is already connected

  // On a new device where the network knows the player, the login needs no questions.
  other->networkUser = anna->networkUser;
  // Signs in at the network alone, before the game's login, as if the player had used it on this
  // device earlier.
  other->line->wait(other->network->Login({}));
  ASSERT_TRUE(other->login().IsSuccessful());
  EXPECT_EQ(other->player(), anna->player());
  // The one question is whether to recover the city that was found; neither a password nor a code
  // is asked for.
  EXPECT_EQ(other->asked, std::vector<std::string>{"recover?"});

  // A player who chooses to start over there gets a new city, and the login stays with the old one.
  const auto third = phone();
  third->recovers = FrictionlessRecoveryChoice::Cancel;
  third->networkUser = anna->networkUser;
  third->line->wait(third->network->Login({}));
  ASSERT_TRUE(third->login().IsSuccessful());
  EXPECT_NE(third->player(), anna->player());
  // Declining the recovery left the network's account with the first city, so attaching it to the
  // new one is a conflict.
  const AttachResult conflict = third->attach(AuthenticationMethod::Facebook);
  ASSERT_FALSE(conflict.IsSuccessful());
  EXPECT_TRUE(std::holds_alternative<AttachConflict>(conflict.ErrorInfo()->Error));
  EXPECT_TRUE(third->network->IsLoggedIn());  // the player may still switch with it

  // The wrong password is another user.
  const auto thief = phone();
  thief->networkUser = "anna/guessed password";
  // The false asks for an existing account. A user the services do not know is then refused, where
  // true would create a city for them.
  EXPECT_FALSE(thief->line->wait(thief->flow().Login(AuthenticationMethod::Facebook, false)).IsSuccessful());
}

// Otherwise the next guest on this phone would need no password for Ben's city.
TEST_F(Accounts, AnotherPlayersNetworkLoginDoesNotStay) {
  const auto ben = phone();
  ben->networkUser = "ben/long password";
  ASSERT_TRUE(ben->login().IsSuccessful());
  ASSERT_TRUE(ben->attach(AuthenticationMethod::Facebook).IsSuccessful());
  ben->start();
  ASSERT_TRUE(ben->login().IsSuccessful());
  (void)ben->network->Init({}, {});
  // The account has this login attached, so neither the restart nor the refresh may remove it.
  EXPECT_TRUE(ben->network->IsLoggedIn()) << "his own login stays";

  // How Lena leaves the conflict: the game is killed while the question is open, she declines, or
  // she switches to Ben's city and the game is killed there. Each way must lead back to her own
  // city without Ben's login.
  enum class End { KilledWhenAsked, Declined, KilledInTheOtherCity };
  for (const End end : {End::KilledWhenAsked, End::Declined, End::KilledInTheOtherCity}) {
    for (const bool hasOwn : {false, true}) {  // a login at the network, which she has left on this phone
      SCOPED_TRACE(std::to_string(static_cast<int>(end)) + (hasOwn ? " with an own login" : ""));
      const auto lena = phone();
      ASSERT_TRUE(lena->login().IsSuccessful());
      const Pid player = lena->player();
      // The rounds share one backend, so the name includes the player's number. Otherwise a later
      // round would meet an account that an earlier one had attached.
      lena->networkUser = "lena" + std::to_string(player.Value()) + "/long password";
      if (hasOwn) {
        ASSERT_TRUE(lena->attach(AuthenticationMethod::Facebook).IsSuccessful());
        // Signs out at the network only. Her account keeps the connection, so the case covers an
        // own login that is attached but not present on the phone.
        lena->network->Logout();
      }
      // Copied before anything happens, to be put back as the current account in the last of the
      // three ends.
      const AccountDetails before = *lena->flow().Account();
      lena->networkUser = ben->networkUser;
      const AttachResult conflict = lena->attach(AuthenticationMethod::Facebook);
      ASSERT_FALSE(conflict.IsSuccessful());
      const AttachError error = conflict.ErrorInfo()->Error;
      EXPECT_TRUE(lena->network->IsLoggedIn());  // until she has decided
      if (end == End::Declined) lena->line->wait(lena->flow().LogOutOfOtherNetworks());
      if (end == End::KilledInTheOtherCity) {
        const LoginCredentials login = std::get<AttachConflict>(error).LoginCredentials;
        // After the switch, Ben's login belongs to the current account and is stored. Before it,
        // the login must exist in memory only, as the other branch checks.
        ASSERT_TRUE(lena->line->wait(lena->flow().Login(login, false)).IsSuccessful());
        EXPECT_EQ(lena->player(), ben->player());
        EXPECT_TRUE(lena->preferences.HasKey(FacebookWrapperStandIn::UserKey));
        lena->start();
        // Now the stored network login and the current account belong to different players, which
        // the next login has to notice.
        lena->package->AccountStore()->Save(before);  // her city is still the one on this phone
      } else {
        // Nothing is on the device yet, so killing the game at the question leaves nothing to
        // clean up.
        EXPECT_FALSE(lena->preferences.HasKey(FacebookWrapperStandIn::UserKey));
        if (end == End::KilledWhenAsked) lena->start();
      }
      backend.setUnreachable(end == End::KilledInTheOtherCity);  // also without a connection
      // Its result does not matter, and without a connection it cannot succeed. The foreign login
      // must be gone afterwards all the same, so the check may not depend on an answer from the
      // services.
      lena->login();
      backend.setUnreachable(false);
      EXPECT_FALSE(lena->preferences.HasKey(FacebookWrapperStandIn::UserKey));
      EXPECT_FALSE(lena->network->IsLoggedIn());
      ASSERT_TRUE(lena->login().IsSuccessful());
      EXPECT_EQ(lena->player(), player);
    }
  }
}

TEST_F(Accounts, ASignOnTokenReplacesTheNextLogin) {
  const auto anna = phone();
  anna->networkUser = "anna/long password";
  // With true, a user whom the services do not know gets a new account, and a token for signing on
  // is stored beside it.
  ASSERT_TRUE(anna->line->wait(anna->flow().Login(AuthenticationMethod::Facebook, true)).IsSuccessful());
  const Pid player = anna->player();
  ASSERT_TRUE(anna->package->SsoTokenStore()->Get());
  anna->start();
  ASSERT_TRUE(anna->login().IsSuccessful());
  (void)anna->network->Init({}, {});
  EXPECT_TRUE(anna->network->IsLoggedIn()) << "the login that created the account belongs to it";
  // Deletes the accounts but not the token, which is then the only trace of the player on the
  // device.
  anna->package->AccountStore()->DeleteAll();  // like another app of the same publisher
  anna->start();
  // Asking for a new player ignores the token. It still leads to the old one, as the conflict
  // below shows.
  ASSERT_TRUE(anna->line->wait(anna->flow().LoginNew(false)).IsSuccessful());
  const AttachResult conflict = anna->attach(AuthenticationMethod::QorvaneSso);
  ASSERT_FALSE(conflict.IsSuccessful());
  EXPECT_EQ(std::get<AttachConflict>(conflict.ErrorInfo()->Error).PlayerId, player);
  anna->package->AccountStore()->DeleteAll();
  anna->start();
  // An ordinary login without any account finds the token and offers the player it belongs to,
  // instead of creating a guest.
  ASSERT_TRUE(anna->login().IsSuccessful());
  EXPECT_EQ(anna->player(), player);
  EXPECT_EQ(anna->asked.back(), "recover?");
  ASSERT_TRUE(anna->line->wait(anna->flow().Logout()).IsSuccessful());
  // The logout deletes the token as well; otherwise the next login would offer the same player
  // again.
  EXPECT_FALSE(anna->package->SsoTokenStore()->Get());
}

TEST_F(Accounts, AChallengeIsAnsweredByACode) {
  const auto anna = phone();
  ASSERT_TRUE(anna->login().IsSuccessful());
  // The address has to belong to the account first, since the challenge below offers a code sent
  // to it.
  ASSERT_TRUE(anna->attach(AuthenticationMethod::QorvaneEmailUnverified).IsSuccessful());
  // The form in which the services list the ways to answer: the method's name, with the address it
  // uses and a label.
  const base::Value detail = base::Value::map(
      {{"security_challenge_options",
        base::Value::map({{"email_authcode", base::Value::map({{"id", anna->address}, {"label", ""}})}})}});
  const Pid player = anna->player();
  refuseLogin("securityChallenge", detail);
  anna->start();
  // One call is enough: the question for the code and the repeated request happen inside this
  // login.
  EXPECT_TRUE(anna->login().IsSuccessful());
  EXPECT_EQ(anna->player(), player);

  anna->networkUser = "anna/long password";
  // The same challenge may meet an attach and, below, a login by network on a device that has no
  // account yet.
  refuseLogin("securityChallenge", detail);
  EXPECT_TRUE(anna->attach(AuthenticationMethod::Facebook).IsSuccessful());
  const auto other = phone();
  other->networkUser = anna->networkUser;
  refuseLogin("securityChallenge", detail);
  EXPECT_TRUE(other->line->wait(other->flow().Login(AuthenticationMethod::Facebook, false)).IsSuccessful());
  EXPECT_EQ(other->player(), player);

  // Without any option there is nothing to ask the player, so the challenge itself becomes the
  // error.
  refuseLogin("securityChallenge");  // without a way to answer it
  anna->start();
  EXPECT_EQ(anna->login().ErrorValue().LoginError, LoginError::SecurityChallenge);
  anna->skipsCodes = true;
  refuseLogin("securityChallenge", detail);
  EXPECT_EQ(anna->login().ErrorValue().LoginError, LoginError::SecuringCanceledLogin);
  // Neither the unanswerable challenge nor the cancelled one counts as a refusal of the account,
  // so the next login finds the same player.
  EXPECT_TRUE(anna->login().IsSuccessful());
  EXPECT_EQ(anna->player(), player);
}

TEST_F(Accounts, SecretsAreStoredOnlyWhereTheyAreNeeded) {
  // Created before the phone, so that the lines of its start and first login are searched, too.
  LogRecorder log;
  const auto anna = phone();
  anna->networkUser = "anna/long password";
  ASSERT_TRUE(anna->login().IsSuccessful());
  ASSERT_TRUE(anna->attach(AuthenticationMethod::Facebook).IsSuccessful());
  ASSERT_TRUE(anna->attach(AuthenticationMethod::QorvaneEmailUnverified).IsSuccessful());
  const AccountDetails& account = *anna->flow().Account();
  // One text gathers what might be shown or sent: the account's description, the log and the steps
  // reported to analytics.
  std::string text = account.ToString();
  for (const std::string& line : log.take()) text += line + "\n";
  for (const std::string& step : anna->steps) text += step + "\n";
  for (const std::string& secret :
       {account.InstallCredentials->Secret, account.QisToken->Token, account.SsoToken->Token, anna->networkUser})
    EXPECT_THAT(text, testing::Not(testing::HasSubstr(secret)));
  using std::filesystem::perms;
  // The comparison is exact: the owner may read and write the file, and no right for the group or
  // others may be added.
  EXPECT_EQ(std::filesystem::status(anna->folder.file("accounts.json")).permissions(),
            perms::owner_read | perms::owner_write);
}

TEST_F(Accounts, OnlyDevelopersMayPlayAsAnotherPlayer) {
  // A second backend that differs from the fixture's in allowing cheats. The helper phone() would
  // use the wrong one, so the developer's phone is built and started by hand.
  backend::Backend open({.allowCheats = true}, backend::allServices());
  const auto anna = phone();
  const auto developer = std::make_shared<Phone>(open);
  developer->start();
  const Pid other(int64_t{20000000077});
  // The players belong to the backend's loop, so the city is written there. The call returns after
  // it has run, which keeps the captured references valid.
  open.loop().call([&] {
    backend::StoredSave city;
    city.BlobText = "{}";
    city.Cas = 1;
    open.find<backend::Players>()->writeSave(other, city);
  });
  for (const auto& user : {anna, developer}) {
    ASSERT_TRUE(user->login().IsSuccessful());
    const auto impersonation = user->line->wait(IdentityService(user->line->client).Impersonate(other));
    ASSERT_EQ(impersonation.IsSuccessful(), user == developer);
    // The ordinary player has been refused, so there is no success value to go on with.
    if (user == anna) continue;
    const Pid ownPid = user->player();
    ASSERT_TRUE(user->line->wait(user->flow().Impersonate(impersonation.SuccessValue())).IsSuccessful());
    // The session now belongs to the other player, while ownPid was read before and is needed for
    // the comparison at the end.
    EXPECT_EQ(user->line->client->Session()->PlayerId(), other);
    // Attaching now would connect the developer's network login to somebody else's account.
    EXPECT_EQ(errorOf(user->attach(AuthenticationMethod::Facebook)), LoginError::Impersonating);
    // Ends the impersonation without harm to the own account, to which the next login returns and
    // which can be secured as before.
    ASSERT_TRUE(user->line->wait(user->flow().Logout()).IsSuccessful());
    ASSERT_TRUE(user->login().IsSuccessful());
    EXPECT_EQ(user->player(), ownPid);
    EXPECT_TRUE(user->attach(AuthenticationMethod::QorvaneEmailUnverified).IsSuccessful());
  }
}

TEST_F(Accounts, ANewAddressTakesThePlaceOfTheOld) {
  const auto anna = phone();
  ASSERT_TRUE(anna->login().IsSuccessful());
  // A guest has no address that could be verified.
  EXPECT_EQ(anna->line->wait(anna->flow().VerifyAccount()).ErrorValue().Error, VerifyError::Preconditions);
  anna->skipsCodes = true;  // the address can be verified later
  ASSERT_TRUE(anna->attach(AuthenticationMethod::QorvaneEmailUnverified).IsSuccessful());
  EXPECT_FALSE(anna->flow().Account()->UserAccount->Email->Verified);
  const Pid player = anna->player();  // with a typo in the address, the code would never arrive
  // The unverified address could not bring the player back, so the logout must keep the account on
  // the device, as it does for a guest.
  ASSERT_TRUE(anna->line->wait(anna->flow().Logout()).IsSuccessful());
  ASSERT_TRUE(anna->login().IsSuccessful());
  EXPECT_EQ(anna->player(), player);
  anna->skipsCodes = false;
  const VerifyResult verified = anna->line->wait(anna->flow().VerifyAccount());
  ASSERT_TRUE(verified.IsSuccessful()) << verified.ErrorInfo()->ToString();
  EXPECT_TRUE(verified.SuccessValue().UserAccount->Email->Verified);
  // Once verified, another request is answered by its own error, so that the game need not ask for
  // a code.
  EXPECT_EQ(anna->line->wait(anna->flow().VerifyAccount()).ErrorValue().Error, VerifyError::AlreadyVerified);
  anna->address = "new@example.org";
  // Replaces the address on the same account, which is different from attaching: a second address
  // could not be attached.
  const AttachResult changed = anna->line->wait(anna->flow().UpdateEmail());
  ASSERT_TRUE(changed.IsSuccessful()) << changed.ErrorInfo()->ToString();
  EXPECT_EQ(changed.SuccessValue().UserAccount->Email->Id, "new@example.org");
}

// Earlier versions of the game let others play before the address was verified.
TEST_F(Accounts, AnUnverifiedAddressLeadsBackToItsPlayerOnThisDevice) {
  using enum AuthenticationMethod;
  const auto device = phone();
  ASSERT_TRUE(device->login().IsSuccessful());
  const Pid guest = device->player();
  // Creates a second player beside the guest. The device now holds two accounts.
  ASSERT_TRUE(device->line->wait(device->flow().LoginNew(false)).IsSuccessful());
  const Pid anna = device->player();
  device->skipsCodes = true;
  ASSERT_TRUE(device->attach(QorvaneEmailUnverified).IsSuccessful());
  // Makes this account's token the newest by a minute. If time alone decided, the login below
  // would choose it over the guest.
  AccountDetails newest = *device->flow().Account();
  newest.QisToken->IssuedAt.ticks += 60 * base::TimeSpan::kSecond;
  device->package->AccountStore()->Save(newest);
  device->networkUser = "tom/long password";
  // A third player, secured by a network, is logged in and out again. This leaves the device
  // without a current account, so the next login must choose between the other two.
  ASSERT_TRUE(device->line->wait(device->flow().Login(Facebook, true)).IsSuccessful());
  ASSERT_TRUE(device->line->wait(device->flow().Logout()).IsSuccessful());
  ASSERT_TRUE(device->login().IsSuccessful());
  EXPECT_EQ(device->player(), guest) << "a guest has no other way back";

  device->skipsCodes = false;
  // The guest enters the address and this time proves it by the code, which reveals that it
  // belongs to the other player.
  const AttachResult conflict = device->attach(QorvaneEmailUnverified);
  ASSERT_FALSE(conflict.IsSuccessful());
  const auto [login, owner] = std::get<AttachConflict>(conflict.ErrorInfo()->Error);
  EXPECT_EQ(owner, anna);
  ASSERT_TRUE(device->line->wait(device->flow().Login(login, false)).IsSuccessful());
  EXPECT_EQ(device->player(), anna);
  // The code given for the conflict also verifies the address for good.
  EXPECT_TRUE(device->flow().Account()->UserAccount->Email->Verified);
}

TEST_F(Accounts, RunOneOperationAtATime) {
  const auto anna = phone();
  // Both are started before either is awaited. If they ran side by side, each would create its own
  // guest, and the two players would differ.
  const auto first = anna->flow().Login(true), second = anna->flow().Login(true);
  const Pid player = anna->line->wait(first).SuccessValue().GameAccount->PlayerId;
  EXPECT_EQ(anna->line->wait(second).SuccessValue().GameAccount->PlayerId, player);
  anna->flow().Dispose();
  // A disposed flow refuses new work with a result instead of leaving the caller waiting.
  EXPECT_EQ(anna->login().ErrorValue().LoginError, LoginError::Preconditions);
}

// By then, the preferences are gone, too.
TEST_F(Accounts, AnAnswerAfterTheEndOfTheGameChangesNothing) {
  const auto anna = phone();
  anna->networkUser = "anna/long password";
  ASSERT_TRUE(anna->login().IsSuccessful());
  ASSERT_TRUE(anna->attach(AuthenticationMethod::Facebook).IsSuccessful());
  // The empty text stands for an ordinary answer. Neither a success nor a refusal may have an
  // effect once the game has ended.
  for (const char* answer : {"", "accountNotFound"}) {
    anna->start();
    if (*answer) refuseLogin(answer);
    std::promise<void> ended;
    // Blocks the backend's loop until the promise is kept. The login is thus sent first, the
    // package disposed next, and the answer comes last, whatever the speed of the threads.
    backend.loop().post([&] { ended.get_future().wait(); });  // the services cannot answer before this
    const auto logging = anna->flow().Login(true);
    anna->package->Dispose();
    ended.set_value();
    EXPECT_FALSE(anna->line->wait(logging).IsSuccessful());
    EXPECT_FALSE(anna->line->client->HasUserAuth());
    // Even the refusal, which would otherwise sign the player out at the network, leaves the
    // stored login alone.
    EXPECT_TRUE(anna->preferences.HasKey(FacebookWrapperStandIn::UserKey));
  }
}

TEST_F(Accounts, ARefusedPlayerLeavesNoLoginToTheNext) {
  const auto anna = phone();
  anna->recovers = FrictionlessRecoveryChoice::Cancel;  // this game's default
  anna->networkUser = "anna/long password";
  // The refusal may come in the middle of a game or right after a restart, when the network's
  // login has just been restored.
  for (const bool startsAnew : {false, true}) {
    ASSERT_TRUE(anna->login().IsSuccessful());
    ASSERT_TRUE(anna->attach(AuthenticationMethod::Facebook).IsSuccessful());
    const std::string player = anna->player().ToString();
    // Frees the network's user in the services, which run on another thread; the call waits until
    // this is done.
    backend.loop().call([&] { backend.find<backend::Accounts>()->forgetPlayer(player); });
    if (startsAnew) anna->start();
    refuseLogin("accountNotFound");
    EXPECT_FALSE(anna->login().IsSuccessful());
    // If the login stayed, it would pass to the guest who is created next.
    EXPECT_FALSE(anna->network->IsLoggedIn());
    ASSERT_TRUE(anna->login().IsSuccessful());
    EXPECT_FALSE(anna->flow().Account()->UserAccount);
  }
}

// Adds the social network to an account. The player is asked who they are there, and answers by `answer`.
static auto attachAsking(auto& phone, const base::TaskSource<base::OptText>& answer) {
  // The question stays open until the test completes the source. The copy in the lambda shares its
  // task with the test's own, so the answer arrives here.
  phone.network->AskUser = [answer] { return answer.task(); };
  return phone.flow().Attach(AuthenticationMethod::Facebook);
}

TEST_F(Accounts, ALoginIsRenewedWhileAQuestionIsOpen) {
  const auto anna = phone();
  ASSERT_TRUE(anna->login().IsSuccessful());
  const Pid player = anna->player();
  const base::TaskSource<base::OptText> open;
  const auto attaching = attachAsking(*anna, open);
  // Waiting for the player does not count as an operation. Otherwise the refresh below would have
  // to wait for an answer that may never come.
  EXPECT_FALSE(anna->flow().IsBusy());
  EXPECT_TRUE(anna->line->wait(anna->flow().Login(true)).IsSuccessful());
  EXPECT_FALSE(attaching.ended());
  const auto secondLogin = anna->flow().Login(true);  // the answer comes during this login
  // The attach can go on from here, but a login is running. Both must succeed one after the other,
  // and neither may overwrite the other's account.
  open.tryDone("anna/long password");
  EXPECT_TRUE(anna->line->wait(attaching).IsSuccessful());
  EXPECT_TRUE(anna->line->wait(secondLogin).IsSuccessful());
  EXPECT_EQ(anna->player(), player);
  EXPECT_TRUE(anna->flow().Account()->UserAccount);
}

// A refresh meanwhile can neither ask a second question nor take away the account for which the first one is.
TEST_F(Accounts, AnOpenQuestionKeepsItsAccount) {
  // Two of these would normally cost the stored account, and the third would normally ask the
  // player something.
  for (const std::string refusal : {"accountNotFound", "invalidAccountCredentials", "captcha"}) {
    SCOPED_TRACE(refusal);
    const auto anna = phone();
    ASSERT_TRUE(anna->login().IsSuccessful());
    const Pid player = anna->player();
    const base::TaskSource<base::OptText> open;
    const auto attaching = attachAsking(*anna, open);
    refuseLogin(refusal);
    EXPECT_FALSE(anna->line->wait(anna->flow().Login(true)).IsSuccessful());
    // The rounds share a backend, and another password is another user of the network. Including
    // the refusal in it gives each round a user who is not attached yet.
    open.tryDone("anna/password for " + refusal);
    EXPECT_TRUE(anna->line->wait(attaching).IsSuccessful());
    EXPECT_EQ(anna->player(), player);
  }
}

// The game still shows the city of a player whom the services have lost.
TEST_F(Accounts, ALostPlayersCityIsLeftOnlyWithPermission) {
  const auto anna = phone(), ben = phone();
  anna->networkUser = ben->networkUser = "ben/long password";
  ASSERT_TRUE(ben->login().IsSuccessful());
  ASSERT_TRUE(ben->attach(AuthenticationMethod::Facebook).IsSuccessful());
  ASSERT_TRUE(anna->login().IsSuccessful());
  refuseLogin("accountNotFound");
  ASSERT_FALSE(anna->login().IsSuccessful());
  bool mayLeave = false;
  // Returns the variable's value at the time of the question, so the same login can be tried first
  // without permission and then with it.
  anna->flow().ConfirmPlayerChange = [&] { return base::finished(mayLeave); };
  const auto enter = [&] { return anna->line->wait(anna->flow().Login(AuthenticationMethod::Facebook, false)); };
  EXPECT_FALSE(enter().IsSuccessful());
  // The refused change must not leave Ben's session behind in the client.
  EXPECT_FALSE(anna->line->client->HasUserAuth());
  mayLeave = true;
  EXPECT_TRUE(enter().IsSuccessful());
  EXPECT_EQ(anna->player(), ben->player());
}

// A friend who signs in on anna's phone must not take her city's login away.
TEST_F(Accounts, ALoginIsNotReplacedByAnotherOfItsKind) {
  const auto anna = phone(), other = phone();
  ASSERT_TRUE(anna->login().IsSuccessful());
  anna->networkUser = other->networkUser = "anna/long password";
  ASSERT_TRUE(anna->attach(AuthenticationMethod::Facebook).IsSuccessful());
  ASSERT_TRUE(anna->attach(AuthenticationMethod::QorvaneEmailUnverified).IsSuccessful());
  // Otherwise the network would still know anna, and the attach would not ask who the player is.
  anna->network->Logout();
  anna->networkUser = "tom/another password";
  anna->address = "tom@example.org";
  anna->skipsCodes = true;
  // The kind of login is what counts: the account has one of each, so other users of the same
  // kinds are refused and no conflict or replacement follows.
  for (const auto method : {AuthenticationMethod::Facebook, AuthenticationMethod::QorvaneEmailUnverified})
    EXPECT_EQ(errorOf(anna->attach(method)), LoginError::AuthMethodAlreadyAttached);
  // The friend may have signed in at the network during the attempt, and that login must not stay
  // on her phone.
  EXPECT_FALSE(anna->network->IsLoggedIn());
  // A fresh device shows what the services have stored, not just what her phone remembers: the
  // first user and the first address still lead to her.
  ASSERT_TRUE(other->line->wait(other->flow().Login(AuthenticationMethod::Facebook, false)).IsSuccessful());
  EXPECT_EQ(other->player(), anna->player());
  EXPECT_EQ(other->flow().Account()->UserAccount->Email->Id, "anna@example.org");
}

TEST_F(Accounts, KeepTheGamesMetadata) {
  const auto anna = phone();
  ASSERT_TRUE(anna->login().IsSuccessful());
  // Set before the attach, whose answer brings new account details. The game's own data must be
  // carried over into them.
  anna->flow().SetMetadata(base::Value::map({{"seen", 3}}));
  ASSERT_TRUE(anna->attach(AuthenticationMethod::QorvaneEmailUnverified).IsSuccessful());
  EXPECT_EQ(anna->flow().Account()->Metadata["seen"].asInt(), 3);
  // No other operation follows before the restart, so setting the metadata has to store it by
  // itself.
  anna->flow().SetMetadata(base::Value::map({{"seen", 4}}));
  anna->start();
  ASSERT_TRUE(anna->login().IsSuccessful());
  EXPECT_EQ(anna->flow().Account()->Metadata["seen"].asInt(), 4);
}

// A network whose initialisation never ends, while its other methods answer at once. Whatever
// waits for Init must therefore give up by time.
struct SilentNetwork final : FacebookWrapperBase {
  bool IsInitialized() const override { return false; }
  bool IsLoggedIn() const override { return false; }
  std::optional<FacebookAccessToken> CurrentAccessToken() const override { return std::nullopt; }
  Task<> Init(std::string, base::OptText) override { return never.task(); }
  Task<FacebookLoginResult> Login(std::vector<std::string>) override { return base::finished(FacebookLoginResult()); }
  void Logout() override {}
  // Holds the task that Init hands out. The test has to cancel it in the end.
  TaskSource<> never;
};

TEST(SocialNetwork, DoesNotDelayTheLoginIfItDoesNotAnswer) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold time = base::useClock(clock);
  const auto network = std::make_shared<SilentNetwork>();
  const auto channel = std::make_shared<LoginChannelFacebook>(network, LoginChannelFacebookSettings());
  // Both wait for the same initialisation, so one passage of time tests the limit for each of
  // them.
  const auto login = channel->LoginFrictionless();
  const auto logout = channel->Logout();
  // One second before the limit both must still wait; the two seconds added next lead to one
  // second beyond it.
  clock->advance(LoginChannelFacebook::kSilentSeconds - 1);
  EXPECT_FALSE(login.ended() || logout.ended());
  clock->advance(2);
  base::MainThread::queue()->run();  // the delay ends there if an earlier test had a main thread
  // Giving up is a normal result: the tasks themselves succeed, and their values say that the
  // login and the logout did not.
  ASSERT_TRUE(login.succeeded() && logout.succeeded());
  EXPECT_FALSE(login.value().IsSuccessful() || logout.value().IsSuccessful());
  network->never.tryCancel();  // the pending task holds the channel, which holds the network
}

}  // namespace
}  // namespace sdk
