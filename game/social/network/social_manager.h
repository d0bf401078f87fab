// The player's friends from the social network, with their pictures and languages. They are kept for the next session,
// so that logging out loses no friend.
#pragma once

#include "game/data/save/player_summary_cache.h"
#include "game/social/network/game_facebook_wrapper.h"
#include "game/social/network/social_picture_cache.h"
#include "sdk/services/authentication/account_details.h"

namespace game {

struct Friend {
  enum class PictureType : int32_t { Small, Medium, Big = Medium, Card };
  static int32_t PictureSize(PictureType type);  // edge length in pixels

  std::string PlayerID, Name, FirstName, Picture, SnId, UserId, SNQID, Locale;
  sdk::Pid Pid;  // 0: not a player
  bool isAppUser = false;

  Friend() = default;
  explicit Friend(const FriendRecord& record);
  void UpdateLocale(const CustomPlayerInfo* info);
};
using FriendPtr = std::shared_ptr<Friend>;

class SocialManager {
 public:
  using Friends = base::OrderedMap<std::string, FriendPtr>;
  static constexpr size_t kMaxFriendsToCache = 500, kSummaryBlobBatchSize = 50;

  struct Player {
    std::function<sdk::Pid()> Pid;
    std::function<const sdk::AccountDetails*()> Account;  // in use; null: logged out
    std::function<bool()> IsRewardWaiting;                // the reward of a first login
  };
  SocialManager(GameFacebookWrapper& network, PlayerSummaryCache& summaries, JXSocialPictureCache& pictures,
                engine::SceneObject& host, Player player);  // all must outlive this
  ~SocialManager() { Dispose(); }

  static Friends& GetFriends();  // of this run, by player id or by the network's id
  FriendPtr GetFriendByPID(const std::string& playerId) const;
  FriendPtr GetFriendBySnIdAndUserId(const std::string& network, const std::string& user) const;
  std::string GetPlayerIdForAppFriend(const std::string& user) const;
  Friends SocialFriends() const { return among(network_.Friends); }
  Friends AppUserFriends() const { return among(network_.AppFriends); }
  Friends NonAppUserFriends() const { return among(network_.NonAppFriends); }

  bool IsFacebookAuthenticated() const { return network_.IsLoggedIn(); }
  bool IsLoggedIn() const;   // by any login, so that the account can be recovered
  bool HasLoggedIn() const;  // now or before

  const base::OptText& PictureURL() const { return network_.PictureURL; }  // the player's own
  const base::OptText& PlayerName() const { return network_.PlayerName; }
  std::string FirstName() const;
  std::string LastName() const;

  base::OrderedMap<std::string, JXSocialPictureCache::Picture> PictureSprites;  // by player id, with the player's own
  base::Event<sdk::Pid> OnPictureLoaded;
  base::Event<> FriendSpritesReadyHandler;
  base::Event<bool> FriendsDataUpdatedHandler;
  bool FriendsUpdated = false;
  bool IsAuthWorking = false;  // a login from the settings is in progress
  void Dispose();

  // ---- loading; all of it starts with the network's lists ----
  void Load() { network_.Initialize(true); }
  void FriendsCallback(const FriendRecords& list, const std::function<void()>& merged);  // adds new friends
  base::Task<> FetchFriendSummaryBlobs();
  void BuildFriendSprites();  // once, as soon as everything needed is there
  engine::Routine SetupFriendSprites();

 private:
  Friends among(const FriendRecords& list) const;
  void merge();

  GameFacebookWrapper& network_;
  PlayerSummaryCache& summaries_;
  JXSocialPictureCache& pictures_;
  engine::SceneObject& host_;
  const Player player_;
  bool hasPictures_ = false;
  engine::RoutineRef pictureRoutine_;
  base::Subscription pictureLoaded_;
  base::Life life_;
};

}  // namespace game
