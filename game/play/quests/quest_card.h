// The card of the current quest. It comes and goes with the steps that the quest's record lists for its beginning and
// its end (quest_steps.cpp); those also hold back other parts of the game for a while: hints, the storage, the camera.
//
//   QuestViewModel* card = QuestViewModel::Instance();   // none: nobody is in the way
//   if (card) card->ForceOffscreen();                    // a screen needs the room
#pragma once

#include <deque>
#include <set>

#include "base/data/hold.h"
#include "engine/motion/curve.h"
#include "engine/ui/rect.h"
#include "game/data/records/quest.h"
#include "game/data/records/tile_coordinates.h"
#include "game/play/quests/reward_cells.h"
#include "game/ui/binding/view_model.h"

namespace game {

class Agent;
struct ModelRoot;
struct ProtoBuilding;

class QuestViewModel final : public ViewModelBase {
 public:
  enum class State : int32_t {
    OFFSCREEN,
    OPEN,
    COMPLETE,
    HIDDEN,  // pushed aside by a screen
    SILENT   // the quest runs without its card
  };
  static QuestViewModel* Instance();

  // ---- from the template ----
  engine::Curve InCurve = engine::Curve::ease(), OutCurve = engine::Curve::ease();
  float contentOpenX = 750, offscreenDurationSeconds = 0.5f, onscreenDurationSeconds = 0.5f;
  engine::Ref<engine::SceneObject> DooberAnchor, RewardAnchor;  // gifts fly from the one and stand below the other
  RewardCells cells;

  void Begin();  // the city is on the screen
  // Whoever shows the city knows how: who drives there, and how a building is offered on a tile.
  std::function<engine::SceneObject*(const Agent&)> ViewOfAgent;
  std::function<void(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation)> OfferBuilding;

  // ---- for other screens ----
  State GetState() const { return state_; }
  void SetState(State state);
  void ForceOffscreen();
  void ForceOnscreen();                                        // as it was before; two pushes need one pull
  bool IsCompletePending() const { return completePending_; }  // the goal is reached, the card does not say so yet
  bool IsCameraLockedForFTUE() const { return cameraLocked_; }
  bool TakesBuildingTaps() const;
  bool BlockHints = false;
  bool IsTelling() const { return introWaits_ || introRuns_ || outroRuns_; }  // a beginning or an end is under way
  static base::Event<>& Told();                                               // now it no longer is
  void OnceTold(std::function<void()> act);                                   // at once when nobody tells anything
  static base::Event<>& FirstTimeFlowCompleted();

  // ---- what it shows ----
  glm::vec2 GetRootPosition() const { return startPos_ + glm::vec2(engine::interfaceMirrored() ? -rootX_ : rootX_, 0); }
  std::string GetDirectiveKey() const { return key("directive"); }
  std::string GetExplanationKey() const { return key("explanation"); }
  int32_t GetNumIcons() const { return visible_ && !visible_->Icon2.empty() ? 2 : 1; }
  std::string GetIcon() const { return visible_ ? visible_->Icon : ""; }
  std::string GetIcon2() const { return visible_ ? visible_->Icon2 : ""; }
  std::string GetAdvisor() const;
  std::string GetAdvisorModel() const;
  int32_t GetCoinReward() const;
  bool HasRewards() const;
  int32_t GetGoal() const { return visible_ ? std::max(1, visible_->goalAmount) : 1; }
  int32_t GetProgress() const;
  float GetProgressRatio() const { return static_cast<float>(GetProgress()) / static_cast<float>(GetGoal()); }
  void SpawnRewards();
  void Explain();  // how it is done, in pictures or a bubble

  void onStarted() override;
  void onUpdate() override;
  void onDestroyed() override;

 private:
  // What a step leaves to wait for.
  struct Pause {
    bool frame = false;
    std::function<bool()> until = {};
    std::function<void()> then = {};
  };

  std::string key(const char* suffix) const;
  const ProtoQuest* current() const;
  void goalReached(const ProtoQuest& quest);
  void startIntro();
  void show(const ProtoQuest& quest);
  void nudge();
  bool holdsCamera() const;
  void refreshDailyTasks();
  bool cutShort() const { return completePending_ || introWaits_; }
  void setHints() const;
  int32_t score() const;
  int32_t earnsAnHour() const;
  void countWhatIsThere(const ProtoQuest& quest) const;
  void countReached() const;
  engine::Routine countGrown();

  engine::Routine waitIntro();
  engine::Routine intro();
  const ProtoQuest& nextReached();
  engine::Routine outros();
  engine::Routine outro(const ProtoQuest& quest);
  engine::Routine remindOfZones();
  Pause tryStep(const ProtoQuestSequence& step, const ProtoQuest& quest, bool intro);
  Pause perform(const ProtoQuestSequence& step, const ProtoQuest& quest, bool intro);
  Pause waitForTaps(int32_t taps);
  Pause followCar(const std::string& place);
  void openAdvisorPop(const ProtoQuest& quest, const std::string& param, bool intro);
  void closeAdvisorPop(bool intro);
  void complete();
  void flyRewards();
  void ensureHome(const std::string& place);
  void focus(const std::string& place);
  const TileCoordinates* named(const std::string& place);

  const ModelRoot* root_ = nullptr;
  base::Subscriptions following_;
  State state_ = State::OFFSCREEN, before_ = State::OFFSCREEN;
  glm::vec2 startPos_{0};
  float rootX_ = 0, rootTime_ = 0, rootStart_ = 0;
  const ProtoQuest* visible_ = nullptr;
  bool cameraLocked_ = false, completePending_ = false;
  bool introWaits_ = false, introRuns_ = false, outroRuns_ = false;
  std::vector<std::function<void()>> onceTold_;
  std::deque<const ProtoQuest*> reached_;            // goals whose end is still to be told
  std::vector<std::unique_ptr<ProtoQuest>> joined_;  // several that were told as one; screens may still show them
  // A save that comes from the server repeats what has happened since: nobody hears the same story twice.
  std::set<std::string> celebrated_;
  std::string introduced_;
  std::shared_ptr<base::Hold> frozen_;  // the counters, until the gifts have landed
  engine::RoutineRef nudge_, counting_;
  TileCoordinates named_;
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
         GetGoal, GetProgress, GetProgressRatio, Explain);
