/*
 * Gathers names from chat messages, and contest scores and minigame flags from saves that are
 * fetched in batches. A newly met player goes through AddPlayer and PullPlayer into
 * playersToRead_; the readSaves routine works through that queue, and applySave moves the player
 * to readPlayers_ and publishes the data. A score notice instead puts its sender into
 * outdatedPlayers_, from where requestOutdated queues them again once the last reading is old
 * enough. PullPlayer ignores players who are queued or read, so a player must leave readPlayers_
 * before a new reading.
 */
#include "game/neighbours/players/player_name_cache.h"

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "engine/scene/safely.h"
#include "game/shell/player_prefs.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "sdk/core/collections_util.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
using Log = sdk::Log<PlayerNameCache>;
constexpr size_t kPlayersPerRequest = 5;
constexpr int kMaxFailures = 2;             // in a row; then it waits for the next player
constexpr double kSaveReadingSeconds = 60;  // between two readings of a player's save, which may be large
constexpr size_t kLongestName = 32;         // the input limit, also applied to names from elsewhere
constexpr const char* kScoreNotice = "ScoreChange";

int32_t contestNow() { return AcknowledgeContest::GetContestNum(base::offsetNow()); }

std::optional<std::string> nameIn(const ChatMessage& message) {
  return sdk::CollectionsUtil::GetNullableString(message.Metadata, ChatMessage::kMetadataKeyName);
}
}  // namespace

// The saved name is taken before the chats are followed, because readNotices gives the local
// player the preferred name that takeSavedName may just have replaced.
PlayerNameCache::PlayerNameCache(const Sources& sources) : sources_(sources) {
  sessionSubscriptions_ += sources_.Board.OnGameboardInitialized.on(engine::safely([this] { followChats(); }));
  sessionSubscriptions_ += sources_.LocalPlayer.Pid.Changed.on(engine::safely([this] { followChats(); }));
  sessionSubscriptions_ += sources_.LocalPlayer.Blob.PlayerName.Changed.on(engine::safely([this] { takeSavedName(); }));
  sessionSubscriptions_ += sources_.LocalPlayer.Blob.Rep.CollectionModified.on(engine::safely([this](const auto&) {
    if (localPlayerId() > 0) updateContests(localPlayerId(), sources_.LocalPlayer.Blob);
  }));
  takeSavedName();
  followChats();
}

PlayerNameCache::~PlayerNameCache() {
  // The routines run on the host, which outlives the cache, but use the cache's members, so they
  // must end here.
  readRoutine_.stop();
  outdatedRoutine_.stop();
}

// The name on this device may be that of another player who has played here.
void PlayerNameCache::takeSavedName() {
  const base::OptText& savedName = sources_.LocalPlayer.Blob.PlayerName.Value();
  if (!savedName || *savedName == PlayerPrefsManager::PreferredName.Value()) return;
  PlayerPrefsManager::PreferredName.Set(*savedName);
  // Without a valid id only the preference is stored; readNotices applies it when the id has
  // arrived and the chats are followed again.
  if (localPlayerId() > 0) SetPlayerName(localPlayerId(), *savedName);
}

