// The services may suspend a player's account, or erase it at his wish. The mark lies in his save; the device remembers
// it, so that it also holds offline. A marked game stops behind a dialog, and of an erased player nothing stays on the
// device.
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
    std::string Folder;  // where the game keeps everything of this player
    std::function<void()> StopTracking;
  };
  explicit ComplianceHelper(Needs needs);

  bool CheckGDPRFlag();  // true: the game has to stop, and the player has been told
  bool IsMarked() const;
  // The page where he sees what is kept of him and can have it erased. A pin lets him in.
  base::Task<> OpenPortalUrl();

  std::function<void()> ClearNotifications;  // of the phone

  // The pin in an answer of the service, if it is meant for this game and player.
  static base::OptText DecodePin(const base::OptText& answer, const std::string& appId, int64_t player);

 private:
  bool obey();
  void deleteAllUserData();
  base::Task<base::OptText> getUserPin();
  base::Task<> watchPage();

  const Needs needs_;
  bool fetchingPin_ = false;
  int watches_ = 0;
  base::Subscription marked_;
  base::Life life_;
};

}  // namespace game
