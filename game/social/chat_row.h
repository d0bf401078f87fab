// One neighbour in a list of the social panel: a message, the game in their city, or their place in the contest.
#pragma once

#include "game/neighbours/chat/chat_model.h"
#include "game/ui/binding/view_model.h"
#include "sdk/localization/localizer_token.h"

namespace game {

class Contest;
struct ModelRoot;

class ChatMessageViewModel final : public ViewModelBase {
 public:
  enum class Side : int32_t { THEIRS, OWN, TROUBLE };
  enum class RankState : int32_t { FIRST, SECOND, THIRD, OTHER };
  static RankState OrdinalOf(int32_t rank);  // by its ending in English: 21 like 1, but not 11

  ChatMessageViewModel() {
    for (const char* name : {"GetAge", "GetAgeKey"}) observe(name, ObserveFrequency::Minute);
  }
  void onEnabled() override;
  using ViewModelBase::Initialize;
  void Initialize(const ModelRoot& root, ViewModelBase& owner, ChatMessagePtr message,
                  const Contest* contest = nullptr);
  void MinigameDataChanged();
  void MarkFirstUnread() { SetProperty(beginsNews_, true, "BeginsNews"); }
  bool BeginsNews() const { return beginsNews_; }

  std::string Name() const { return playerName_ ? playerName_->Value() : std::string(); }
  std::string GetOwnName() const;  // as `Name`, but without the number of a player who has not chosen one yet
  sdk::localization::TokenPtr NameToken() const;
  std::string Time() const;  // for older rows
  int32_t GetAge() const;    // seconds
  std::string GetAgeKey() const { return GetAge() > 0 ? "TimeLeft" : "Chat_Now"; }
  std::string Message() const { return message_ ? message_->Text : std::string(); }
  bool IsSelf() const;
  Side GetSide() const;  // trouble: not a message, the chat could not be reached
  bool HasMinigame() const { return hasMinigame_ && hasMinigame_->Value() && !IsSelf(); }
  bool CanVisit() const { return hasMinigame_ && !hasMinigame_->Value() && !IsSelf(); }
  std::string GetFigure() const;  // the neighbour's look in the street

  std::string GetMinigameId() const;
  std::string GetMinigameBuilding() const;
  std::string GetMinigameIcon() const;
  std::vector<std::string> PlayButtonIcons() const;
  int32_t GetTeamGameCooldown() const;
  bool IsTeamGameCooldown() const { return GetTeamGameCooldown() > 0; }

  int32_t GetRank() const;
  int32_t GetContestRank() const { return GetRank(); }  // for older rows
  int32_t GetMedal() const;                             // 0: none
  RankState GetRankOrdinal() const { return OrdinalOf(GetRank()); }
  std::string GetRankLocKey() const;
  int32_t GetRep() const;
  int32_t GetQuestsUntilContest() const;  // 0 for everyone who can take part

  void OnEditPressed();
  void PlayTeamGame();

 private:
  int64_t sender() const { return message_ && message_->Sender ? message_->Sender->Value() : 0; }
  void startCooldown();
  engine::Routine runCooldown();

  int32_t prizeSeed() const;

  const ModelRoot* root_ = nullptr;
  ChatMessagePtr message_;
  const Observable<std::string>* playerName_ = nullptr;
  const Observable<bool>* hasMinigame_ = nullptr;
  const Contest* contest_ = nullptr;
  bool beginsNews_ = false;
  base::Subscriptions subscriptions_;
  engine::RoutineRef cooldownRoutine_;
};

std::string PersonModelOf(int64_t player);

}  // namespace game

template <>
struct base::Names<game::ChatMessageViewModel::Side> {
  using E = game::ChatMessageViewModel::Side;
  static constexpr EnumName list[] = {{"THEIRS", E::THEIRS}, {"OWN", E::OWN}, {"TROUBLE", E::TROUBLE}};
};
template <>
struct base::Names<game::ChatMessageViewModel::RankState> {
  using E = game::ChatMessageViewModel::RankState;
  static constexpr EnumName list[] = {
      {"FIRST", E::FIRST}, {"SECOND", E::SECOND}, {"THIRD", E::THIRD}, {"OTHER", E::OTHER}};
};
