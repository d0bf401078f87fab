/*
 * Merges the friend lists of the network wrapper into one map for the run, then adds languages and
 * pictures. The wrapper's ProcessFriends starts merge, which takes in both lists and asks for
 * player summaries in batches. What the pictures need can arrive in different orders, so the merge
 * and the wrapper's picture event both try BuildFriendSprites, and the call that finds everything
 * ready starts the routine.
 */
#include "game/social/network/social_manager.h"

#include "base/data/json.h"
#include "base/data/per_run.h"
#include "engine/scene/object.h"
#include "engine/scene/safely.h"
#include "sdk/tasks/task.h"

namespace game {

// ---- one friend ----------------------------------------------------------------------------------------------------

int32_t Friend::PictureSize(PictureType type) {
  return type == PictureType::Card ? 256 : type == PictureType::Medium ? 128 : 64;
}

// A missing key leaves its field alone, so where two keys fill one field the later one wins:
// "snQid" over "qid", and the front part of "snUid" over "snid".
Friend::Friend(const FriendRecord& record) {
  const auto take = [&](const char* key, std::string& to) {
    if (const std::string* found = record.find(key)) to = *found;
  };
  take("qid", SNQID);
  take("name", Name);
  take("first_name", FirstName);
  take("playerId", PlayerID);
  isAppUser = record.contains("playerId");
  take("pic", Picture);
  // The details are a fallback for records without "pic"; a "pic" that is present but empty still
  // prevents it.
  if (const std::string* details = record.find("params"); details && !details->empty() && !record.contains("pic")) {
    try {
      const base::Value params = base::parseJson(*details);
      const auto* square = params.find<base::Kind::Text>("picSquare");
      const auto* picture = square ? square : params.find<base::Kind::Text>("pic");
      // The JSON parser has already turned \/ into /, so this mends addresses that were escaped
      // twice.
      if (picture) Picture = base::replaceAll(picture->asText(), "\\/", "/");
    } catch (const base::Error&) {  // no picture then
    }
  }
  take("snid", SnId);
  if (const std::string* fullId = record.find("snUid")) {
    const auto parts = base::split(*fullId, ":");
    // "fb:42" gives SnId "fb" and UserId "42". A plain "42" becomes the UserId, and SnId stays as
    // "snid" set it.
    if (parts.size() == 2) SnId = parts[0];
    UserId = parts.size() == 2 ? parts[1] : parts[0];
  }
  take("snQid", SNQID);
  if (!PlayerID.empty()) Pid = sdk::Pid(PlayerID);
}

void Friend::UpdateLocale(const CustomPlayerInfo* info) {
  Locale = info && !info->Locale.empty() ? info->Locale : "en_US";
}

// ---- all of them ---------------------------------------------------------------------------------------------------

SocialManager::Friends& SocialManager::GetFriends() {
  // Static, so the friends outlast the manager that merged them; Dispose leaves them alone.
  static base::PerRun<Friends> friends;
  return *friends;
}

SocialManager::SocialManager(GameFacebookWrapper& network, PlayerSummaryCache& summaries,
                             JXSocialPictureCache& pictures, engine::SceneObject& host, Player player)
    : network_(network), summaries_(summaries), pictures_(pictures), host_(host), player_(std::move(player)) {
  pictureLoaded_ = network_.PictureURLLoaded.on(engine::safely([this] { BuildFriendSprites(); }));
  network_.ProcessFriends = [this] { merge(); };
}

void SocialManager::Dispose() {
  // Ended first: picture callbacks that are still to come check this life before they touch the
  // manager.
  life_.end();
  pictureRoutine_.stop();
  pictureLoaded_.end();
  PictureSprites.clear();
}

void SocialManager::merge() {
  // Set before the lists are merged, because FriendsCallback ends in BuildFriendSprites, which
  // does nothing without it. App friends go first and so get their places before the limit is
  // reached: after 480 of them in an empty map, 20 others fit.
  FriendsUpdated = true;
  FriendsCallback(network_.AppFriends, {});
  FriendsCallback(network_.NonAppFriends, [this] { FriendsDataUpdatedHandler.raise(false); });
  sdk::LogExceptions(FetchFriendSummaryBlobs());
}

void SocialManager::FriendsCallback(const FriendRecords& list, const std::function<void()>& merged) {
  Friends& friends = GetFriends();
  for (const auto& [key, record] : list) {
    if (friends.size() >= kMaxFriendsToCache) break;
    // A known key keeps its Friend object, with the Locale already found, even if the new record
    // differs.
    if (!friends.contains(key)) friends.set(key, std::make_shared<Friend>(record));
  }
  if (merged) merged();
  BuildFriendSprites();
}

// In batches. Friends added meanwhile get their turn with the next merge.
base::Task<> SocialManager::FetchFriendSummaryBlobs() {
  // A copy, as the map can change while a batch is awaited. 120 keys make batches starting at 0,
  // 50 and 100, the last with 20 keys.
  const std::vector<std::string> keys = GetFriends().keys();
  for (size_t from = 0; from < keys.size(); from += kSummaryBlobBatchSize) {
    std::vector<sdk::Pid> players;
    for (size_t i = from; i < std::min(keys.size(), from + kSummaryBlobBatchSize); ++i) {
      const FriendPtr* person = GetFriends().find(keys[i]);
      if (person && (*person)->Pid.Value() > 0) players.push_back((*person)->Pid);
    }
    // A batch without players needs no request, but later batches may still have some.
    if (players.empty()) continue;
    const auto reading = summaries_.GetPlayerSummaries(std::move(players));
    const PlayerSummaryCache::Summaries found = co_await base::within(life_, reading);
    // A null summary sets "en_US"; a player missing from the answer keeps the Locale they had.
    for (const auto& [player, info] : found) {
      if (const FriendPtr person = GetFriendByPID(player.ToString())) person->UpdateLocale(info.get());
    }
  }
}

bool SocialManager::IsLoggedIn() const {
  const sdk::AccountDetails* account = player_.Account ? player_.Account() : nullptr;
  return account && account->GameAccount && !account->IsAnonymous();
}
bool SocialManager::HasLoggedIn() const {
  // A first-login reward that is still waiting means there was no login yet. Without a function to
  // ask, an earlier login is assumed.
  return IsLoggedIn() || !player_.IsRewardWaiting || !player_.IsRewardWaiting();
}

SocialManager::Friends SocialManager::among(const FriendRecords& list) const {
  Friends found;
  for (const auto& [key, record] : list) {
    // Records that the limit kept out of the map are left out here, too. The Friend objects are
    // shared, not copied.
    if (const FriendPtr* person = GetFriends().find(key)) found.set(key, *person);
  }
  return found;
}

FriendPtr SocialManager::GetFriendByPID(const std::string& playerId) const {
  const FriendPtr* found = GetFriends().find(playerId);
  return found ? *found : nullptr;
}

FriendPtr SocialManager::GetFriendBySnIdAndUserId(const std::string& network, const std::string& user) const {
  for (const auto& [key, person] : GetFriends()) {
    if (person->SnId == network && person->UserId == user) return person;
  }
  return nullptr;
}

std::string SocialManager::GetPlayerIdForAppFriend(const std::string& user) const {
  for (const auto& [key, person] : AppUserFriends()) {
    if (person->UserId == user) return key;
  }
  return "";
}

// "a  b\tc" gives "a", "b" and "c", so the first name is "a" and the last name "c". A single word
// is a first name without a last name.
static std::vector<std::string> wordsOf(const base::OptText& name) {
  std::string text = name.value_or("");
  for (char& letter : text) letter = std::string_view("\t\r\n").find(letter) == std::string_view::npos ? letter : ' ';
  return base::split(text, " ", base::EmptyParts::Drop);
}
std::string SocialManager::FirstName() const {
  const auto words = wordsOf(PlayerName());
  return words.empty() ? "" : words.front();
}
std::string SocialManager::LastName() const {
  const auto words = wordsOf(PlayerName());
  return words.size() < 2 ? "" : words.back();
}

// ---- their pictures ------------------------------------------------------------------------------------------------

void SocialManager::BuildFriendSprites() {
  // Cheap to call at each event: a finished or running routine is not started again, and a call
  // that comes too early just leaves the work to a later one.
  if (hasPictures_ || pictureRoutine_.running() || !network_.IsLoggedIn() || !FriendsUpdated ||
      !network_.IsPictureURLLoaded)
    return;
  pictureRoutine_ = host_.start(SetupFriendSprites());
}

engine::Routine SocialManager::SetupFriendSprites() {
  // Shared with the callbacks, which can still run after the routine has been stopped and its
  // frame is gone.
  const auto waiting = std::make_shared<size_t>(0);
  const auto load = [&](const std::string& address, const std::string& key, sdk::Pid player) {
    const auto handle = pictures_.GetHandle(address, Friend::PictureSize(Friend::PictureType::Small));
    if (!handle) return false;
    // Counted before loading, because LoadTexture calls back at once if the picture is already
    // complete.
    ++*waiting;
    // The picture owns this function. If the game ends first, they must not keep each other alive.
    handle->LoadTexture([=, this, picture = handle.get(), alive = life_.ref()] {
      // Counted down even when the picture failed; otherwise the routine would wait forever.
      --*waiting;
      if (!alive || !picture->Texture) return;
      PictureSprites.set(key, picture->Texture);
      OnPictureLoaded.raise(player);
    });
    return true;
  };
  // Held across frames, so a merge in the meantime cannot disturb the loop.
  const Friends friends = AppUserFriends();
  load(PictureURL().value_or(""), player_.Pid().ToString(), player_.Pid());
  for (const auto& [key, person] : friends) {
    // Starts at most one friend's picture per frame; friends without an address cost no frame.
    if (load(person->Picture, person->PlayerID, person->Pid)) co_yield engine::NextFrame{};
  }
  while (*waiting > 0) co_yield engine::NextFrame{};
  // Set after the last callback, so a routine stopped earlier does not count as done.
  hasPictures_ = true;
  FriendSpritesReadyHandler.raise();
}

}  // namespace game
