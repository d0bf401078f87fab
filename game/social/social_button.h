// The button at the edge of the screen that opens the neighbours' panel. It shows the number of new messages, whether
// there is a game to play, and whether the player's rank has changed. The panel reads here what is new on its pages.
#pragma once

#include "game/data/observable/observable.h"
#include "game/ui/binding/view_model.h"

namespace game {

struct ModelRoot;

enum class SocialPage : int32_t { CHAT, GAMES, CONTEST };

class SocialButtonViewModel final : public ViewModelBase {
 public:
  enum class BadgeType : int32_t { NUMBER, NOTIF };
  static SocialButtonViewModel* Instance();

  Observable<int32_t> UnreadMessageCount{0};
  Observable<bool> HasMinigameToPlay{false}, NewMinigame{false}, NewRank{false};

  SocialPage LastPanel() const { return lastPanel_; }
  void SetLastPanel(SocialPage page);  // also marks that page as seen
  std::string UnsentMessage;           // kept while the panel is closed
  void ClearContestBadge() { NotifyPropertyChanged("HasBadge"); }

  int32_t GetUnreadMessageCount() const { return UnreadMessageCount.Value(); }
  bool HasUnreadMessages() const { return UnreadMessageCount.Value() > 0; }
  bool HasBadge() const { return HasUnreadMessages() || hasNews(); }
  int32_t GetBadge() const { return hasNews() ? 0 : UnreadMessageCount.Value(); }
  BadgeType GetBadgeType() const { return GetBadge() < 1 ? BadgeType::NOTIF : BadgeType::NUMBER; }
  std::string GetNews() const;  // which badge is shown
  bool HasMinigameAvailable() const { return !playableMinigame_.empty(); }
  int32_t GetMinigameCooldown() const;
  bool HasRankChanged() const { return NewRank.Value(); }
  bool HasNewMinigame() const { return NewMinigame.Value(); }
  bool HasCompletedContest() const;

  void onStarted() override;
  void onDestroyed() override;

 private:
  bool hasNews() const { return NewMinigame.Value() || NewRank.Value() || HasCompletedContest(); }
  void notifyBadge();
  void bindChat();
  void checkMinigames();
  void minigameReady(const std::string& minigame);
  void bindContest();
  void checkRank();
  engine::Routine runCountdown();

  const ModelRoot* root_ = nullptr;
  SocialPage lastPanel_ = SocialPage::CHAT;
  std::string playableMinigame_, nextMinigame_;  // playable now; the next one that will be
  base::Subscription unreadSubscription_, messageSubscription_, contestSubscription_;
  engine::RoutineRef countdownRoutine_;
};

}  // namespace game

template <>
struct base::Names<game::SocialPage> {
  using E = game::SocialPage;
  static constexpr EnumName list[] = {{"CHAT", E::CHAT}, {"GAMES", E::GAMES}, {"CONTEST", E::CONTEST}};
};
template <>
struct base::Names<game::SocialButtonViewModel::BadgeType> {
  using E = game::SocialButtonViewModel::BadgeType;
  static constexpr EnumName list[] = {{"NUMBER", E::NUMBER}, {"NOTIF", E::NOTIF}};
};
BINDABLE(SocialButtonViewModel, ViewModelBase, GetUnreadMessageCount, HasUnreadMessages, HasBadge, GetBadge,
         GetBadgeType, GetNews, HasMinigameAvailable, GetMinigameCooldown, HasRankChanged, HasNewMinigame,
         HasCompletedContest);
