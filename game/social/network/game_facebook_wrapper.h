// The player at the social network: their profile, and which friends are players, too.
//
//   network.ProcessFriends = [&] { show(network.AppFriends); };
//   network.Initialize(false);
#pragma once

#include <map>

#include "base/tasks/life.h"
#include "engine/scene/routine.h"
#include "game/social/network/social_graph.h"
#include "sdk/services/authentication/facebook_channel.h"
#include "sdk/services/identity/identity_service.h"
#include "sdk/services/messaging/messaging_service.h"

namespace game {

using FriendRecord = base::OrderedMap<std::string, std::string>;    // "name", "pic", "snUid", "playerId" …
using FriendRecords = base::OrderedMap<std::string, FriendRecord>;  // by player id, or by the network's own id

// Who can be invited.
struct MfsFilterType {
  const char* Name;
  int32_t Value;
  std::string ToString() const { return Name; }
  int32_t GetValue() const { return Value; }
  static const MfsFilterType APP_USERS, NON_APP_USERS;
};

class GameFacebookWrapper {
 public:
  struct Sources {
    std::shared_ptr<sdk::FacebookWrapperBase> Facebook;
    std::shared_ptr<SocialGraph> Graph;  // null: always logged out
    std::shared_ptr<sdk::IdentityServiceBase> Identity;
    std::shared_ptr<sdk::MessagingServiceBase> Messaging;  // null: the address is not stored
    engine::SceneObject& Host;                             // must outlive this
    std::string FacebookAppId;
    std::function<sdk::Pid()> LocalPlayer;
  };
  static constexpr const char *FRIENDS_PERMISSION = "user_friends", *kPlayerIdKey = "playerId",
                              *kNormalRequest = "normal_request",
                              *SNUID_TO_PLAYER_ID_MAP_PREFERENCES_KEY = "snuidToPlayerIdMap";
  static constexpr size_t MAX_FRIENDS_TO_CACHE = 500, FRIENDS_TO_REQUEST = 50;

  explicit GameFacebookWrapper(Sources sources);  // throws BadArgument without the network's wrapper
  ~GameFacebookWrapper() { Dispose(); }

  void Initialize(bool forceRequestFriends);
  bool IsInitialized() const { return sources_.Graph && sources_.Facebook->IsInitialized(); }
  bool IsLoggedIn() const { return IsInitialized() && sources_.Facebook->IsLoggedIn(); }
  base::OptText FacebookId() const;
  base::OptText FacebookToken() const;

  base::OptText PlayerName, PlayerFirstName, PictureURL;
  std::string Email;
  bool IsFriendsPermissionGranted = false, IsPictureURLLoaded = false;
  base::Event<> PictureURLLoaded, FacebookUIOpenDialog, FacebookUICloseDialog;
  FriendRecords Friends, AppFriends, NonAppFriends;
  std::function<void()> ProcessFriends;  // called each time they were read

  void HandleFacebookAuthenticated();  // requests all data
  void RequestMe(bool isLoggedIn);
  void RequestPermissions();
  void RequestFriends(int retries, std::string address = {});
  void RequestPictures();

  using Players = std::map<std::string, sdk::Pid>;  // by the network's id
  base::Task<Players> MapSnuidsToPlayerIds(std::vector<std::string> users);
  void LoadSnuidToPlayerIdMap();
  engine::Routine StartupInitializer();  // only loads the map
  void SaveSnuidToPlayerIdMap() const;

  using Requests = std::function<void(const base::Value& list)>;  // null: the network did not say
  void GetRequests(Requests onDone, const std::string& user = "me");
  void DeleteRequest(const std::string& request);
  using Sent = std::function<void(bool wasSent, const std::vector<std::string>& to)>;
  void InviteFriends(const FriendRecords& friends, const MfsFilterType& filter);
  void InviteNonAppFriends() { InviteFriends(NonAppFriends, MfsFilterType::NON_APP_USERS); }
  void DebugInviteAppFriends() { InviteFriends(AppFriends, MfsFilterType::APP_USERS); }
  void DebugInviteAllFriends() {
    DebugInviteAppFriends();
    InviteNonAppFriends();
  }
  // The usual one: the texts are "MFS_KEY_title" and "MFS_KEY_subtitle" of "Dialogs".
  void SendNormalRequests(std::vector<std::string> to, const std::string& key, Sent onDone, const std::string& filter);
  using Ids = std::vector<std::string>;
  // The same with texts of your own; empty ones fail.
  void Request(Ids to, const std::string& title, const std::string& message, const base::Value& data,
               const std::string& filter, std::function<void(const Ids& to)> done, std::function<void()> failed);
  // The answer: {"data": …, "fbids": "7,9"}, or null and why.
  using Answered = std::function<void(const base::Value& reply, const base::OptText& error)>;
  // Without the checks and the log of `Request`, which calls it.
  void SendRequestToFacebookFriends(Ids to, const std::string& title, const std::string& message,
                                    const std::string& data, Answered answered, const std::string& filter);

  void TrackEventCompletedTutorial(const std::string& /*tutorialId*/) {}  // the network does not count them
  static engine::Routine CallLater(float seconds, std::function<void()> call);
  static base::OptText DecodeHtmlChars(const base::OptText& text);
  void Reset();
  void Dispose();

 private:
  base::Task<> start(bool forceRequestFriends);
  base::Task<> readFriends(base::Value page, int retries);
  void rebuildFriendLists();
  void scheduleCall(float seconds, std::function<void()> call);

  const Sources sources_;
  std::optional<Players> players_;
  FriendRecords friends_;  // by the network's id
  bool hasStarted_ = false;
  base::Life life_;
};

}  // namespace game
