// What is known of the players met in the chat, for as long as the game runs: their preferred names, whether one of
// their cities has a minigame to play, and their contest scores. Missing data is requested and arrives through the
// observables:
//
//   const auto& name = root.PlayerNameCache->GetPlayerName(player);   // "Player20000000001" at first
//   name.Changed.on(…);
#pragma once

#include "engine/scene/routine.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/neighbours/chat/chat_manager.h"
#include "game/neighbours/players/contest.h"
#include "game/shell/local_player_info.h"

namespace game {

class PlayerNameCache {
 public:
  struct Sources {  // all must outlive the cache
    const IProtoDatabase& ProtoDB;
    const LocalPlayerInfo& LocalPlayer;
    sdk::IStorageService& Storage;
    GameboardModel& Board;
    const ChatManager& Chats;
    engine::SceneObject& Host;
  };
  static constexpr const char* kMinigameBuilding = DailyTaskHelper::kStadium;

  explicit PlayerNameCache(const Sources& sources);
  ~PlayerNameCache();

  const Observable<std::string>& GetPlayerName(int64_t player);
  void SetPlayerName(int64_t player, const std::string& name);  // empty: the default name
  static std::string GetDefaultName(int64_t player);
  const Observable<bool>& GetPlayerMinigame(int64_t player, const std::string& cityId);

  ObservableHashSet<int64_t> DiscoveredPlayers;
  base::Event<> OnPlayerAdded;
  void AddPlayer(int64_t player);
  void PullPlayer(int64_t player);  // requests the player's save, unless it is known

  Observable<int32_t> CurrentContestNum{-1};
  Contest& CurrentContest();  // also updates `CurrentContestNum`
  Contest& GetContest();
  Contest& GetContest(int32_t contestNum);
  bool AreContestsReady() const;  // false while a player may be missing, or a save is being read
  void ReloadAllPlayers();
  void RetryFetch() { startReading(); }  // requests the saves that could not be read

 private:
  void takeSavedName();
  void followChats();
  void readTeamChat(const std::vector<ChatMessagePtr>& messages);
  void readNotices(const std::vector<ChatMessagePtr>& messages);
  void readNotice(const ChatMessage& message);
  void startReading();
  engine::Routine readSaves();
  engine::Routine requestOutdated();
  void applySave(int64_t player, const PlayerBlob& blob);
  void updateContests(int64_t player, const PlayerBlob& blob);
  int64_t localPlayerId() const { return sources_.LocalPlayer.Pid.Value().Value(); }

  const Sources sources_;
  std::map<int64_t, Observable<std::string>> names_;
  std::map<int64_t, std::map<std::string, Observable<bool>>> minigames_;
  std::map<int32_t, Contest> contests_;
  std::vector<int64_t> playersToRead_;
  std::set<int64_t> readPlayers_;
  std::set<int64_t> changedWhileReading_;  // since the running request for their saves
  std::set<int64_t> outdatedPlayers_;      // their saves are read again later
  std::map<int64_t, double> lastReadAt_;   // in the time of frames
  engine::RoutineRef readRoutine_, outdatedRoutine_;
  base::Subscriptions sessionSubscriptions_, chatSubscriptions_;
};

// The latest finished contest in which the player has points and whose result they have not seen; -1 if none.
int32_t CompletedContest(const PlayerBlob& blob);
// The first contest whose result may still be shown.
int32_t FirstOpenContest(const PlayerBlob& blob);

}  // namespace game
