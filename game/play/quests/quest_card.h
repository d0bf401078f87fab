// The card of the current quest: who wants what, the progress and the rewards. The story (quest_story.h) shows and
// hides it, and it makes room for screens that ask for that (`NeededRoom::pausesQuests`, hud/hud_room.h).
#pragma once

#include "engine/motion/curve.h"
#include "engine/ui/rect.h"
#include "game/data/records/quest.h"
#include "game/play/quests/reward_cells.h"
#include "game/ui/binding/view_model.h"

namespace game {

struct CityRoot;

// Slides the card in from the edge of the screen, and out again.
class CardSlide {
 public:
  struct Motion {
    const engine::Curve& curve;
    float seconds;
  };

  CardSlide() = default;  // stays in its place
  explicit CardSlide(float outside) : outsideOffset_(outside), startOffset_(outside), offset_(outside) {}

  // Call in each frame. `isVisible`: nothing else hides the card; while it is hidden, it moves at once.
  void Advance(bool isIn, bool isVisible, const Motion& motion);
  float Offset() const { return offset_; }  // from its place
  bool IsIn() const { return isIn_; }       // in its place, or sliding there
  bool HasArrived() const { return isIn_ && offset_ == 0; }

 private:
  float outsideOffset_ = 0, startOffset_ = 0, offset_ = 0;
  bool isIn_ = false;
  float elapsedSeconds_ = 0;  // since it began to slide
  float hiddenSeconds_ = 0;
};

class QuestViewModel final : public ViewModelBase {
 public:
  enum class State : int32_t {
    OFFSCREEN,
    OPEN,
    COMPLETE,  // done; it stays in place without sliding in again
    HIDDEN,    // hidden by a screen
    SILENT     // the quest is active without its card
  };
  static QuestViewModel* Instance();

  // ---- set by the template ----
  engine::Curve InCurve = engine::Curve::ease(), OutCurve = engine::Curve::ease();
  float contentOpenX = 750, offscreenDurationSeconds = 0.5f, onscreenDurationSeconds = 0.5f;
  engine::Ref<engine::SceneObject> DooberAnchor, RewardAnchor;  // start of the rewards' flight; their parent
  RewardCells cells;

  // ---- for other screens ----
  State GetState() const { return state_; }
  State GetStateBelowScreens() const { return state_ == State::HIDDEN ? stateBeforeHidden_ : state_; }
  void SetState(State state);
  void ForceOffscreen();
  void ForceOnscreen();  // restores its state; one call is enough for several ForceOffscreen
  bool AllowsBuildingTaps() const;

  // ---- what it shows ----
  void Show(const ProtoQuest& quest);
  glm::vec2 GetRootPosition() const {
    return startPosition_ + glm::vec2(slide_.Offset() * engine::readingDirection(), 0);
  }
  std::string GetDirectiveKey() const { return currentTextKey("directive"); }
  std::string GetExplanationKey() const { return currentTextKey("explanation"); }
  int32_t GetNumIcons() const { return shownQuest_ && !shownQuest_->Icon2.empty() ? 2 : 1; }
  std::string GetIcon() const { return shownQuest_ ? shownQuest_->Icon : ""; }
  std::string GetIcon2() const { return shownQuest_ ? shownQuest_->Icon2 : ""; }
  std::string GetAdvisor() const;
  std::string GetAdvisorModel() const;
  int32_t GetCoinReward() const;
  bool HasRewards() const;
  int32_t GetGoal() const { return shownQuest_ ? std::max(1, shownQuest_->goalAmount) : 1; }
  int32_t GetProgress() const;
  std::string GetCount() const;  // "3/5", or the time until a large building is ready
  float GetProgressRatio() const;
  bool IsDone() const;  // stamped, as soon as the bar is full
  bool IsBarFilling() const { return slide_.IsIn() && !IsDone(); }
  float GetCountAlpha() const { return IsDone() ? 0 : 1; }
  void SpawnRewards();
  void Explain();  // explains the quest with a diagram or a tooltip; once it is done, asks for its reward

  void onStarted() override;
  void onUpdate() override;

 private:
  void moveCard();
  void updateDone();
  const ProtoQuest* currentQuest() const;
  int32_t goalProgress() const;
  std::optional<int32_t> minutesLeft() const;
  std::string textKey(const char* suffix) const;
  std::string currentTextKey(const char* suffix) const;

  const CityRoot* root_ = nullptr;
  const ProtoQuest* shownQuest_ = nullptr;

  State state_ = State::OFFSCREEN, stateBeforeHidden_ = State::OFFSCREEN;
  bool isOpen_ = false;  // in the state OPEN, and in COMPLETE if that follows
  CardSlide slide_;
  glm::vec2 startPosition_{0};

  int32_t shownProgress_ = 0;                // stays while the card is away, so that the player sees the bar fill
  float fullBarSeconds_ = 0;                 // since the bar began to show the goal
  std::optional<int32_t> shownMinutesLeft_;  // until the large building that the quest asks for can be unwrapped
};

}  // namespace game

template <>
struct base::Names<game::QuestViewModel::State> {
  using S = game::QuestViewModel::State;
  static constexpr EnumName list[] = {{"OFFSCREEN", S::OFFSCREEN},
                                      {"OPEN", S::OPEN},
                                      {"COMPLETE", S::COMPLETE},
                                      {"HIDDEN", S::HIDDEN},
                                      {"SILENT", S::SILENT}};
};
BINDABLE(QuestViewModel, ViewModelBase, InCurve, OutCurve, contentOpenX, offscreenDurationSeconds,
         onscreenDurationSeconds, DooberAnchor, RewardAnchor, cells, GetState, GetRootPosition, GetDirectiveKey,
         GetExplanationKey, GetNumIcons, GetIcon, GetIcon2, GetAdvisor, GetAdvisorModel, GetCoinReward, HasRewards,
         GetGoal, GetProgress, GetCount, GetProgressRatio, IsDone, GetCountAlpha, Explain);
