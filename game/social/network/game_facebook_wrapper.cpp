/*
 * Connects the game to Facebook: it starts the plugin, reads the player's profile, permissions and
 * friends, and sends invitations. Initialize leads through start to HandleFacebookAuthenticated,
 * which makes the requests for a logged-in user. Friends are gathered page by page in friends_,
 * matched with game accounts through a map kept in the player prefs, and published by
 * rebuildFriendLists. Answers come later through callbacks; those that touch the object first
 * check a reference to life_, which Dispose ends.
 */
#include "game/social/network/game_facebook_wrapper.h"

#include <set>

#include "base/data/json.h"
#include "base/text/format.h"
#include "engine/scene/object.h"
#include "game/reports/debug_log.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

using base::Kind;
using base::Value;
using Log = sdk::Log<GameFacebookWrapper>;

namespace {
constexpr PrefKey<std::string> kKnownPlayers{GameFacebookWrapper::SNUID_TO_PLAYER_ID_MAP_PREFERENCES_KEY};
// Shared by all pages of one friends request: readFriends hands on what is left, so a failure on
// the first page leaves four repeats for the rest.
constexpr int kRetries = 5;
constexpr float kRetrySeconds = 15;
// Checked after a page is stored, so the total can pass it: with 499 friends another page is still
// requested, with 500 no more.
constexpr size_t kEnoughFriends = 499;

// Missing keys and values that are not text both give "", so callers need only one test for
// emptiness.
std::string textIn(const Value& map, const char* key) {
  const Value* found = map.find<Kind::Text>(key);
  return found ? std::string(found->asText()) : "";
}
// An empty error text counts as success. When this is true, reply.Error has a value and may be
// dereferenced.
bool hasFailed(const SocialGraph::Reply& reply) { return reply.Error && !reply.Error->empty(); }
}  // namespace

const MfsFilterType MfsFilterType::APP_USERS{"app_users", 1}, MfsFilterType::NON_APP_USERS{"app_non_users", 2};

// Refuses to exist without the Facebook source, which the other methods use without testing it.
GameFacebookWrapper::GameFacebookWrapper(Sources sources) : sources_(std::move(sources)) {
  if (!sources_.Facebook) throw base::BadArgument("qorvaneFacebookWrapper is missing.");
}

// Later calls change nothing unless friends are requested by force: the map is read once, and
// hasStarted_ holds back a second start.
void GameFacebookWrapper::Initialize(bool forceRequestFriends) {
  LoadSnuidToPlayerIdMap();
  if (!hasStarted_ || forceRequestFriends) sdk::LogExceptions(start(forceRequestFriends));
}

base::Task<> GameFacebookWrapper::start(bool) {
  // Set before the first wait, so that another Initialize during the plugin's start does not begin
  // a second one.
  hasStarted_ = true;
  try {
    const auto initializing = sources_.Facebook->Init(sources_.FacebookAppId, std::nullopt);
    co_await base::within(life_, initializing);
  } catch (const base::Error& error) {
    Log::Error("Failed to init Facebook plugin, exception: {0}", error.message());
  }
  // Also reached after a failed Init, so the login state alone decides whether anything is
  // requested.
  if (IsLoggedIn()) HandleFacebookAuthenticated();
}

void GameFacebookWrapper::HandleFacebookAuthenticated() {
  // Passes whether a game account with a positive id is known; RequestMe saves the email as a
  // contact only in that case.
  RequestMe(sources_.LocalPlayer && sources_.LocalPlayer().Value() > 0);
  RequestPermissions();
  RequestFriends(kRetries);
}

base::OptText GameFacebookWrapper::FacebookId() const {
  const auto token = sources_.Facebook->CurrentAccessToken();
  return token ? base::OptText(token->UserId) : std::nullopt;
}
base::OptText GameFacebookWrapper::FacebookToken() const {
  const auto token = sources_.Facebook->CurrentAccessToken();
  return token ? base::OptText(token->TokenString) : std::nullopt;
}

// ---- the player ----------------------------------------------------------------------------------------------------

