// The services may suspend a player's account, or erase it at the player's request. The save carries the mark; the
// device remembers it, so that it also holds offline. A marked game stops behind a dialog, and all data of an erased
// player is removed from the device.
#pragma once

#include "base/data/event.h"
#include "base/tasks/life.h"
#include "base/text/text.h"
#include "sdk/net/service_client.h"

namespace game {

class ClientTransactionProcessor;
class IProtoDatabase;
class LocalPlayerInfo;

enum class GdprState : int32_t { Clear, Suspend, PendingDeletion, Delete, DeleteNow };

class ComplianceHelper {
 public:
  static constexpr std::string_view FullName = "Tallmast.Social.ComplianceHelper";
  struct Needs {
    std::shared_ptr<sdk::ServiceClientBase> Client;
    std::function<bool()> IsOnline;
    LocalPlayerInfo& LocalPlayer;
    const IProtoDatabase& ProtoDB;
    ClientTransactionProcessor& Processor;
    std::string AppId;
    std::string Folder;  // with all files of this player
    std::function<void()> StopTracking;
  };
  explicit ComplianceHelper(Needs needs);

  bool CheckGDPRFlag();  // true: the game has to stop, and the player has been told
  bool HasGdprFlag() const;
  // Opens the page on which players see their stored data and can have it erased. A pin gives access.
  base::Task<> OpenPortalUrl();

  std::function<void()> ClearNotifications;  // removes those of the phone

  // The pin in the service's answer, if it is for this game and player.
  static base::OptText DecodePin(const base::OptText& answer, const std::string& appId, int64_t player);

 protected:
  void deleteAllUserData();
  base::Task<base::OptText> getUserPin();

 private:
  bool applyGdprFlag();
  base::Task<> checkWhenOnline();
  base::Task<> watchPage();

  const Needs needs_;
  bool isFetchingPin_ = false, waitsForNetwork_ = false;
  int watchCount_ = 0;
  base::Subscription flagSubscription_;
  base::Life life_;
};

}  // namespace game