void PlayerNameCache::followChats() {
  // This runs again whenever the board is initialised or the local id changes. Ending the old
  // subscriptions first keeps a message from being handled twice.
  chatSubscriptions_.end();
  ChatModel* team = sources_.Chats.GetChat(ChatManager::kTempTallmastConversationId);
  ChatModel* names = sources_.Chats.GetChat(ChatManager::kTempNameChangeConversationId);
  ChatModel* scores = sources_.Chats.GetChat(ChatManager::kTempNotificationConversationId);
  if (team) {
    chatSubscriptions_ += team->Messages.CollectionModified.on(engine::safely([this](const auto& change) {
      if (change.Modification == ListModification::AddRange) readTeamChat(change.MultipleItems);
    }));
  }
  // A range of messages only yields senders and names. A score change is noticed only in messages
  // that arrive singly, through readNotice.
  for (ChatModel* notices : {names, scores}) {
    if (!notices) continue;
    chatSubscriptions_ += notices->Messages.CollectionModified.on(engine::safely([this, notices](const auto& change) {
      if (change.Modification == ListModification::AddRange) readNotices(change.MultipleItems);
      if (change.Modification == ListModification::Insert && nameIn(*change.SingleItem))
        readNotices(notices->Messages.Items());  // it was missed, and there may be a newer one
      else if (change.Modification == ListModification::Add || change.Modification == ListModification::Insert)
        readNotice(*change.SingleItem);
    }));
  }
  // The local scores come from the live save. The id is entered in readPlayers_ before AddPlayer,
  // whose PullPlayer would otherwise request that save from the storage.
  if (localPlayerId() > 0) {
    updateContests(localPlayerId(), sources_.LocalPlayer.Blob);
    readPlayers_.insert(localPlayerId());
    AddPlayer(localPlayerId());
  }
  // The name notices come second because they replace names unconditionally, while the team chat
  // only fills in for default names.
  if (team) readTeamChat(team->Messages.Items());
  if (names) readNotices(names->Messages.Items());
}

// ---- names ---------------------------------------------------------------------------------------------------------

std::string PlayerNameCache::GetDefaultName(int64_t player) { return "Player" + std::to_string(player); }

const Observable<std::string>& PlayerNameCache::GetPlayerName(int64_t player) {
  // The default name is in place before AddPlayer raises its event. References handed out stay
  // valid: a std::map does not move its entries, and no name is ever erased.
  const auto [name, isNew] = names_.try_emplace(player, GetDefaultName(player));
  if (isNew) AddPlayer(player);
  return name->second;
}

void PlayerNameCache::SetPlayerName(int64_t player, const std::string& name) {
  // Creates the entry, and makes the player known if needed, so that at() below finds it.
  GetPlayerName(player);
  names_.at(player).SetValue(name.empty() ? GetDefaultName(player) : std::string(base::shortened(name, kLongestName)));
}

// Uses the oldest message with a name, and only for players without a known name.
void PlayerNameCache::readTeamChat(const std::vector<ChatMessagePtr>& messages) {
  for (const ChatMessagePtr& message : messages) {
    const auto name = message->Sender ? nameIn(*message) : std::nullopt;
    if (!name) continue;
    const int64_t sender = message->Sender->Value();
    if (GetPlayerName(sender).Value() == GetDefaultName(sender)) SetPlayerName(sender, *name);
  }
  startReading();  // the services are reachable again
}

// Uses the newest notice. The local player's name is the one chosen on this device.
void PlayerNameCache::readNotices(const std::vector<ChatMessagePtr>& messages) {
  std::set<int64_t> namedPlayers;
  const std::string ownName = PlayerPrefsManager::PreferredName.Value();
  if (!ownName.empty() && localPlayerId() > 0) {
    namedPlayers.insert(localPlayerId());
    SetPlayerName(localPlayerId(), ownName);
  }
  // Goes from newest to oldest. The insertion succeeds only for a sender's first name, so after
  // notices "A" and then "B" the name is "B". The local player was inserted above, so no notice
  // replaces their name.
  for (size_t i = messages.size(); i-- > 0;) {
    const ChatMessage& message = *messages[i];
    if (!message.Sender) continue;
    const int64_t sender = message.Sender->Value();
    AddPlayer(sender);
    const auto name = nameIn(message);
    if (name && namedPlayers.insert(sender).second) SetPlayerName(sender, *name);
  }
}

void PlayerNameCache::readNotice(const ChatMessage& message) {
  if (!message.Sender || !message.Metadata.isMap()) return;
  const int64_t sender = message.Sender->Value();
  AddPlayer(sender);
  if (const auto name = nameIn(message)) {
    // A notice with a name counts as a name change only, whatever its text says.
    SetPlayerName(sender, *name);
  } else if (message.Text == kScoreNotice && sender != localPlayerId()) {
    // The local player's own score is left out, since the constructor's subscription to the live
    // save covers it. One routine serves all players: those added while it runs are found in its
    // next pass.
    outdatedPlayers_.insert(sender);
    if (!outdatedRoutine_.running()) outdatedRoutine_ = sources_.Host.start(requestOutdated());
  }
}