void GameFacebookWrapper::RequestMe(bool isLoggedIn) {
  if (!IsInitialized()) return;
  sources_.Graph->Ask(
      "GET", "me", {{"fields", "id,name,first_name,email"}},
      [=, this, alive = life_.ref()](const SocialGraph::Reply& reply) {
        // The answer may come after Dispose, so this is checked before any member is touched.
        if (!alive) return;
        if (hasFailed(reply)) {
          return JXDebugLog::SplunkLog(base::format("Error Getting FB token {0}", *reply.Error),
                                       JXDebugLog::ErrorType::GameEngine);
        }
        if (textIn(reply.Result, "id").empty()) return;
        // Fields missing from the answer leave the earlier values in place instead of emptying
        // them.
        if (const std::string name = textIn(reply.Result, "name"); !name.empty()) PlayerName = DecodeHtmlChars(name);
        if (const std::string name = textIn(reply.Result, "first_name"); !name.empty())
          PlayerFirstName = DecodeHtmlChars(name);
        if (const std::string email = textIn(reply.Result, "email"); !email.empty()) {
          Email = email;
          const LocalizationPackage* words = Localization();
          const auto locale = words ? words->LocaleSelector().CurrentLocale() : nullptr;
          if (isLoggedIn && locale && sources_.Messaging)
            sdk::LogExceptions(sources_.Messaging->SaveEmailContact(email, locale->Code, std::nullopt, std::nullopt));
        }
        // The picture is requested only after a profile with an id has arrived.
        RequestPictures();
      });
}

void GameFacebookWrapper::RequestPermissions() {
  if (!IsInitialized()) return;
  sources_.Graph->Ask("GET", "me/permissions", {}, [this, alive = life_.ref()](const SocialGraph::Reply& reply) {
    if (!alive) return;
    // Starts from false, so a failed or unreadable answer counts as not granted. In the loop
    // below, one matching entry with status "granted" is enough, whatever the order of the
    // entries.
    IsFriendsPermissionGranted = false;
    if (hasFailed(reply))
      return Log::Error("GameFacebookWrapper.RequestPermissions: Error Getting FB permissions {0}", *reply.Error);
    if (!reply.Result.isMap()) return Log::Info("GameFacebookWrapper.RequestPermissions not granted: {0}", "false");
    if (const Value* list = reply.Result.find<Kind::List>("data")) {
      for (const Value& permission : list->asList()) {
        IsFriendsPermissionGranted |=
            textIn(permission, "permission") == FRIENDS_PERMISSION && textIn(permission, "status") == "granted";
      }
    }
    Log::Info("GameFacebookWrapper.RequestPermissions: {0}", IsFriendsPermissionGranted ? "True" : "False");
  });
}

void GameFacebookWrapper::RequestPictures() {
  if (!IsInitialized()) return;
  // With redirect off, the answer describes the picture, including its address, instead of being
  // the image itself.
  sources_.Graph->Ask("GET", "me/picture", {{"width", "64"}, {"height", "64"}, {"redirect", "false"}},
                      [this, alive = life_.ref()](const SocialGraph::Reply& reply) {
                        if (!alive) return;
                        const std::string url = hasFailed(reply) ? "" : textIn(reply.Result["data"], "url");
                        if (!url.empty()) PictureURL = url;
                        // Set and announced even if no address came, so that listeners learn the
                        // request is over. PictureURL then keeps its earlier value.
                        IsPictureURLLoaded = true;
                        PictureURLLoaded.raise();
                      });
}

// ---- friends -------------------------------------------------------------------------------------------------------

