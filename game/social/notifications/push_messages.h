// Push messages: this phone receives them once the player agrees, and what the player does for others is announced on
// their phones. The messaging service has the texts; the definitions name their numbers.
#pragma once

#include <set>

#include "base/data/event.h"
#include "base/data/value.h"
#include "base/tasks/life.h"
#include "game/data/records/presentation.h"
#include "game/social/compliance/consent.h"
#include "sdk/core/result.h"

namespace game {

class ClientPackages;
class LocalPlayerInfo;
class SocialManager;

class PushMessages {
 public:
  static constexpr std::string_view FullName = "Tallmast.Social.PushMessages";
  static constexpr const char *ClassName = "com.qorvane.FCM.QorvaneFCMManager",
                              *KindleClassName = "com.qorvane.ADM.QorvaneADMManager";
  static constexpr PushNotificationType CityLiked{1};

  // All must outlive this. `friends` know the player's name, and the languages of those who get a message.
  PushMessages(ClientPackages& packages, const LocalPlayerInfo& player, const SocialManager& friends);
  static PushMessages* Current();  // null without a session

  // Whether a player has agreed on this device. From then on, each login of a player who accepted the terms registers
  // this phone at the services.
  static bool IsWanted();
  static void SetWanted();
  // Registers this phone, or returns why not. `isKindle`: uses the manufacturer's own service.
  base::Task<sdk::Result<>> RegisterDevice(bool isKindle = false);
  base::Task<sdk::Result<>> RegisterDeviceToken(std::string token);  // tells the services this phone's address
  std::string GetAuthStatusStr() const { return token_.empty() ? "Denied" : "Authorized"; }

  const ProtoPushNotification* OfType(PushNotificationType type) const;  // the first one; logs an error if none
  // `level`: the level of the sender's city, for the text.
  void SendToFriend(const std::string& player, PushNotificationType type, const std::string& level = {});
  void PushNotification(const std::string& player, const std::string& locale, const std::string& id,
                        const base::Value& templateParameters);  // one of the definitions
  void Send(const ProtoPushNotification& message, const std::string& player, const std::string& locale,
            const base::Value& templateParameters);

  // The data of the message that started the game; empty if none did.
  static base::OptText LaunchPayload();
  // Handles the message that the player opened the game with; each counts once.
  void CheckLaunchReason();
  void HandleLaunchReason(const base::Value& payload);

 private:
  void registerIfWanted();
  base::Task<> sendAndLog(const ProtoPushNotification& message, std::string player, std::string locale,
                          base::Value templateParameters);

  const IProtoDatabase& db() const;

  ClientPackages& packages_;
  const LocalPlayerInfo& player_;
  const SocialManager& friends_;
  std::string token_;  // the address of this phone
  std::set<std::string> handledSendKeys_;
  base::Subscription loginSubscription_, clickSubscription_;
  bool hasConsent_ = false;
  base::Life life_;
  const ConsentObserver consent_;  // calls back at once, so it must be after everything it uses
};

}  // namespace game
