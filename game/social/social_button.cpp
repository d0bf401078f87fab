/*
 * Collects what is new in the chat, the day's minigames and the contest, and tells the bound view
 * when to read its badge again. onStarted subscribes to the models; their events lead to the bind
 * and check methods, which update the observables, and notifyBadge passes the change on.
 * SetLastPanel works the other way and clears the mark of the page that is opened. Without a
 * ModelRoot or its PlayerNameCache nothing is bound and root_ stays null.
 */
#include "game/social/social_button.h"

#include "engine/scene/safely.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/minigame/minigame_day.h"
#include "game/play/minigame/minigame_system.h"
#include "game/play/tasks/delivery.h"
#include "game/shell/city_covered.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/social/contest_results.h"

namespace game {

SocialButtonViewModel* SocialButtonViewModel::Instance() { return engine::singleton<SocialButtonViewModel>.get(); }

void SocialButtonViewModel::onStarted() {
  engine::singleton<SocialButtonViewModel> = this;
  Initialize();
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->PlayerNameCache) return NotifyAllPropertiesChanged();
  root_ = root;
  listen(root_->GameboardModel->OnGameboardInitialized, [this] { bindChat(); });
  listen(root_->GameboardModel->CheckForNewContestRank, [this] { checkRank(); });
  listen(root_->PlayerNameCache->CurrentContestNum.Changed, [this] { bindContest(); });
  if (MinigameSystem* games = root_->MinigameSystem) {
    listen(games->OnMinigameReady, [this](const std::string& minigame) { minigameReady(minigame); });
    listen(games->OnMinigamePlayed, [this](const std::string& minigame) {
      if (minigame == playableMinigame_) checkMinigames();
    });
  }
  // Has to listen before bindChat below, whose checkMinigames sets HasMinigameToPlay from the
  // present cooldowns; a change made earlier would not reach ScreenRequests.
  listen(HasMinigameToPlay.Changed,
         [this] { root_->ScreenRequests->CanPlayAtNeighbours.SetValue(HasMinigameToPlay.Value()); });
  // The quest may have introduced the neighbours.
  listen(root_->LocalPlayerInfo->Blob.CompletedQuest.Changed, [this] { notifyBadge(); });
  bindChat();
  root_->PlayerNameCache->CurrentContest();
  bindContest();
  NotifyAllPropertiesChanged();
}

void SocialButtonViewModel::onDestroyed() {
  unreadSubscription_.end();
  messageSubscription_.end();
  contestSubscription_.end();
  countdownRoutine_.stop();
  ViewModelBase::onDestroyed();
}

// Until the player knows the neighbours, no badge distracts from the first lessons.
std::string SocialButtonViewModel::GetNews() const {
  // With 3 unread messages and no other news GetBadge gives 3, hence NUMBER. If the rank has
  // changed as well, GetBadge gives 0 and the result is NOTIF.
  return !root_ || !HasBadge() || !Deliveries::IsUnlocked(*root_->Systems) ? "" : GetBadge() < 1 ? "NOTIF" : "NUMBER";
}

void SocialButtonViewModel::notifyBadge() {
  NotifyPropertiesChanged({"HasBadge", "GetBadge", "GetBadgeType", "GetNews"});
}

void SocialButtonViewModel::SetLastPanel(SocialPage page) {
  lastPanel_ = page;
  if (page == SocialPage::CONTEST) NewRank.SetValue(false);
  if (page == SocialPage::GAMES) NewMinigame.SetValue(false);
  // The chat page clears no mark here: its number follows the chat's UnreadMessages, whose
  // listener in bindChat calls notifyBadge itself.
  if (page != SocialPage::CHAT) notifyBadge();
}

void SocialButtonViewModel::bindChat() {
  // OnGameboardInitialized leads here again. The old subscriptions end first, so that none stays
  // on the former chat if GetChat now finds nothing.
  unreadSubscription_.end();
  messageSubscription_.end();
  if (const ChatModel* chat = root_->ChatManager->GetChat(ChatManager::kTempTallmastConversationId)) {
    const auto count = [this, chat] {
      UnreadMessageCount.SetValue(chat->UnreadMessages.Value());
      NotifyPropertyChanged("GetUnreadMessageCount");
      NotifyPropertyChanged("HasUnreadMessages");
      notifyBadge();
    };
    unreadSubscription_ = chat->UnreadMessages.Changed.on(engine::safely(count));
    count();
    // No sound for older messages, which arrive all at once, for the player's own, or while a dialog covers the city.
    messageSubscription_ = chat->Messages.CollectionModified.on(engine::safely([this](const auto& change) {
      if (change.Modification == ListModification::Add && !CityCoverHolds().held() &&
          !root_->LocalPlayerInfo->IsLocalPlayer(change.SingleItem->Sender))
        RaiseAudio("Message");
    }));
  }
  checkMinigames();
}