// Page by page, as long as a page contains players.
void GameFacebookWrapper::RequestFriends(int retries, std::string address) {
  if (!IsInitialized()) return;
  // An empty address means the first page; further pages bring their own address from the "next"
  // field.
  if (address.empty()) address = "me/friends";
  sources_.Graph->Ask(
      "GET", address,
      {{"limit", std::to_string(FRIENDS_TO_REQUEST)}, {"fields", "id,name,installed,first_name,picture"}},
      [=, this, alive = life_.ref()](const SocialGraph::Reply& reply) {
        if (!alive) return;
        if (!hasFailed(reply) && reply.Result.find<Kind::List>("data"))
          return sdk::LogExceptions(readFriends(reply.Result, retries));
        // Asks for the same page again after the pause, with one repeat less. At 0 the chain ends.
        if (retries > 0) scheduleCall(kRetrySeconds, [=, this] { RequestFriends(retries - 1, address); });
      });
}

// Takes the page by value, because the reply it came from may be gone once the coroutine has
// waited for the account lookup.
base::Task<> GameFacebookWrapper::readFriends(Value page, int retries) {
  std::vector<std::string> players;
  for (const Value& person : page["data"].asList()) {
    const std::string id = textIn(person, "id");
    if (id.empty()) continue;
    FriendRecord record;
    const auto add = [&](const char* key, const std::string& value) {
      if (!value.empty()) record.set(key, value);
    };
    add("pic", textIn(person["picture"]["data"], "url"));
    add("snUid", "1:" + id);
    add("name", textIn(person, "name"));
    // The presence of the key is what counts, not its value. Only these friends are looked up as
    // players.
    if (person.find("installed")) {
      record.set("installed", id);
      players.push_back(id);
    }
    add("first_name", textIn(person, "first_name"));
    friends_.set(id, std::move(record));
  }
  const std::string next = textIn(page["paging"], "next");
  if (!players.empty()) {
    const auto mapping = MapSnuidsToPlayerIds(players);
    const Players mapped = co_await base::within(life_, mapping);
    // Adds the player id to records stored above. Friends whose account was not found keep a
    // record without it, which rebuildFriendLists sorts among the non-players.
    for (const auto& [user, player] : mapped) {
      if (FriendRecord* record = friends_.find(user)) record->set(kPlayerIdKey, player.ToString());
    }
    if (!next.empty() && friends_.size() <= kEnoughFriends) {
      // The next page continues the work, so the lists are not rebuilt here; that happens once,
      // when the last page has been read.
      RequestFriends(retries, next);
      co_return;
    }
  }
  rebuildFriendLists();
}

// Each record goes to two lists: Friends, and either AppFriends or NonAppFriends. The key is the
// player id if it is known, otherwise the Facebook id, so the keys in Friends are mixed. The size
// limit applies to each list separately.
void GameFacebookWrapper::rebuildFriendLists() {
  Friends.clear();
  AppFriends.clear();
  NonAppFriends.clear();
  for (const auto& [user, record] : friends_) {
    const std::string* player = record.find(kPlayerIdKey);
    const std::string& key = player ? *player : user;
    for (FriendRecords* list : {player ? &AppFriends : &NonAppFriends, &Friends}) {
      if (list->size() <= MAX_FRIENDS_TO_CACHE) list->set(key, record);
    }
  }
  if (ProcessFriends) ProcessFriends();
}

// Answers from the stored map first and asks the identity service only about the rest. If that
// lookup fails, the ids already known are still returned.
base::Task<GameFacebookWrapper::Players> GameFacebookWrapper::MapSnuidsToPlayerIds(std::vector<std::string> users) {
  LoadSnuidToPlayerIdMap();
  Players found;
  std::vector<sdk::LoginCredentials> unknown;
  // The set drops repeated users, so each is looked up only once.
  for (const std::string& user : std::set<std::string>(users.begin(), users.end())) {
    const auto it = players_->find(user);
    if (it != players_->end())
      found.insert(*it);
    else
      unknown.push_back({.Type = sdk::AuthenticationMethod::Facebook, .Identifier = user});
  }
  if (unknown.empty() || !sources_.Identity) co_return found;
  try {
    const auto lookup = sources_.Identity->GameAccountsFromLoginCredentials(std::move(unknown));
    const auto result = co_await base::within(life_, lookup);
    if (!result.IsSuccessful()) co_return found;
    for (const auto& [login, account] : result.SuccessValue()) {
      // Users without an account are not remembered, so a later call asks about them again.
      if (!account || !login.Identifier) continue;
      // Enters the id both in this result and in the map that is saved below.
      found[*login.Identifier] = (*players_)[*login.Identifier] = account->PlayerId;
    }
    SaveSnuidToPlayerIdMap();
  } catch (const base::Error& error) {
    Log::Warn("The players among the friends could not be found: {0}", error.message());
  }
  co_return found;
}

