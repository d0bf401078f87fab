/*
 * Runs a whole backend in a temporary folder and calls its services over HTTP as a device would,
 * then checks the answers, the files on disk and what is left after a restart. Requests mostly go
 * through send(), which leaves the HTTP status in a field, so it must be checked before the next
 * request replaces it. Time comes from a clock that the tests move by hand. Where a test touches
 * the backend's own objects, it does so on the backend's loop. A second fixture builds on the
 * first: it deletes a player and searches the files for her name and id.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "backend/game/neighbours.h"
#include "backend/players/accounts.h"
#include "backend/players/storage.h"
#include "backend/players/stored_file.h"
#include "backend/services/captchas.h"
#include "backend/services/chat.h"
#include "backend/services/payments.h"
#include "backend/services/table.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "tests/kit/fetch.h"
#include "tests/kit/full_disk.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/raw_client.h"
#include "tests/kit/visits.h"

namespace backend {
namespace {

using base::Value;

// A player's device as the services see it.
class PlayersServices : public testing::Test {
 protected:
  // A null body sends no content, while an empty map sends {}. The answer is parsed only for
  // status 200; for another status the caller gets a null value and has to look at the status
  // field.
  Value send(const std::string& method, const std::string& path, const Value& body, const std::string& token = "") {
    base::HttpCall call;
    call.method = method;
    call.url = backend->url() + path;
    if (!token.empty()) call.headers = {{"Authorization", "token " + token}};
    if (!body.isNull()) call.body = base::writeJson(body);
    call.timeoutSeconds = 5;
    const kit::Response answer = kit::fetch(std::move(call));
    status = answer.status;
    return status == 200 ? base::parseJson(answer.text) : Value();
  }
  Value callIdentity(const std::string& method, const std::string& path, const Value& body,
                     const std::string& token = "") {
    return send(method, "qis/v2/app/1/" + path, body, token);
  }
  // Without a code this names an address but proves nothing. Several tests depend on the
  // difference between the two.
  static Value mail(const std::string& address, const std::string& code = "") {
    return Value::map({{"login", Value::map({{"type", "EMAIL_AUTHCODE"}, {"id", address}, {"secret", code}})}});
  }
  static std::string token(const Value& answer) { return std::string(answer["data"]["qis_token"]["token"].asText()); }
  static std::string player(const Value& answer) {
    return std::string(answer["data"]["game_account"]["player_id"].asText());
  }
  // The identity service reports these refusals inside an answer with status 200. For another
  // status send() has thrown the text away, so there is no category to find.
  static std::string_view errorCategoryOf(const Value& answer) { return answer["error_data"]["category"].asText(); }

  // Stands in for reading the e-mail. The backend runs in this process and prints the code, so
  // capturing the standard output around the request catches it. The code begins after the last "
  // is ", which is four characters long, and ends before the next dot: "... is 123456." gives
  // 123456.
  std::string codeFor(const std::string& address) {
    testing::internal::CaptureStdout();
    callIdentity("POST", "auth_code/request", mail(address));
    const std::string console = testing::internal::GetCapturedStdout();
    const size_t begin = console.rfind(" is ") + 4;
    return console.substr(begin, console.find('.', begin) - begin);
  }
  // Takes the answer to account/create and makes the address a login of that account. The
  // installation's credentials and its token show which account is meant, and the code shows that
  // the address belongs to the caller.
  Value proveAddress(const Value& created, const std::string& address) {
    const Value install = created["data"]["install_credentials"];
    return callIdentity("POST", "token/refresh",
                        Value::map({{"install_credentials", install},
                                    {"token", token(created)},
                                    {"security_challenge_login", mail(address, codeFor(address))["login"]}}));
  }

  // Sends a request from a client that disconnects before the answer arrives.
  void sendAndHangUp(const std::string& path, const std::string& headers, const std::string& body) {
    std::optional<kit::RawClient> client;
    client.emplace(backend->address().port, "POST /" + backend->address().secret + "/" + path +
                                                " HTTP/1.1\r\nHost: localhost\r\nExpect: 100-continue\r\n" + headers +
                                                "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n");
    // Expect: 100-continue makes the server answer the headers before the body is sent. Waiting
    // for that means it has already accepted the request when the connection ends.
    client->receiveSome();
    // While this runs on the loop, the loop cannot read from the connection. The backend therefore
    // finds the complete body and the closed connection together, and has to carry out a request
    // whose sender has gone.
    backend->loop().call([&] {
      client->send(body);
      client.reset();
    });
  }

  // The old backend has to end before the new one opens the same folder, so it is reset first; the
  // assignment alone would build the new one while the old one still runs. Changes that a test
  // made to options take effect here.
  void restart() {
    backend.reset();
    backend = std::make_unique<Backend>(options, allServices());
  }

  // The clock is set before the backend is made and stays until the backend is gone, because
  // fields are built in this order and destroyed in reverse. A field that the backend depends on
  // belongs above it.
  const std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  base::TempFolder folder;
  Options options{.folder = folder.path(), .seedCitizens = false};
  std::unique_ptr<Backend> backend = std::make_unique<Backend>(options, allServices());
  int64_t status = 0;
};

TEST_F(PlayersServices, KnowAnInstallationAgainAfterARestart) {
  const Value created = callIdentity("POST", "account/create", Value::map({{"locale", "en_US"}}));
  // This compares texts, not numbers. It works because the ids have the same number of digits,
  // eleven, as the one here.
  EXPECT_GE(player(created), "20000000001");
  restart();
  const Value credentials = created["data"]["install_credentials"];
  const auto refresh = [&](const Value& secret) {
    const Value install = Value::map({{"id", credentials["id"]}, {"secret", secret}});
    return callIdentity("POST", "token/refresh",
                        Value::map({{"install_credentials", install}, {"token", token(created)}}));
  };
  EXPECT_EQ(player(refresh(credentials["secret"])), player(created));
  EXPECT_EQ(errorCategoryOf(refresh("guessed")), "qis.auth.invalidAccountCredentials");
  refresh(Value(1));  // unreadable, not unknown: for that, a device would delete its account
  EXPECT_EQ(status, 400);
  // The secret goes to the device, but the file of accounts must not contain it as plain text.
  EXPECT_THAT(base::readFile(folder.file("accounts.bin")),
              testing::Not(testing::HasSubstr(credentials["secret"].asText())));
  // The numbering must go on after the restart, or a new player would get an id that is already
  // taken.
  EXPECT_NE(player(callIdentity("POST", "account/create", Value::map())), player(created));
}

TEST_F(PlayersServices, StillTakeWhatWasSentBeforeTheTokenWasReplaced) {
  const Value created = callIdentity("POST", "account/create", Value::map());
  const Value install = created["data"]["install_credentials"];
  // Sends the same first token however often it is called, like a device that has not received the
  // new one.
  const auto replace = [&] {
    callIdentity("POST", "token/refresh", Value::map({{"install_credentials", install}, {"token", token(created)}}));
  };
  const auto tokenStatus = [&] {
    callIdentity("POST", "accounts", Value::map({{"logins", Value::list()}}), token(created));
    return status;
  };
  replace();
  EXPECT_EQ(tokenStatus(), 200);
  clock->advance(30);
  replace();  // the device has missed the answer
  // The first token was replaced 61 seconds ago, and for the second time 31 seconds ago. Asking
  // again must not keep it alive, so it is refused now.
  clock->advance(31);
  EXPECT_EQ(tokenStatus(), 403);
}

TEST_F(PlayersServices, OpenAnAccountOnlyWithItsCode) {
  const auto newCode = [&] { return codeFor("a@b"); };
  const auto enter = [&](const std::string& code) {
    return callIdentity("POST", "account/recover", mail("a@b", code));
  };
  // The address becomes a login only through the code, so this player is the owner in the checks
  // that follow.
  const Value first = proveAddress(callIdentity("POST", "account/create", mail("a@b")), "a@b");
  EXPECT_EQ(errorCategoryOf(callIdentity("POST", "account/create", mail("a@b"))), "qis.qua.exists");
  EXPECT_EQ(errorCategoryOf(enter("123456")), "qis.auth.codeInvalid");
  const std::string replaced = newCode(), code = newCode();
  EXPECT_EQ(errorCategoryOf(enter(replaced)), "qis.auth.codeInvalid") << "only the last one is valid";
  EXPECT_EQ(player(enter(code)), player(first));
  EXPECT_EQ(errorCategoryOf(enter(code)), "qis.auth.codeInvalid") << "it works only once";
  // Four wrong entries leave the code usable and the fifth spoils it. The right code therefore
  // succeeds in the first round and fails in the second.
  for (const int wrong : {4, 5}) {
    const std::string guessed = newCode();
    for (int i = 0; i < wrong; ++i) enter("guess");
    EXPECT_EQ(enter(guessed)["success"].asBool(), wrong == 4);
  }
  EXPECT_EQ(player(enter(newCode())), player(first)) << "a new one can be had at once";
  const std::string old = newCode();
  // 601 seconds is one second more than ten minutes, after which a code that nobody has used must
  // be refused too.
  clock->advance(601);
  EXPECT_EQ(errorCategoryOf(enter(old)), "qis.auth.codeInvalid");
  EXPECT_EQ(player(enter(newCode())), player(first));
  const Value unknown = Value::map({{"login", Value::map({{"type", "X"}, {"id", "a@b"}, {"secret", ""}})}});
  for (const char* path : {"auth_code/request", "account/create", "account/recover"})
    EXPECT_EQ(errorCategoryOf(callIdentity("POST", path, unknown)), "qis.auth.invalidExtToken") << path;
  const Value social = Value::map({{"login", Value::map({{"type", "FB"}, {"id", "7"}, {"secret", "any"}})}});
  EXPECT_EQ(errorCategoryOf(callIdentity("POST", "account/create", social)), "qis.auth.invalidExtToken");

  // A second account without a login tries to take the address of the first. It has valid
  // credentials and a valid token of its own, so the refusals below are about the address alone.
  const Value second = callIdentity("POST", "account/create", Value::map());
  Value attach = mail("a@b");
  attach.asMap().set("install_credentials", second["data"]["install_credentials"]);
  Value conflict = callIdentity("PUT", "account/attach", attach, token(second));
  EXPECT_EQ(errorCategoryOf(conflict), "qis.account.extLoginAttachedToDifferentAccount");
  EXPECT_TRUE(conflict["error_data"]["detail"].isNull()) << "only the owner may see which player the login belongs to";
  // With the right code the caller has proved that the address is theirs. The refusal stays the
  // same, but now it names the player whom the login opens.
  attach.asMap().set("login", mail("a@b", newCode())["login"]);
  conflict = callIdentity("PUT", "account/attach", attach, token(second));
  EXPECT_EQ(conflict["error_data"]["detail"]["game_account_id"].asText(), player(first));
  // The attempt above has used its code, so the next call needs a new one. Otherwise it could be
  // refused for the code and not for the conflict.
  attach.asMap().set("login", mail("a@b", newCode())["login"]);
  EXPECT_EQ(errorCategoryOf(callIdentity("POST", "user_account/email/confirm_update", attach, token(second))),
            "qis.account.extLoginAttachedToDifferentAccount")
      << "otherwise the first player could not log in again";
  const Value address = Value::map({{"logins", Value::list({Value::map({{"type", "EMAIL"}, {"id", "a@b"}})})}});
  // The answer has an entry for each login that was asked about, in the same place. A null entry
  // means that the caller learns nothing about it.
  const auto learnsOwner = [&](const Value& account) {
    const Value answer = callIdentity("POST", "accounts", address, token(account));
    return !answer["data"].asList().at(0).isNull();
  };
  EXPECT_TRUE(learnsOwner(first));
  EXPECT_FALSE(learnsOwner(second)) << "a stranger must not learn whose address it is";

  // 86401 seconds is one second more than a day.
  clock->advance(86401);
  callIdentity("PUT", "account/attach", attach, token(second));
  EXPECT_EQ(status, 403) << "the token has expired";
}

// Many phones begin an address with a capital letter. Older versions stored it as it was typed.
TEST_F(PlayersServices, FindAnAddressWhateverItsCapitalLetters) {
  const std::string ada = player(callIdentity("POST", "account/create", Value::map()));
  const std::string first = player(callIdentity("POST", "account/create", Value::map()));
  const std::string second = player(callIdentity("POST", "account/create", Value::map()));
  // Adds the logins past the identity service, so that they are stored with their capital letters.
  // Ben@old and ben@old differ only in these and belong to two players.
  backend->loop().call([&] {
    auto* accounts = backend->find<Accounts>();
    const auto add = [&](const char* address, const std::string& owner) {
      accounts->addLogin("EMAIL", address, sdk::Pid(owner), Accounts::Proof::Given);
    };
    add("Ada@Old", ada);
    add("Ben@old", first);
    add("ben@old", second);
  });
  restart();
  const std::string mina = player(proveAddress(callIdentity("POST", "account/create", mail("Mina@new")), "Mina@new"));
  // An exact match goes first: Ben@old and ben@old each lead to their own player. Where no
  // spelling competes, capital letters make no difference, so ada@old finds the login stored as
  // Ada@Old.
  const struct {
    const char* typed;
    const std::string& owner;
  } cases[] = {{"Mina@new", mina}, {"mina@NEW", mina}, {"Ada@Old", ada},
               {"ada@old", ada},   {"Ben@old", first}, {"ben@old", second}};
  for (const auto& [typed, owner] : cases)
    EXPECT_EQ(player(callIdentity("POST", "account/recover", mail(typed, codeFor(typed)))), owner) << typed;
}

TEST_F(PlayersServices, GiveAnEmailAddressOnlyToItsOwner) {
  // A name of 300 letters makes an address that is too long to be accepted. It is refused
  // outright, before a code plays a part.
  EXPECT_EQ(errorCategoryOf(callIdentity("POST", "account/create", mail(std::string(300, 'm') + "@example.org"))),
            "qis.request.denied");
  // The stranger opens an account with the address but without a code. The rest of the test shows
  // that this gives her no claim to it.
  const Value stranger = callIdentity("POST", "account/create", mail("mina@example.org"));
  const Value mina = callIdentity("POST", "account/create", Value::map());
  codeFor("mina@example.org");
  const Value claim = Value::map({{"install_credentials", stranger["data"]["install_credentials"]},
                                  {"token", token(stranger)},
                                  {"security_challenge_login", mail("mina@example.org", "a guess")["login"]}});
  EXPECT_EQ(errorCategoryOf(callIdentity("POST", "token/refresh", claim)), "qis.auth.codeInvalid");
  EXPECT_EQ(errorCategoryOf(callIdentity("PUT", "account/info", mail("mina@example.org"))),
            "qis.account.accountNotFound");
  // The code is right, but the credentials belong to the stranger and the token to Mina. A mixture
  // of two accounts must be refused, whichever of them the code would suit.
  Value attach = mail("mina@example.org", codeFor("mina@example.org"));
  attach.asMap().set("install_credentials", stranger["data"]["install_credentials"]);
  EXPECT_EQ(errorCategoryOf(callIdentity("PUT", "account/attach", attach, token(mina))),
            "qis.auth.invalidAccountCredentials");
  // The login and its code are the same as in the refused attempt, so this also shows that the
  // refusal did not use up the code.
  attach.asMap().set("install_credentials", mina["data"]["install_credentials"]);
  EXPECT_EQ(player(callIdentity("PUT", "account/attach", attach, token(mina))), player(mina));
  // The second round repeats the recovery after the address was entered without a code. That entry
  // must neither detach the login nor lead it to another player.
  for (int attempt = 0; attempt < 2; ++attempt) {
    EXPECT_EQ(player(callIdentity("POST", "account/recover", mail("mina@example.org", codeFor("mina@example.org")))),
              player(mina));
    attach.asMap().set("login", mail("mina@example.org")["login"]);
    callIdentity("PUT", "account/attach", attach, token(mina));  // enters the address once more, but not the code
  }
  // The stranger's account was opened with Mina's address, so its sign-on token is the one that
  // could be mistaken for hers.
  const Value signOn = Value::map({{"type", "SSO"}, {"secret", stranger["data"]["sso_token"]["token"]}});
  EXPECT_EQ(errorCategoryOf(callIdentity("POST", "account/recover", Value::map({{"login", signOn}}))),
            "qis.account.accountNotFound")
      << "a stranger's sign-on token must not open her account";
  const Value answer = callIdentity("PUT", "account/info", mail("mina@example.org"));
  EXPECT_THAT(base::writeJson(answer["data"]), testing::Not(testing::HasSubstr(player(mina))))
      << "her player is only named after a proof";

  // The new address is proved by its own code, so the refusal can only come from the address that
  // she already has.
  attach.asMap().set("login", mail("new@example.org", codeFor("new@example.org"))["login"]);
  EXPECT_EQ(errorCategoryOf(callIdentity("PUT", "account/attach", attach, token(mina))),
            "qis.account.sameProviderExtLoginAlreadyAttached")
      << "her first address would no longer lead to her city";

  // An answer to a captcha has the shape of a login, but it must not be stored as one.
  attach.asMap().set("login", Value::map({{"type", "CAPTCHA"}, {"id", "a neighbour"}, {"secret", "no answer"}}));
  EXPECT_EQ(errorCategoryOf(callIdentity("PUT", "account/attach", attach, token(mina))), "qis.auth.invalidExtToken");
}

TEST_F(PlayersServices, LockANameAfterWrongPasswords) {
  // The name and the password travel together in the secret, separated by a slash, and the id
  // stays empty. "alice/summer2026" is the name alice with the password summer2026.
  const auto login = [](const std::string& secret) {
    return Value::map({{"login", Value::map({{"type", "FB"}, {"id", ""}, {"secret", secret}})}});
  };
  const Value alice = callIdentity("POST", "account/create", login("alice/summer2026"));
  // The wrong passwords differ from one another, as they would for somebody who tries a list. Each
  // of the nine is still answered like an unknown account.
  for (int i = 0; i < 9; ++i)
    EXPECT_EQ(
        errorCategoryOf(callIdentity("POST", "account/recover", login("alice/wrong password " + std::to_string(i)))),
        "qis.account.accountNotFound");
  // Now even the right password is refused. Creating an account is locked as well, since it takes
  // the same name and password and would otherwise be a way to go on trying.
  for (const char* path : {"account/recover", "account/create"})
    EXPECT_EQ(errorCategoryOf(callIdentity("POST", path, login("alice/summer2026"))), "qis.request.denied");
  clock->advance(61);
  EXPECT_EQ(player(callIdentity("POST", "account/recover", login("alice/summer2026"))), player(alice));
}

// Games learn the neighbours' names from one of the newest notices.
TEST_F(PlayersServices, RepeatTheNeighboursNamesAfterManyOtherNotices) {
  options.seedCitizens = true;
  // Asks for the newest 75 messages at most. The 80 notices sent further down are enough to push
  // the neighbours' names out of that range.
  Value names =
      Value::map({{"id", "fake_namechange_test"}, {"filters", Value::map({{"range", Value::map({{"limit", 75}})}})}});
  // The first start shows the names in a new room. The second start finds the same room filled
  // with Ben's notices, and the names must be among the newest again.
  for (int start = 0; start < 2; ++start) {
    restart();
    const Value ben = callIdentity("POST", "account/create", Value::map());
    std::set<std::string> receivedNames;
    const Value room = send("POST", "conversation/join", names, token(ben));
    for (const auto& [id, message] : room["messages"].asMap())
      receivedNames.emplace(message["meta"]["_prefName"].asText());
    EXPECT_TRUE(receivedNames.contains("Selma") && receivedNames.contains("Theo")) << start;
    backend->loop().call([&] {
      for (int i = 0; i < 80 && start == 0; ++i)
        backend->find<Chat>()->sendMessage(player(ben), "fake_namechange_test", "x",
                                           Value::map({{"_prefName", "Ben"}}));
    });
  }
}

TEST_F(PlayersServices, AnswerAPlayerWhoLeftRightAfterAMessage) {
  options.seedCitizens = true;
  restart();
  const std::string ben = player(callIdentity("POST", "account/create", Value::map()));
  std::string last;
  // Speaks and reads the last message in one call on the loop. Nothing else can run there in
  // between, so after a message of Ben's the last one is still his and not yet a neighbour's
  // answer.
  const auto within = [&](bool speaks) {
    backend->loop().call([&] {
      if (speaks) backend->find<Chat>()->sendMessage(ben, "fake_guild_test", "Has anybody seen a swan?", Value::map());
      last = backend->find<Chat>()->lastMessage("fake_guild_test")["qid"].asText();
    });
  };
  within(false);
  EXPECT_TRUE(isNeighbour(last)) << "the neighbours must welcome a new player";
  within(true);
  EXPECT_EQ(last, ben);
  {
    // The old backend ends and the new one starts while nothing can be written. Neither may throw,
    // and the answer that is still owed to Ben must not be forgotten over it.
    const kit::FullDisk full;  // the answer cannot be written now, and is given at the next start
    ASSERT_NO_THROW(restart());
  }
  restart();
  within(false);
  EXPECT_TRUE(isNeighbour(last)) << last;
}

TEST_F(PlayersServices, KnowWhoMayReadATalkAndWhoHas) {
  const Value ada = callIdentity("POST", "account/create", Value::map()),
              ben = callIdentity("POST", "account/create", Value::map()),
              carl = callIdentity("POST", "account/create", Value::map());
  // One body serves all the calls below; a call takes the fields it needs from it and is not
  // disturbed by the others.
  Value talk = Value::map({{"id", "talk"}, {"accessType", "private"}, {"text", "Hello!"}, {"messageID", 1}});
  talk.asMap().set("subscribers", Value::list({player(ben)}));
  send("POST", "conversation/create", talk, token(ada));
  send("POST", "conversation/create", talk, token(carl));  // must not replace hers
  // Two of the three messages are Ada's and one is Ben's. Ben has read the first of hers, so one
  // is left that counts as unread for him.
  for (const Value& speaker : {ada, ben, ada}) send("POST", "conversation/message", talk, token(speaker));
  send("POST", "conversation/markRead", talk, token(ben));
  talk.asMap().set("qids", Value::list({player(carl)}));
  EXPECT_EQ(send("POST", "conversation/invite", talk, token(ada))["invitedQIDs"].size(), 1u);
  // Ben is a subscriber, but the invitation is Ada's. It comes back among those that he cannot
  // cancel.
  EXPECT_EQ(send("POST", "conversation/cancelInvite", talk, token(ben))["unavailableInvites"].size(), 1u) << "Ada's";
  restart();
  const auto read = [&](const Value& account) {
    // The tokens ended with the old backend, so the installation's credentials have to be enough
    // for a new one. The token field is sent empty.
    const Value install = Value::map({{"install_credentials", account["data"]["install_credentials"]}, {"token", ""}});
    const std::string session = token(callIdentity("POST", "token/refresh", install));
    return send("POST", "conversation/get", Value::map({{"ids", Value::list({"talk"})}}), session)["talk"];
  };
  EXPECT_EQ(read(ben)["unread"][player(ben)].asInt(), 1) << "neither what was read before nor his own words";
  // Carl was invited but has not joined, and his own attempt to create the talk must not have
  // given him access.
  EXPECT_TRUE(read(carl).isNull());
}

TEST_F(PlayersServices, KeepNothingOfAPlayerWhoLeftTheChat) {
  const Value ada = callIdentity("POST", "account/create", Value::map()),
              ben = callIdentity("POST", "account/create", Value::map());
  for (const Value& strange : {Value("Ada"), Value("007"), Value("-1")}) {  // games could not read the conversation
    send("POST", "conversation/create", Value::map({{"id", "odd"}, {"subscribers", Value::list({strange})}}),
         token(ada));
    EXPECT_EQ(status, 400) << strange.asText();
  }
  send("POST", "conversation/create", Value::map({{"id", "chat"}}), token(ada));
  // Ben leaves three traces of himself: he joins, marks a message as read and leaves again. The
  // mark must go together with the subscription, because it is stored under his id.
  for (const char* call : {"join", "markRead", "unsubscribe"})
    send("POST", std::string("conversation/") + call, Value::map({{"id", "chat"}, {"messageID", 0}}), token(ben));
  restart();
  for (const std::string& name : base::listFiles(folder.file("players/conversations")))
    EXPECT_THAT(base::readFile(folder.file("players/conversations/" + name)),
                testing::Not(testing::HasSubstr(player(ben))));
}

TEST_F(PlayersServices, DeliverALetterToEveryoneUntilAMailboxIsFull) {
  // The kind of the body chooses the method: null sends a GET, a map sends a POST with JSON, and
  // anything else, such as the text "delete", sends a DELETE without content.
  const auto ask = [&](const std::string& user, const char* path, const Value& body) {
    base::HttpCall call;
    call.method = body.isNull() ? "GET" : body.isMap() ? "POST" : "DELETE";
    call.url = backend->url() + "network/" + path;
    call.headers = {{"Network-Token", user}};
    if (body.isMap()) call.body = base::writeJson(body);
    return base::parseJson(kit::fetch(std::move(call)).text);
  };
  const auto letterTo = [](const Value& recipients) {
    return Value::map({{"message", "Come!"}, {"data", ""}, {"filter", ""}, {"to", recipients}});
  };
  callIdentity("POST", "account/create",
               Value::map());  // user ids depend on a salt that is only stored with an account
  Value friends = Value::list();
  // Asking for "me" gives the id that belongs to a name and password. The thirty users are called
  // 0 to 29.
  for (int i = 0; i < 30; ++i) friends.asList().push_back(ask(std::to_string(i) + "/password", "me", {})["id"]);
  sendAndHangUp("network/apprequests", "Network-Token: Ada/password\r\n", base::writeJson(letterTo(friends)));
  const auto letters = [&] {
    size_t count = 0;
    for (int i = 0; i < 30; ++i) count += ask(std::to_string(i) + "/password", "me/apprequests", {})["data"].size();
    return count;
  };
  // Waits for the first letter only and then expects all thirty at once. Waiting for thirty would
  // hide a delivery that stops for a while half way.
  kit::waitUntil([&] { return letters() > 0; });
  EXPECT_EQ(letters(), 30u) << "although her connection broke";
  const Value received = ask("7/password", "me/apprequests", {})["data"];
  // One letter is deleted just before the restart, so the 29 show that the deletion was stored and
  // that the other letters were stored too.
  ask("7/password", std::string(received.asList().at(0)["id"].asText()).c_str(), "delete");
  restart();
  EXPECT_EQ(letters(), 29u);

  // User 0 still has the letter from above. With the 99 sent here the mailbox holds 100, and the
  // next one must be answered with an error.
  const Value letter = letterTo(Value::list({friends.asList()[0]}));
  for (int i = 1; i < 100; ++i) ASSERT_EQ(ask("Ada/password", "apprequests", letter)["to"].size(), 1u);
  EXPECT_FALSE(ask("Ada/password", "apprequests", letter)["error"].isNull());
}

TEST_F(PlayersServices, ForgetEverythingOfADeletedPlayer) {
  options.definitions = kit::shippedDefinitions();  // only the game server forgets the city
  restart();
  const Value ada = callIdentity("POST", "account/create", Value::map()),
              ben = callIdentity("POST", "account/create", Value::map());
  const auto room = [](int i) { return Value::map({{"id", "room" + std::to_string(i)}, {"text", "Hello!"}}); };
  const auto board = [](int i) { return "leaderboards/v2/app/1/leaderboard/" + std::to_string(i); };
  // Ada leaves three things for each number: a subscription, a message and a score. Ben joins as
  // well, so that the rooms outlive her and he can look into them.
  for (int i = 0; i < 10; ++i) {
    for (const Value& player : {ada, ben}) send("POST", "conversation/join", room(i), token(player));
    send("POST", "conversation/message", room(i), token(ada));
    send("PUT", board(i) + "/id/" + player(ada), Value::map({{"score", 7}}), token(ada));
  }
  const Value title = Value::map({{"title", "Adaville"}});
  send("POST", "conversation/editConversationMeta", Value::map({{"id", "room0"}, {"meta", title}}), token(ada));
  EXPECT_EQ(status, 200);
  send("POST", "conversation/create", Value::map({{"id", "of Adaville"}, {"meta", title}}), token(ada));
  // Counts Ada's traces as Ben sees them. The 1 that is taken off is Ben's own subscription, which
  // leaves one message, one subscription and one score for each number: 3 times 10 is 30 before
  // the deletion, and 0 after it.
  const auto left = [&] {
    size_t count = 0;
    for (int i = 0; i < 10; ++i) {
      const Value conversation = send("POST", "conversation/join", room(i), token(ben));
      count += conversation["messages"].size() + conversation["subscribers"].size() - 1;
      count += send("GET", board(i), {}, token(ben))["data"][std::to_string(i)].size();
    }
    return count;
  };
  EXPECT_EQ(left(), 30u);
  const std::string files = folder.file("players/" + player(ada));
  const auto save = [&] {
    backend->loop().call(
        [&] { backend->find<Players>()->writeSave(sdk::Pid(player(ada)), {.BlobText = "Adaville", .Cas = 1}); });
  };
  save();
  std::string damaged = base::readFile(files + "/save.bin");
  // Changing one bit spoils the file. The next save then has to put it aside as save.bin.damaged,
  // a copy that holds her data as well and must disappear with the rest.
  damaged.back() ^= 1;
  base::writeFile(files + "/save.bin", damaged);
  save();
  EXPECT_TRUE(base::fileExists(files + "/save.bin.damaged"));

  const auto askForPage = [&](const Value& account) {
    return send("POST", "compliance/v1/apps/1/players/" + player(ada) + "/pin", Value::map(), token(account));
  };
  // The deletion is asked for by a browser that closes at once. It must be finished all the same,
  // which is why the test watches for the result and not for an answer.
  sendAndHangUp("portal?pin=" + std::string(askForPage(ada)["data"]["pin"].asText()), "", "x");
  kit::waitUntil([&] { return left() == 0 && askForPage(ada)["http_code"].asInt() == 410; });
  const auto expectNothingNew = [&] {  // though the game is still running on a device
    // The device still has its credentials and tries to get a session with them. The old token is
    // tried as well, because a running game would go on using it.
    const Value key = Value::map({{"install_credentials", ada["data"]["install_credentials"]}, {"token", "x"}});
    const Value newSession = callIdentity("POST", "token/refresh", key);
    for (const Value& account : {ada, newSession}) {
      send("PUT", "playerprofile/v1/app/1/player/" + player(ada), Value::map({{"profile_name", "Adaville"}}),
           token(account));
      EXPECT_TRUE(status == 410 || status == 403) << status;  // 403: the token has ended with the old process
    }
    EXPECT_EQ(askForPage(newSession)["http_code"].asInt(), 410) << "the device must learn that the account was deleted";
    // The profile calls above try to store the name again, so the files are searched after them
    // and not before.
    for (const std::string& directory : {files, folder.file("players/conversations")}) {
      for (const std::string& name : base::listFiles(directory))
        EXPECT_THAT(base::readFile(base::joinPath(directory, name)), testing::Not(testing::HasSubstr("Adaville")))
            << name;
    }
  };
  expectNothingNew();
  // Ending the backend writes what was still waiting in memory, and starting it reads the files
  // again. Neither may bring anything of hers back.
  restart();
  expectNothingNew();
  // Carl has not been in the rooms before, so what he finds is what a stranger would be shown.
  const Value carl = callIdentity("POST", "account/create", Value::map());
  for (int i = 0; i < 10; ++i) {
    const Value conversation = send("POST", "conversation/join", room(i), token(carl));
    EXPECT_EQ(conversation["messages"].size(), 0u);
    EXPECT_TRUE(conversation["subscribers"][player(ada)].isNull());
  }
}

// Ada is deleted. Of her name and id only her own mark may stay, which tells her devices.
struct DeletedPlayer : PlayersServices {
  // The backend of the base class already runs with other options, so it has to be started again
  // before the accounts are made. Her login name is also the text that naming() looks for.
  DeletedPlayer() {
    options.definitions = kit::shippedDefinitions();
    options.allowCheats = true;  // for a simulated purchase
    restart();
    ada = callIdentity("POST", "account/create", login("Adaville"));
    ben = callIdentity("POST", "account/create", login("Ben"));
    adaId = player(ada);
    benId = player(ben);
    // Keeps the name of the list in which visits to Ben's city are stored. Ada gets a city too, so
    // that there is a save of hers to delete.
    visits = kit::makeVisitableCity(*backend, sdk::Pid(benId));
    kit::makeVisitableCity(*backend, sdk::Pid(adaId));
  }
  static Value login(const std::string& name) {
    return Value::map({{"login", Value::map({{"type", "FB"}, {"id", ""}, {"secret", name + "/long password"}})}});
  }
  // Reads every regular file below the folder as raw bytes, so it finds her in damaged files and
  // copies as well. An entry is the file name without its last extension and the name of its
  // folder: save.bin in the folder 7 gives "save of 7", and a copy with one more extension gives
  // "save.bin of 7".
  std::set<std::string> naming() const {
    std::set<std::string> files;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder.path())) {
      const std::string text = file.is_regular_file() ? base::readFile(file.path()) : "";
      if (text.find(adaId) != std::string::npos || text.find("Adaville") != std::string::npos)
        files.insert(file.path().stem().string() + " of " + file.path().parent_path().filename().string());
    }
    return files;
  }
  // Until then, files in each of these folders name her.
  void deleteAda(const std::vector<std::string>& folders, bool isDiskFullAtFirst = true) {
    // Looked up before the deletion. If a folder did not name her at this point, the search
    // afterwards would succeed without having shown anything.
    const std::set<std::string> files = naming();
    for (const std::string& name : folders)
      EXPECT_TRUE(std::ranges::any_of(files, [&](const auto& file) { return file.ends_with(" of " + name); })) << name;
    const Value page = send("POST", "compliance/v1/apps/1/players/" + adaId + "/pin", Value::map(), token(ada));
    // The same request is sent twice, so the pin must survive a deletion that failed. The first
    // fetch gets a copy because the second still needs the call.
    base::HttpCall call;
    call.method = "POST";
    call.url = backend->url() + "portal?pin=" + std::string(page["data"]["pin"].asText());
    if (isDiskFullAtFirst) {  // the second try must still find what the first could not delete
      const kit::FullDisk full;
      EXPECT_EQ(kit::fetch(call).status, 503);
    }
    EXPECT_EQ(kit::fetch(std::move(call)).status, 200);
  }
  void expectOnlyHerMark() {
    restart();  // writes what was waiting
    // What may stay is her save file and its copy, both in her own folder. A file anywhere else
    // that names her makes the sets differ.
    EXPECT_EQ(naming(), (std::set<std::string>{"save of " + adaId, "save.bin of " + adaId}));
  }

  Value ada, ben;
  std::string adaId, benId, visits;
};

TEST_F(DeletedPlayer, IsNoFriendAndHasSentNoLetter) {
  const auto network = [&](const char* name, const char* path, const Value& body) {
    base::HttpCall call;
    call.method = body.isNull() ? "GET" : "POST";
    call.url = backend->url() + "network/" + path;
    // The token is the login's secret with the slash and the space escaped:
    // "Adaville%2Flong%20password" is "Adaville/long password". That is what connects the user of
    // the network with the account that is deleted.
    call.headers = {{"Network-Token", std::string(name) + "%2Flong%20password"}};
    if (!body.isNull()) call.body = base::writeJson(body);
    return base::parseJson(kit::fetch(std::move(call)).text);
  };
  network("Adaville", "me", {});
  Value letter = Value::map({{"message", "Come!"}, {"data", ""}, {"filter", ""}});
  letter.asMap().set("to", Value::list({network("Ben", "me", {})["id"]}));
  EXPECT_EQ(network("Adaville", "apprequests", letter)["to"].size(), 1u);
  deleteAda({"network"});
  EXPECT_EQ(network("Ben", "me/friends", {})["data"].size(), 0u);
  EXPECT_EQ(network("Ben", "me/apprequests", {})["data"].size(), 0u);
  expectOnlyHerMark();
}

TEST_F(DeletedPlayer, HasVisitedNobody) {
  const sdk::Pid host(benId);  // has seen two likes already, one of them Ada's, and has visited her
  backend->loop().call([&] {
    StoredSave save = backend->find<Players>()->readSave(host);
    // Ada is in the first list beside visitor 7, alone in the second, and also a key in
    // LastVisitTimes. The first list must keep the other entry and the second must vanish, while
    // the key is found by the search through the files.
    save.BlobText = R"({"Cities":{"0":{"visitd":{"33153":[{"v":)" + adaId +
                    R"(,"d":"like"},{"v":7,"d":"like"}],"33154":[{"v":)" + adaId +
                    R"(,"d":"like"}]}}},"LastVisitTimes":{")" + adaId + R"(":"638000000000000000:0"}})";
    backend->find<Players>()->writeSave(host, save);
  });
  const std::string path = "storage/v1/app/1/appendBlob/" + visits + "/user/" + benId;
  // Both visitors send 0 in the place of the visitor's id. What is stored for Ada must still lead
  // to her, or the deletion could not find her entry.
  const auto visit = [&](const Value& visitor, const char* mark) {
    send("PUT", path, Value::map({{"payload", Value::map({{"value", std::string("~1|7|1|0|4,-2,") + mark}})}}),
         token(visitor));
  };
  visit(ada, "like");
  visit(ben, "star");
  deleteAda({benId}, false);  // a full disk would damage Ben's own file, and its damaged copy is kept for him
  const std::string left(send("GET", path, {}, token(ben))["data"][visits][benId]["data"]["blob"].asText());
  // Her entry stays, so the like is not lost, but eleven dashes take the place of her eleven
  // digits. Ben's own entry is unchanged.
  EXPECT_EQ(left, "~1|7|1|-----------|4,-2,like~1|7|1|0|4,-2,star");
  expectOnlyHerMark();
  backend->loop().call([&] {
    const Value city = base::parseJson(*backend->find<Players>()->readSave(host).BlobText)["Cities"]["0"];
    EXPECT_EQ(base::writeJson(city["visitd"]), R"({"33153":[{"v":7,"d":"like"}]})");
  });
}

TEST_F(DeletedPlayer, IsInNoConversation) {
  // Her id stands in both fields because the calls below do not read the same one. Ben's records
  // then name her in several ways.
  const Value playerIds = Value::list({adaId}),
              room = Value::map({{"id", "town"}, {"offensiveQIDs", playerIds}, {"qids", playerIds}});
  for (const char* call : {"create", "ignoreUsers", "hideUsers", "invite"}) {
    send("POST", std::string("conversation/") + call, room, token(ben));
    EXPECT_EQ(status, 200) << call;
  }
  // This conversation is Ada's own, with Ben as a subscriber and an open invitation to player 7.
  // It names her as the one who made it and not as a guest.
  send("POST", "conversation/create", Value::map({{"id", "hers"}, {"subscribers", Value::list({benId})}}), token(ada));
  send("POST", "conversation/invite", Value::map({{"id", "hers"}, {"qids", Value::list({"7"})}}), token(ada));
  EXPECT_EQ(status, 200);
  // A damaged conversation cannot be read as one, so it has to be found by the id in its bytes.
  base::writeFile(folder.file("players/conversations/old.json.damaged"), adaId);
  deleteAda({benId, "conversations"});
  expectOnlyHerMark();
}

TEST_F(DeletedPlayer, HasNoTeamPurchaseOrAddress) {
  send("PUT", "guilds/v3/app/1/player/" + adaId + "/currencies", Value::map({{"leaves", 5}}), token(ada));
  EXPECT_EQ(status, 200);
  const std::string teams = "guilds/v3/app/1/guild",
                    team(send("POST", teams, Value::map({{"name", "Swans"}}), token(ben))["data"]["guildId"].asText());
  // Ada is not a member of Ben's team, but a ban stores her id there too.
  send("PUT", teams + "/" + team + "/members/player/" + adaId + "/banned", {}, token(ben));
  // The metadata carries her name into the record of the purchase, in a field whose content the
  // device chooses.
  Value order = Value::map({{"transaction_identifier", "order 1"}, {"metadata", Value::map({{"by", "Adaville"}})}});
  order.asMap().set("device", Value::map({{"store", "simulator"}}));
  send("POST", "iap/v3/transactions", order, token(ada));
  EXPECT_EQ(status, 200);
  const std::string mail = "messaging/v1/app/1/channel/email/";
  send("PUT", mail + "id/" + adaId, Value::map({{"email", "Adaville@example.org"}}), token(ada));
  send("POST", mail + "address/Adaville/backoff", {}, token(ada));
  EXPECT_EQ(status, 200);
  // The calls above have put her name or id into each of these four folders, which deleteAda()
  // checks before it deletes anything.
  deleteAda({"teamplayers", "teams", "purchases", "contacts"});
  expectOnlyHerMark();
}

TEST_F(PlayersServices, ConsumeAPurchaseOnlyOnce) {
  options.allowCheats = true;  // for a simulated purchase
  restart();
  const Value player = callIdentity("POST", "account/create", Value::map());
  send("POST", "iap/v3/transactions",
       Value::map({{"transaction_identifier", "order1"}, {"device", Value::map({{"store", "simulator"}})}}),
       token(player));
  const std::string consume = "iap/v3/transactions/unconsumed/order1/consume";
  // A stranger tries first. The refusal must leave the purchase as it was, because its owner
  // consumes it in the next call.
  send("POST", consume, {}, token(callIdentity("POST", "account/create", Value::map())));
  EXPECT_EQ(status, 422) << "it is another player's";
  send("POST", consume, {}, token(player));
  EXPECT_EQ(status, 200);
  send("POST", consume, {}, token(player));
  EXPECT_EQ(status, 403);
}

TEST_F(PlayersServices, SellOnlyWhatTheReceiptNames) {
  options.storeKey = "key";
  restart();
  const Value player = callIdentity("POST", "account/create", Value::map());
  const std::string receipt = R"({"orderId":"order1","productId":"few gems"})";
  // The receipt is for order1 and "few gems". The first three cases differ from that in the
  // product, in the order and in the key of the signature. The one that fits comes last, so the
  // refused attempts with order1 must not have blocked that order.
  const struct {
    const char *order, *product;
    std::string signature;
    int64_t status;
  } cases[] = {{"order1", "many gems", Payments::sign("key", receipt), 428},
               {"order2", "few gems", Payments::sign("key", receipt), 428},
               {"order1", "few gems", Payments::sign("", receipt), 428},
               {"order1", "few gems", Payments::sign("key", receipt), 200}};
  for (const auto& test : cases) {
    Value order = Value::map({{"transaction_identifier", test.order}, {"product_id", test.product}});
    order.asMap().set("device", Value::map({{"store", "google_play"}}));
    order.asMap().set("receipt_data", receipt);
    order.asMap().set("receipt_signature", test.signature);
    send("POST", "iap/v3/transactions", order, token(player));
    EXPECT_EQ(status, test.status) << test.order << " " << test.product;
  }
}

// What is stored in a room is nested deeper there than in the request.
TEST_F(PlayersServices, CanReadEveryMessageTheyAccepted) {
  const Value one = callIdentity("POST", "account/create", Value::map());
  // Joining reads the field id and getting the messages reads ids, so the same body does for both.
  const Value town = Value::map({{"id", "town"}, {"ids", "town"}});
  send("POST", "conversation/join", town, token(one));
  int64_t acceptedCount = 0;
  // The depths lie close together near the point where messages begin to be refused. If the limit
  // ignored the levels that storing adds, a message could be accepted and then make the room
  // unreadable after the restart.
  for (const int depth : {1, 60, 500, 508, 509, 510, 511}) {
    Value meta = Value::map();
    // Depth 1 is the plain {}, and each round wraps it once, so depth 60 takes 59 rounds.
    for (int i = 1; i < depth; ++i) meta = Value::map({{"", meta}});
    send("POST", "conversation/message", Value::map({{"id", "town"}, {"text", "Hello\xff!"}, {"meta", meta}}),
         token(one));
    acceptedCount += status == 200;
  }
  // The exact limit is left open here. Without a minimum, a backend that refused every message
  // would pass the comparison below with 0 and 0.
  EXPECT_GE(acceptedCount, 2);
  restart();
  const Value two = callIdentity("POST", "account/create", Value::map());
  send("POST", "conversation/join", town, token(two));
  const Value messages = send("POST", "conversation/get", town, token(two))["messages"];
  EXPECT_EQ(messages.size(), acceptedCount);
  // The byte 0xff does not occur in UTF-8. The messages were sent with it, but they must not be
  // handed out with it.
  EXPECT_EQ(base::writeJson(messages).find('\xff'), std::string::npos);
}

// Each of these would take minutes or all of the memory.
TEST_F(PlayersServices, RefuseSmallCallsThatMeanEndlessWork) {
  const Value account = callIdentity("POST", "account/create", Value::map());
  const auto listOf = [](size_t count, const Value& entry) {
    Value list = Value::list();
    for (size_t i = 0; i < count; ++i) list.asList().push_back(entry);
    return list;
  };
  const Value team = send("POST", "guilds/v3/app/1/guild",
                          Value::map({{"name", "Swans"}, {"meta", Value::map({{"a", 1}})}}), token(account));
  const std::string meta = "guilds/v3/app/1/guild/" + std::string(team["data"]["guildId"].asText()) + "/meta";
  // Copying the document into its own field a makes it one level deeper: {"a":1} becomes
  // {"a":{"a":1}}. Repeated 20,000 times, that is far too deep, although the operations are tiny.
  const Value intoItself = Value::map({{"op", "copy"}, {"from", ""}, {"path", "/a"}}), asked = listOf(20'000, "1");
  // Here each copy goes to a new key, so the document at least doubles with every step. After 50
  // steps it would be about 2 to the power of 50 times as large.
  Value doubled = Value::list();
  for (int i = 0; i < 50; ++i)
    doubled.asList().push_back(Value::map({{"op", "copy"}, {"from", ""}, {"path", "/" + std::to_string(i)}}));
  const struct {
    const char* method;
    std::string path;
    Value body;
  } calls[] = {{"PATCH", meta, doubled},
               {"PATCH", meta, listOf(20'000, intoItself)},
               {"POST", "playerId/get", Value::map({{"appIds", asked}, {"networkIds", asked}})},
               {"POST", "playerprofile/v1/app/1/players/batchget", Value::map({{"ids", asked}})},
               {"POST", "storage/v1/app/1/blob/x/users/get", Value::map({{"payload", Value::map({{"ids", asked}})}})},
               {"POST", "guilds/v3/app/1/batch/full", listOf(20'000, team["data"]["guildId"])}};
  // The expected 400 says that the call itself was refused; an answer that was merely cut short
  // would have the status 200.
  for (const auto& [method, path, body] : calls) {
    send(method, path, body, token(account));
    EXPECT_EQ(status, 400) << path;
  }
}

TEST_F(PlayersServices, AdmitFiftyPlayersToATeam) {
  const Value founder = callIdentity("POST", "account/create", Value::map());
  const Value founded = send("POST", "guilds/v3/app/1/guild", Value::map({{"name", "Swans"}}), token(founder));
  const std::string team = "guilds/v3/app/1/guild/" + std::string(founded["data"]["guildId"].asText());
  // Each player who joins has an account of their own and asks with their own token and id.
  for (int i = 0; i < 50; ++i) {
    const Value joining = callIdentity("POST", "account/create", Value::map());
    send("PUT", team + "/request/player/" + player(joining), Value::map(), token(joining));
  }
  EXPECT_EQ(send("GET", team + "/members", {}, token(founder))["data"]["members"].size(), 50u);
}

TEST_F(PlayersServices, KeepTextsByPlayerAndName) {
  const Value one = callIdentity("POST", "account/create", Value::map()),
              two = callIdentity("POST", "account/create", Value::map());
  const auto path = [](const std::string& kind, const std::string& name, const Value& owner) {
    return "storage/v1/app/1/" + kind + "/" + name + "/user/" + player(owner);
  };
  const auto entryOf = [](const Value& answer, const std::string& name, const Value& owner) {
    return answer["data"][name][player(owner)];
  };
  // The longest possible ttl would overflow if it were simply added to the present time. The text
  // must still be there after the clock has moved by 1001 seconds.
  const auto value = [](const char* text, const char* cas) {
    return Value::map({{"payload", Value::map({{"value", text},
                                               {"cas", cas},
                                               {"ttl", std::numeric_limits<int64_t>::max()},
                                               {"create-on-null", "true"}})}});
  };
  EXPECT_EQ(entryOf(send("GET", path("blob", "x", one), {}, token(one)), "x", one)["error_data"]["reason"].asText(),
            "No data.");
  EXPECT_EQ(
      entryOf(send("PUT", path("blob", "x", one), value("first", ""), token(one)), "x", one)["data"]["cas"].asInt(), 1);
  // The text has the cas 1, so a write that expects 7 must change nothing. The call as a whole
  // succeeds, and the refusal stands in the entry. The next read still finds "first".
  EXPECT_EQ(
      entryOf(send("PUT", path("blob", "x", one), value("second", "7"), token(one)), "x", one)["status_code"].asText(),
      "0.0");
  EXPECT_EQ(entryOf(send("GET", path("blob", "x", one), {}, token(two)), "x", one)["data"]["blob"].asText(), "first");
  // The reader already knows cas 1, which is the current one. The entry then reports 1.1 in place
  // of sending the text again.
  EXPECT_EQ(entryOf(send("GET", path("blob", "x", one) + "?if-cas-differ=1", {}, token(two)), "x", one)["status_code"]
                .asText(),
            "1.1");

  // Reading was open to the second player, but writing and deleting are not. A call without a
  // token is refused in the same way.
  send("PUT", path("blob", "x", one), value("stolen", ""), token(two));
  EXPECT_EQ(status, 403);
  send("PUT", path("blob", "x", one), value("stolen", ""));
  EXPECT_EQ(status, 403);
  send("DELETE", path("blob", "x", one), {}, token(two));
  EXPECT_EQ(status, 403);
  const std::string list = kit::makeVisitableCity(*backend, sdk::Pid(player(one))),
                    visits = path("appendBlob", list, one);
  const auto visit = [&](const std::string& visitor, int ttl) {
    const Value payload = Value::map({{"value", "~1|7|1|" + visitor + "|4,-2,like"}, {"ttl", ttl}});
    return send("PUT", visits, Value::map({{"payload", payload}}), token(two));
  };
  visit(player(two), 1000);
  // Both entries end up with the real sender's id, so the text expected below is the same entry
  // twice.
  visit("20000000099", 1);  // in another player's name, and with a lifetime that would end all visits
  send("PUT", visits, value("nonsense", ""), token(two));
  EXPECT_EQ(status, 400);
  const Value request = Value::map({{"ids", Value::list({player(one)})}, {"blob-names", Value::list({list})}});
  send("POST", "storage/v1/app/1/appendBlobs/users/get?delete-on-get=true", Value::map({{"payload", request}}),
       token(two));  // only the host may delete them
  EXPECT_EQ(status, 200);
  // 500 seconds is past the lifetime of 1 but within that of 1000, so both visits must still be
  // there. The next step makes it 1001, and then both are gone.
  clock->advance(500);
  const std::string entry = "~1|7|1|" + player(two) + "|4,-2,like";
  EXPECT_EQ(entryOf(send("GET", visits, {}, token(one)), list, one)["data"]["blob"].asText(), entry + entry);
  clock->advance(501);
  EXPECT_EQ(entryOf(send("GET", visits, {}, token(one)), list, one)["error_data"]["reason"].asText(), "No data.");

  restart();
  const Value reader = callIdentity("POST", "account/create", Value::map());
  // The ids and the names belong together by position: the first pair is x of player one, the
  // second x of player two. Player two has stored no such text, which is reported in that entry
  // alone.
  Value pairs = Value::map({{"payload", Value::map({{"ids", Value::list({player(one), player(two)})},
                                                    {"blob-names", Value::list({"x", "x"})}})}});
  const Value blobs = send("POST", "storage/v1/app/1/blobs/users/get", pairs, token(reader));
  EXPECT_EQ(entryOf(blobs, "x", one)["data"]["blob"].asText(), "first");
  EXPECT_EQ(entryOf(blobs, "x", two)["status_code"].asText(), "0.0");
  // Two ids and one name no longer form pairs, so the whole call is refused.
  pairs.asMap()["payload"].asMap()["blob-names"].asList().pop_back();
  send("POST", "storage/v1/app/1/blobs/users/get", pairs, token(reader));
  EXPECT_EQ(status, 400) << "a name is missing";
  const Value nothing = Value::map({{"ids", Value::list({player(one)})}, {"values", Value::list()}});
  send("POST", "storage/v1/app/1/appendBlob/x/users/put", Value::map({{"payload", nothing}}), token(reader));
  EXPECT_EQ(status, 400) << "the texts are missing";
}

TEST_F(PlayersServices, ReadEscapedLettersInAPath) {
  const Value account = callIdentity("POST", "account/create", Value::map());
  const auto path = [&](const char* kind) {
    return "guilds/v3/app/1/" + (kind + ("/" + player(account))) + "/currencies";
  };
  // %61 is the letter a. The value is written through the escaped path and read through the plain
  // one, so both must lead to the same record.
  send("PUT", path("pl%61yer"), Value::map({{"leaves", 5}}), token(account));
  EXPECT_EQ(status, 200);
  EXPECT_EQ(send("GET", path("player"), {}, token(account))["data"]["leaves"].asInt(), 5);
}

// Otherwise a single player silences the chat for everyone who shares it.
TEST_F(PlayersServices, RefuseToOverwriteTheRecordsOfServices) {
  const Value ada = callIdentity("POST", "account/create", Value::map()),
              ben = callIdentity("POST", "account/create", Value::map());
  // Ben writes under his own id, which is allowed for other names. These two are refused because
  // services keep their own records there.
  for (const char* name : {"chat", "profile"}) {
    const std::string path = "storage/v1/app/1/privateBlob/" + std::string(name) + "/user/" + player(ben);
    for (const char* method : {"POST", "PUT"}) {
      // "[1," is broken JSON. Stored in place of a record, it would fail later, when a service
      // reads it for somebody else.
      send(method, path, Value::map({{"payload", Value::map({{"value", "[1,"}})}}), token(ben));
      EXPECT_EQ(status, 403) << name;
    }
  }
  // These calls read the records of both players and must still work after the attempts above.
  send("POST", "conversation/create", Value::map({{"id", "town"}}), token(ada));
  send("POST", "conversation/join", Value::map({{"id", "town"}}), token(ben));
  EXPECT_EQ(status, 200);
  const Value request = Value::map({{"ids", Value::list({player(ada), player(ben)})}});
  send("POST", "playerprofile/v1/app/1/players/batchget", request, token(ada));
  EXPECT_EQ(status, 200);
}

// Other lists would only fill the disk.
TEST_F(PlayersServices, KeepVisitsThatTheHostReads) {
  const sdk::Pid host(player(callIdentity("POST", "account/create", Value::map())));
  const std::string list = kit::makeVisitableCity(*backend, host);
  backend->loop().call([&] {
    // Storage is used directly and not over HTTP, so the test can see for each list whether the
    // append succeeded.
    Storage storage(*backend->find<Players>());
    const auto leave = [&](const std::string& listName) {
      return storage.append({host, listName}, "~1|7|1|2|4,-2,like", 1000).IsSuccessful();
    };
    const int32_t week = game::VisitText::Week(base::offsetNow());
    // Next week's list is accepted as well as this week's.
    for (const std::string& read : {list, game::VisitText::BlobName("0", week + 1)}) EXPECT_TRUE(leave(read)) << read;
    const std::string old = game::VisitText::BlobName("0", week - 9);
    // Written through Players, because Storage refuses a list that is nine weeks old. It stands
    // for one that was accepted while it was new and has been lying there since.
    backend->find<Players>()->writeBlob(host, sdk::BlobType::Append, {old, "~1|7|1|2|4,-2,like"});
    // Appending to another list of the same host is what clears away the old one. The current list
    // must survive that.
    EXPECT_TRUE(leave(game::VisitText::BlobName("0", week - 1)));
    EXPECT_FALSE(backend->find<Players>()->readBlob(host, sdk::BlobType::Append, old)) << "nobody reads it any more";
    EXPECT_TRUE(backend->find<Players>()->readBlob(host, sdk::BlobType::Append, list));
    // These lie too far ahead, too far back, in a city that this host does not have, and outside
    // the naming of visit lists.
    for (const std::string& unread :
         {game::VisitText::BlobName("0", week + 2), game::VisitText::BlobName("0", week - 9),
          game::VisitText::BlobName("5", week), std::string("visits")})
      EXPECT_FALSE(leave(unread)) << unread;
  });
}

TEST_F(PlayersServices, DoNothingForStrangers) {
  // The bodies have the form that the calls expect, but no token is sent. The 403 therefore has to
  // come from the missing login.
  const std::pair<const char*, Value> calls[] = {{"messaging/v1/app/1/channel/pn/batchsend", Value::list()},
                                                 {"messaging/v1/app/1/channel/pn/id/5/send", Value::map()},
                                                 {"iap/v3/transactions/initialize", Value::map()},
                                                 {"iap/v3/failed_transactions", Value::map()},
                                                 {"iap/v3/subscriptions/google_play/reclaim", Value::map()},
                                                 {"guilds/v3/app/1/guild", Value::map()}};
  for (const auto& [path, body] : calls) {
    send("POST", path, body);
    EXPECT_EQ(status, 403) << path;
  }
}

// A browser sends a form again when the player reloads the page.
TEST_F(PlayersServices, ReadEachLetterToSupportOnce) {
  const Value ada = callIdentity("POST", "account/create", Value::map());
  const Value opened = send("POST", "support/v1/apps/1/conversations", Value::map(), token(ada));
  // The page is an address with a query. The part from the question mark on identifies the
  // conversation and is put behind the backend's own address.
  std::string page(opened["data"]["page"].asText());
  for (int twice = 0; twice < 2; ++twice) {
    base::HttpCall call;
    call.method = "POST";
    call.url = backend->url() + "help" + page.substr(page.find('?'));
    call.body = "words=Hello";
    EXPECT_EQ(kit::fetch(std::move(call)).status, 200);
  }
  // Both submissions were answered with 200, so the player sees no error, but the support has
  // received a single letter.
  EXPECT_EQ(backend->received("support").size(), 1u);
}

TEST_F(PlayersServices, AcceptThreeAnswersToACaptcha) {
  std::string page;
  // The page's address is found in the label of the captcha. It is fetched on the loop, where the
  // captchas are kept.
  backend->loop().call([&] { page = backend->find<Captchas>()->ask()["label"].asText(); });
  base::HttpCall opening;
  opening.url = page;
  // Opening the page must not count as an answer, for three wrong ones are still to come.
  EXPECT_THAT(kit::fetch(std::move(opening)).text, testing::HasSubstr("What is "));
  // Three wrong answers are each refused with 403. After the third the captcha is gone, and the
  // page answers 404 even to a fourth attempt.
  for (const int expected : {403, 403, 403, 404}) {
    base::HttpCall call;
    call.method = "POST";
    call.url = page;
    call.body = "answer=a guess";
    EXPECT_EQ(kit::fetch(std::move(call)).status, expected);
  }
}

TEST_F(PlayersServices, KeepOneFileForEachContact) {
  const Value account = callIdentity("POST", "account/create", Value::map());
  for (const char* path : {"pn", "invented", "email/address/a@b.c/backoff"}) {
    const std::string channel = "messaging/v1/app/1/channel/";
    // A path without a slash is a channel, at which the player registers with a PUT and an id. The
    // one with slashes already names an address and is sent as a POST.
    const bool isContact = std::string_view(path).find('/') == std::string_view::npos;
    send(isContact ? "PUT" : "POST", channel + path + (isContact ? "/id/" + player(account) : ""), Value::map(),
         token(account));
  }
  const std::string consent = "messaging/v1/app/1/channel/email/consent";
  const auto asksForConsent = [&](const char* address) {
    return send("POST", consent, Value::map({{"email", address}}), token(account))["data"]["ask_consent"].asBool();
  };
  // The address that was reported in the loop above must not be asked for consent, while an
  // unknown one must. Neither question may leave a file behind, as the count below shows.
  EXPECT_FALSE(asksForConsent("a@b.c"));
  EXPECT_TRUE(asksForConsent("d@e.f"));
  EXPECT_EQ(base::listFiles(folder.file("players/contacts")).size(), 2u) << "one file and its copy";
}

}  // namespace
}  // namespace backend