// ---- data from their cities ----------------------------------------------------------------------------------------

const Observable<bool>& PlayerNameCache::GetPlayerMinigame(int64_t player, const std::string& cityId) {
  const auto [flag, isNew] = minigames_[player].try_emplace(cityId, false);
  if (isNew) AddPlayer(player);
  return flag->second;
}

void PlayerNameCache::AddPlayer(int64_t player) {
  // Add fails for a player who is already known, so each one is announced once. Ids below 1 stand
  // for no player, such as a local id that is not set yet.
  if (player < 1 || !DiscoveredPlayers.Add(player)) return;
  PullPlayer(player);
  OnPlayerAdded.raise();
}

void PlayerNameCache::PullPlayer(int64_t player) {
  // The players of a running request stay in the queue until their save is applied, so they are
  // not queued twice.
  if (readPlayers_.count(player) ||
      std::find(playersToRead_.begin(), playersToRead_.end(), player) != playersToRead_.end())
    return;
  playersToRead_.push_back(player);
  startReading();
}

void PlayerNameCache::ReloadAllPlayers() {
  // A running request may bring data from before the reload, so its players must be read once
  // more. If 1 to 5 are requested while 6 and 7 wait, all seven are marked, but readSaves clears
  // the marks before it requests 6 and 7, which are then read only once.
  changedWhileReading_.insert(playersToRead_.begin(), playersToRead_.end());
  playersToRead_.insert(playersToRead_.end(), readPlayers_.begin(), readPlayers_.end());
  readPlayers_.clear();
  startReading();
}

void PlayerNameCache::startReading() {
  if (!readRoutine_.running() && !playersToRead_.empty()) readRoutine_ = sources_.Host.start(readSaves());
}

engine::Routine PlayerNameCache::requestOutdated() {
  while (!outdatedPlayers_.empty()) {
    // Iterates over a copy, since players are erased from the set on the way.
    for (const int64_t player : std::vector(outdatedPlayers_.begin(), outdatedPlayers_.end())) {
      const auto last = lastReadAt_.find(player);
      // If a save was requested at second 100 and the notice comes at 130, the player stays in the
      // set until a pass at 160 or later. A player never read before need not wait for this.
      const bool isRecent = last != lastReadAt_.end() && engine::frameTime().now - last->second < kSaveReadingSeconds;
      const bool isAwaited =
          std::ranges::find(playersToRead_, player) != playersToRead_.end();  // maybe the save before the change
      if (isRecent || isAwaited) continue;
      outdatedPlayers_.erase(player);
      readPlayers_.erase(player);
      PullPlayer(player);
    }
    co_yield engine::Seconds{1};
  }
}