engine::Routine GameFacebookWrapper::StartupInitializer() {
  LoadSnuidToPlayerIdMap();
  co_return;
}

void GameFacebookWrapper::LoadSnuidToPlayerIdMap() {
  if (players_) return;
  // Created empty before parsing, so a missing or unreadable entry gives an empty map and is not
  // parsed again on the next call.
  players_.emplace();
  try {
    const Value knownPlayers = base::parseJson(kKnownPlayers.Value());
    if (!knownPlayers.isMap()) return;
    for (const auto& [user, player] : knownPlayers.asMap()) {
      // Accepts ids stored as numbers as well as text: 42 and "42" give the same player.
      // SaveSnuidToPlayerIdMap writes text.
      const std::string id = player.isText() ? std::string(player.asText()) : std::to_string(player.asInt());
      players_->emplace(std::string_view(user), sdk::Pid(id));
    }
  } catch (const base::Error&) {  // nothing stored yet, or unreadable
  }
}

void GameFacebookWrapper::SaveSnuidToPlayerIdMap() const {
  if (!players_) return;  // the stored map was never read
  Value map = Value::map();
  for (const auto& [user, player] : *players_) map.asMap().set(user, player.ToString());
  kKnownPlayers.Set(base::writeJson(map));
}

// ---- invitations ---------------------------------------------------------------------------------------------------

void GameFacebookWrapper::GetRequests(Requests onDone, const std::string& user) {
  if (!IsInitialized()) return onDone({});
  // Uses no member in the callback, so it needs no check of life_. A failed request or one without
  // a list gives onDone a null value.
  sources_.Graph->Ask("GET", user + "/apprequests", {}, [onDone = std::move(onDone)](const SocialGraph::Reply& reply) {
    const Value* list = hasFailed(reply) ? nullptr : reply.Result.find<Kind::List>("data");
    onDone(list ? *list : Value());
  });
}

void GameFacebookWrapper::DeleteRequest(const std::string& request) {
  if (IsInitialized()) sources_.Graph->Ask("DELETE", request, {}, [](const SocialGraph::Reply&) {});
}

void GameFacebookWrapper::InviteFriends(const FriendRecords& friends, const MfsFilterType& filter) {
  SendNormalRequests(friends.keys(), "SendInvite", {}, filter.ToString());
}

void GameFacebookWrapper::SendNormalRequests(std::vector<std::string> to, const std::string& key, Sent onDone,
                                             const std::string& filter) {
  // An empty function would throw when called, so a missing callback is replaced by one that does
  // nothing.
  if (!onDone) onDone = [](bool, const auto&) {};
  const Value data = Value::map({{"type", kNormalRequest}, {"fromPlayerId", sources_.LocalPlayer().ToString()}});
  // The key selects the texts: "SendInvite" gives MFS_SendInvite_title and
  // MFS_SendInvite_subtitle.
  Request(
      std::move(to), T("Dialogs", "MFS_" + key + "_title"), T("Dialogs", "MFS_" + key + "_subtitle"), data, filter,
      [onDone](const Ids& ids) { onDone(true, ids); }, [onDone] { onDone(false, {}); });
}

