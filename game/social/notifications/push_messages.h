// Messages that reach a player's phone from outside: this one takes part once he wishes it, and what he does for others
// is told to theirs. What each says stands at the messaging service; the definitions name its number.
#pragma once

#include <set>

#include "base/data/event.h"
#include "base/data/value.h"
#include "base/tasks/life.h"
#include "game/data/records/presentation.h"
#include "game/social/compliance/consent.h"
#include "sdk/core/result.h"

namespace game {

struct ModelRoot;

class PushMessages {
 public:
  static constexpr std::string_view FullName = "Tallmast.Social.PushMessages";
  static constexpr const char *ClassName = "com.qorvane.FCM.QorvaneFCMManager",
                              *KindleClassName = "com.qorvane.ADM.QorvaneADMManager";
  static constexpr PushNotificationType CityLiked{1};

  explicit PushMessages(ModelRoot& root);
  ~PushMessages();
  static PushMessages* Current();  // of this session

  // Whether somebody has said yes on this device. From then on each login of a player who has agreed to the terms tells
  // the services where he is reached.
  static bool IsWanted();
  static void SetWanted();
  // Messages come to this phone now, or why not. `isKindle`: its maker has a service of its own, which is asked
  // instead.
  base::Task<sdk::Result<>> RegisterDevice(bool isKindle = false);
  base::Task<sdk::Result<>> RegisterDeviceToken(std::string token);  // the services know now where he is reached
  std::string GetAuthStatusStr() const { return token_.empty() ? "Denied" : "Authorized"; }

  const ProtoPushNotification* OfType(PushNotificationType type) const;  // the first one; none: an error
  // `level`: what the words may say of the sender's city.
  void SendToFriend(const std::string& player, PushNotificationType type, const std::string& level = {});
  void PushNotification(const std::string& player, const std::string& locale, const std::string& id,
                        const base::Value& words);  // one of the definitions
  void Send(const ProtoPushNotification& message, const std::string& player, const std::string& locale,
            const base::Value& words);

  // What the phone has started the game with; none: nothing.
  static base::OptText LaunchPayload();
  // Has a message led the player here? Each counts once.
  void CheckLaunchReason();
  void HandleLaunchReason(const base::Value& payload);

 private:
  void registerIfWanted();
  base::Task<> send(const ProtoPushNotification& message, std::string player, std::string locale, base::Value words);

  ModelRoot& root_;
  std::string token_;  // the address of this phone
  std::set<std::string> known_;
  base::Subscription loggedIn_, clicked_;
  bool agreed_ = false;
  base::Life life_;
  const Consent consent_;  // tells at once, so it stands behind all that it needs
};

}  // namespace game