// ---- games ---------------------------------------------------------------------------------------------------------

void SocialButtonViewModel::checkMinigames() {
  // The first minigame of the day without a cooldown wins and ends the search; otherwise the one
  // with the shortest wait is kept. Cooldowns of 50, 20 and 30 seconds leave the second in
  // nextMinigame_. With 50 and 0 the second is playable, and the first, though still in
  // nextMinigame_, starts no countdown.
  playableMinigame_.clear();
  nextMinigame_.clear();
  const MinigameSystem* games = root_->MinigameSystem;
  for (const std::string& minigame : MinigameDay::MinigameIds()) {
    if (!games) break;
    const float cooldownSeconds = games->GetCooldownSeconds(minigame);
    if (cooldownSeconds <= 0) {
      playableMinigame_ = minigame;
      break;
    }
    if (nextMinigame_.empty() || cooldownSeconds < games->GetCooldownSeconds(nextMinigame_)) nextMinigame_ = minigame;
  }
  HasMinigameToPlay.SetValue(!playableMinigame_.empty());
  NotifyPropertyChanged("HasMinigameAvailable");
  countdownRoutine_.stop();
  if (playableMinigame_.empty() && !nextMinigame_.empty()) countdownRoutine_ = start(runCountdown());
}

engine::Routine SocialButtonViewModel::runCountdown() {
  // Ends once minigameReady has filled playableMinigame_. checkMinigames stops the routine itself
  // before it may start another, so two never run side by side.
  while (playableMinigame_.empty()) {
    NotifyPropertyChanged("GetMinigameCooldown");
    co_yield engine::Seconds{0.33};
  }
  notifyBadge();
}

int32_t SocialButtonViewModel::GetMinigameCooldown() const {
  // nextMinigame_ is filled only if there is a MinigameSystem, so this check also guards the
  // pointer below. Fractions are cut off and the result is at least 1: 61.9 seconds give 61, and
  // 0.4 gives 1 rather than 0.
  if (nextMinigame_.empty() || !root_) return 1;
  return std::max(1, static_cast<int32_t>(root_->MinigameSystem->GetCooldownSeconds(nextMinigame_)));
}

void SocialButtonViewModel::minigameReady(const std::string& minigame) {
  const auto visits = MinigameDay::MinigameIds();
  if (std::find(visits.begin(), visits.end(), minigame) == visits.end()) return;
  NewMinigame.SetValue(true);
  // A minigame that is playable already keeps its place. Otherwise the name is stored before the
  // observable changes, so that its listeners find HasMinigameAvailable true.
  if (!HasMinigameToPlay.Value()) {
    playableMinigame_ = minigame;
    HasMinigameToPlay.SetValue(true);
    NotifyPropertyChanged("HasMinigameAvailable");
  }
  notifyBadge();
}

// ---- contests ------------------------------------------------------------------------------------------------------

bool SocialButtonViewModel::HasCompletedContest() const {
  return root_ && AnyCompletedContests(root_->LocalPlayerInfo->Blob);
}

void SocialButtonViewModel::bindContest() {
  const auto update = [this] {
    checkRank();
    notifyBadge();
  };
  // Follows one contest only, the current one; a change of CurrentContestNum comes back here and
  // replaces the subscription.
  contestSubscription_ = root_->PlayerNameCache->GetContest(root_->PlayerNameCache->CurrentContestNum.Value())
                             .OnContestUpdated.on(engine::safely(update));
  update();
}

void SocialButtonViewModel::checkRank() {
  PlayerNameCache& players = *root_->PlayerNameCache;
  if (!players.AreContestsReady()) return;
  const Contest& contest = players.GetContest();
  const int32_t* lastSeen = root_->LocalPlayerInfo->Blob.LastSeenRank.TryGetValue(contest.contestNum);
  // Any difference counts, up or down: last seen 4 and now 3 or 5 gives true. Without an entry for
  // this contest there is nothing to compare with, and the mark stays off.
  NewRank.SetValue(lastSeen && contest.GetRank(root_->LocalPlayerInfo->Pid.Value().Value()) != *lastSeen);
  notifyBadge();
}

}  // namespace game