void GameFacebookWrapper::Request(Ids to, const std::string& title, const std::string& message, const Value& data,
                                  const std::string& filter, std::function<void(const Ids& to)> done,
                                  std::function<void()> failed) {
  if (base::trim(title).empty() || base::trim(message).empty()) {
    Log::Error("Title and body must not be empty");
    return failed();
  }
  if (!IsInitialized()) return;
  FacebookUIOpenDialog.raise();
  // Turns the raw answer into one of the two callbacks. A null reply means failure; otherwise
  // "fbids" is split at the commas, so "12,34" gives two ids. Without ids, done still runs, with
  // an empty list.
  const auto answered = [done = std::move(done), failed = std::move(failed)](const Value& reply,
                                                                             const base::OptText& error) {
    if (reply.isNull()) {
      Log::Error("Failing to send requests: {0}", error.value_or(""));
      return failed();
    }
    const std::string ids = textIn(reply, "fbids");
    if (ids.empty()) Log::Debug("No ids returned");
    done(base::split(ids, ",", base::EmptyParts::Drop));
  };
  SendRequestToFacebookFriends(std::move(to), title, message, base::writeJson(data), answered, filter);
}

void GameFacebookWrapper::SendRequestToFacebookFriends(Ids to, const std::string& title, const std::string& message,
                                                       const std::string& data, Answered answered,
                                                       const std::string& filter) {
  if (!IsInitialized()) return;
  // A filter replaces the explicit recipients, so the two are never sent together. The success
  // reply then has no "fbids".
  if (!filter.empty()) to.clear();
  // Built from the requested recipients before the dialog opens: the ids reported on success are
  // those asked for, not ones read from the network's answer.
  Value successReply = Value::map({{"data", "Facebook invite request sent"}});
  if (!to.empty()) successReply.asMap().set("fbids", base::join(to, ","));
  sources_.Graph->Invite({.Title = title, .Message = message, .Data = data, .Recipients = to, .Filter = filter},
                         [=, this, alive = life_.ref()](const SocialGraph::Reply& reply) {
                           if (!alive) return;
                           FacebookUICloseDialog.raise();
                           // Answers one second after the close event. The inner function copies
                           // the reply, which may no longer exist by then.
                           scheduleCall(1, [=] {
                             if (hasFailed(reply)) return answered({}, reply.Error);
                             if (!reply.Cancelled && reply.Result.isMap())
                               answered(successReply, std::nullopt);  // otherwise the recipients are unknown
                           });
                         });
}

// ---- small things --------------------------------------------------------------------------------------------------

// Decodes "Andr&#xe9;", as names come from the network.
base::OptText GameFacebookWrapper::DecodeHtmlChars(const base::OptText& text) {
  if (!text) return text;
  std::vector<std::string> parts = base::split(*text, "&#x");
  std::string decoded = parts[0];
  for (size_t i = 1; i < parts.size(); ++i) {
    const size_t end = parts[i].find(';');
    const std::string code = parts[i].substr(0, end == std::string::npos ? 0 : end);
    // Checked before std::stoul, which throws on text that is not a number. At most eight
    // hexadecimal digits also keep the value within 32 bits.
    if (code.empty() || code.size() > 8 || code.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos) {
      decoded += parts[i];
      continue;
    }
    base::appendUnit(decoded, static_cast<char16_t>(std::stoul(code, nullptr, 16)));
    base::appendText(decoded, std::string_view(parts[i]).substr(end + 1));
  }
  return decoded;
}

// Takes the function by value, so that it lives in the routine until the pause is over.
engine::Routine GameFacebookWrapper::CallLater(float seconds, std::function<void()> call) {
  co_yield engine::Seconds{seconds};
  call();
}

void GameFacebookWrapper::scheduleCall(float seconds, std::function<void()> call) {
  // The host may still run the routine after Dispose, so the call is wrapped in a check of life_.
  sources_.Host.start(CallLater(seconds, [alive = life_.ref(), call = std::move(call)] {
    if (alive) call();
  }));
}

void GameFacebookWrapper::Reset() {
  // Dropped so that a later rebuildFriendLists does not call a listener from before the reset.
  ProcessFriends = nullptr;
  PlayerName = PlayerFirstName = PictureURL = std::nullopt;
  Friends.clear();
  AppFriends.clear();
  NonAppFriends.clear();
}

void GameFacebookWrapper::Dispose() {
  // Ends first, so that late answers find the object gone and cannot refill what Reset clears.
  life_.end();
  Reset();
}

}  // namespace game
