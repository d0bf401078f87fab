// The way to the neighbours, at the edge of the screen: how much was said, whether there is something to play, and
// whether the player's rank has changed. The panel behind it reads here what is new on its pages.
#pragma once

#include "game/data/observable/observable.h"
#include "game/ui/binding/view_model.h"

namespace game {

class ChatModel;
class Contest;
struct ModelRoot;

enum class SocialPage : int32_t { CHAT, GAMES, CONTEST };

class SocialButtonViewModel final : public ViewModelBase {
 public:
  enum class BadgeType : int32_t { NUMBER, NOTIF };
  static SocialButtonViewModel* Instance();

  Observable<int32_t> UnreadMessageCount{0};
  Observable<bool> HasMinigameToPlay{false}, NewMinigame{false}, NewRank{false};

  SocialPage LastPanel() const { return lastPanel_; }
  void SetLastPanel(SocialPage page);  // and what was new there no longer is
  std::string Draft;                   // of a message that is not sent yet: the panel may close over it
  void ClearContestBadge() { NotifyPropertyChanged("HasBadge"); }

  int32_t GetUnreadMessageCount() const { return UnreadMessageCount.Value(); }
  bool HasUnreadMessages() const { return UnreadMessageCount.Value() > 0; }
  bool HasBadge() const { return HasUnreadMessages() || hasNews(); }
  int32_t GetBadge() const { return hasNews() ? 0 : UnreadMessageCount.Value(); }
  BadgeType GetBadgeType() const { return GetBadge() < 1 ? BadgeType::NOTIF : BadgeType::NUMBER; }
  std::string GetNews() const {
    return !HasBadge() ? "" : GetBadge() < 1 ? "NOTIF" : "NUMBER";
  }  // which badge is shown
  bool HasMinigameAvailable() const { return !minigame_.empty(); }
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
  engine::Routine countDown();

  const ModelRoot* root_ = nullptr;
  SocialPage lastPanel_ = SocialPage::CHAT;
  std::string minigame_, cooling_;  // can be played; is the next that can
  base::Subscription unread_, heard_, contest_;
  engine::RoutineRef countDown_;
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