engine::Routine PlayerNameCache::readSaves() {
  // Waiting a frame lets players who are added together share a request.
  co_yield engine::NextFrame{};
  // Failures in a row use up the tries, and a success restores them. When the routine gives up,
  // the queue is kept, so the next startReading continues with the same players.
  for (int triesLeft = kMaxFailures; !playersToRead_.empty() && triesLeft > 0;) {
    // Twelve waiting players give batches of 5, 5 and 2. The batch is a copy because the queue
    // shrinks, and may grow at its end, while the saves are applied.
    const std::vector<int64_t> batch(playersToRead_.begin(),
                                     playersToRead_.begin() + std::min(playersToRead_.size(), kPlayersPerRequest));
    std::vector<sdk::BlobId> ids;
    for (const int64_t player : batch) ids.emplace_back(sdk::Pid(player), PlayerBlob::kBlobName);
    changedWhileReading_.clear();
    // The time of the request counts, not that of the answer, as the data may be as old as that.
    const double requestedAt = engine::frameTime().now;
    const auto reading = sources_.Storage.GetBlobs(std::move(ids));
    co_yield reading;
    co_yield engine::NextFrame{};
    if (!reading.succeeded() || !reading.value().IsSuccessful()) {
      if (!reading.succeeded()) Log::Error("The players' cities could not be read.");
      --triesLeft;
      continue;
    }
    triesLeft = kMaxFailures;
    for (const int64_t player : batch) {  // these are whole saves, so load one per frame
      PlayerBlob blob(sdk::Pid(player), &sources_.ProtoDB, nullptr);
      const sdk::BlobId id(sdk::Pid(player), PlayerBlob::kBlobName);
      // A player without an entry in the answer is applied with the blob as constructed, and
      // counts as read.
      if (const auto* read = reading.value().SuccessValue().find(id)) blob.HandleFetchResult(*read);
      std::erase(playersToRead_, player);
      lastReadAt_[player] = requestedAt;
      applySave(player, blob);
      if (changedWhileReading_.contains(player)) {  // this save may be out of date already
        readPlayers_.erase(player);
        PullPlayer(player);
      }
      co_yield engine::NextFrame{};
    }
  }
}

void PlayerNameCache::applySave(int64_t player, const PlayerBlob& blob) {
  readPlayers_.insert(player);
  // The fetched copy of the local player's save may lag behind the live one, so their scores are
  // taken from the latter.
  updateContests(player, player == localPlayerId() ? sources_.LocalPlayer.Blob : blob);
  for (const auto& [cityId, city] : blob.Cities.Items()) {
    // Creates the flag if the city is new, so that at() finds it. Observers who asked earlier hold
    // the same object.
    GetPlayerMinigame(player, cityId);
    minigames_[player].at(cityId).SetValue(city->Placed.Items().valueOr(kMinigameBuilding, 0) > 0);
  }
}

// ---- contests ------------------------------------------------------------------------------------------------------

void PlayerNameCache::updateContests(int64_t player, const PlayerBlob& blob) {
  const int32_t now = contestNow();
  // Both ends are included: if now is 100 and OpenContests were 3, contests 97 to 100 are updated.
  for (int32_t contest = now - AcknowledgeContest::OpenContests; contest <= now; ++contest) {
    const int32_t score = blob.Rep[contest];
    if (score < 1) {
      GetContest(contest).ExcludePlayer(player);
    } else {
      GetContest(contest).UpdatePlayer(player, score);
    }
  }
}

Contest& PlayerNameCache::CurrentContest() {
  CurrentContestNum.SetValue(contestNow());
  return GetContest(CurrentContestNum.Value());
}

Contest& PlayerNameCache::GetContest() { return GetContest(contestNow()); }

Contest& PlayerNameCache::GetContest(int32_t contestNum) {
  // The first use creates the contest in place, as it cannot be copied. Its reference stays valid
  // while others are added.
  return contests_.try_emplace(contestNum, contestNum).first->second;
}

bool PlayerNameCache::AreContestsReady() const {
  // Players whose save could not be read remain in the queue, so this stays false until a later
  // attempt succeeds.
  return playersToRead_.empty() && static_cast<int32_t>(readPlayers_.size()) == DiscoveredPlayers.Count() &&
         sources_.Chats.AreFetched();  // they name the players
}

int32_t FirstOpenContest(const PlayerBlob& blob) {
  // If now is 100, OpenContests 3 and contest 98 acknowledged, this is max(97, 99) = 99.
  return std::max(contestNow() - AcknowledgeContest::OpenContests, blob.ContestAck + 1);
}

int32_t CompletedContest(const PlayerBlob& blob) {
  // Starts below the running contest and goes back, so the latest one is found first. If the
  // previous contest is acknowledged already, the loop does not run and the result is -1.
  for (int32_t contest = contestNow() - 1; contest >= FirstOpenContest(blob); --contest) {
    if (blob.Rep.ContainsKey(contest)) return contest;
  }
  return -1;
}

}  // namespace game
