// The players that this one has met in the chat, for as long as the game runs: how they want to be called, whether a
// city of theirs has a game to play, and their points in the contests. What is not known yet is asked for, and comes
// through the observables:
//
//   const auto& name = root.PlayerNameCache->GetPlayerName(player);   // "Player20000000001" at first
//   name.Changed.on(…);
#pragma once

#include "engine/scene/routine.h"
#include "game/city/board/gameboard_model.h"
#include "game/neighbours/chat/chat_manager.h"
#include "game/neighbours/players/contest.h"
#include "game/shell/local_player_info.h"

namespace game {

class PlayerNameCache {
 public:
  struct Sources {  // all of them outlive the cache
    const IProtoDatabase& ProtoDB;
    const LocalPlayerInfo& LocalPlayer;
    sdk::IStorageService& Storage;
    GameboardModel& Board;
    const ChatManager& Chats;
    engine::SceneObject& Host;
  };
  static constexpr const char* kMinigameBuilding = "BuildingStadiumSoccer";

  explicit PlayerNameCache(const Sources& sources);
  ~PlayerNameCache() { fetching_.stop(); }

  const Observable<std::string>& GetPlayerName(int64_t player);
  void SetPlayerName(int64_t player, const std::string& name);  // empty: the default one
  static std::string GetDefaultName(int64_t player);
  const Observable<bool>& GetPlayerMinigame(int64_t player, const std::string& cityId);

  ObservableHashSet<int64_t> DiscoveredPlayers;
  base::Event<> OnPlayerAdded;
  void AddPlayer(int64_t player);
  void PullPlayer(int64_t player);  // asks for his city, unless it is known

  Observable<int32_t> CurrentContestNum{-1};
  Contest& CurrentContest();  // and notes its number
  Contest& GetContest();
  Contest& GetContest(int32_t contestNum);
  bool AreContestsReady() const;
  void ReloadAllPlayers();
  void RetryFetch() { startFetching(); }  // of those whose cities could not be read

 private:
  void bind();
  void readTeamChat(const std::vector<ChatMessagePtr>& messages);
  void readNotices(const std::vector<ChatMessagePtr>& messages);
  void readNotice(const ChatMessage& message);
  void startFetching();
  engine::Routine fetch();
  void loaded(int64_t player, const PlayerBlob& blob);
  void updateContests(int64_t player, const PlayerBlob& blob);
  int64_t local() const { return from_.LocalPlayer.Pid.Value().Value(); }

  const Sources from_;
  std::map<int64_t, Observable<std::string>> names_;
  std::map<int64_t, std::map<std::string, Observable<bool>>> minigames_;
  std::map<int32_t, Contest> contests_;
  std::vector<int64_t> toPull_;
  std::set<int64_t> loaded_;
  engine::RoutineRef fetching_;
  base::Subscriptions ofSession_, ofChats_;
};

// The latest contest that has ended, in which the player has points, and whose result he has not seen; -1: none.
int32_t CompletedContest(const PlayerBlob& blob);
// The first contest whose result may still be shown.
int32_t FirstOpenContest(const PlayerBlob& blob);

}  // namespace game
