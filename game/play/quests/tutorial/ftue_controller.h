// Plays one lesson: runs its actions in order, each by the step of that name (steps.cpp). Meanwhile the player can
// touch only what a step allows, and if there is such a step, saving is suspended. At the end everything it has shown
// is removed.
#pragma once

#include <algorithm>

#include "game/data/records/tutorial.h"
#include "game/shell/bindable.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

class FTUEController;
class FTUESystem;
struct CityRoot;

class ProtoActionController : public std::enable_shared_from_this<ProtoActionController> {
 public:
  virtual ~ProtoActionController() = default;
  void Bind(FTUEController& controller, const ProtoAction& action, int32_t number) {
    controller_ = &controller;
    data_ = action;
    stepNumber_ = number;
  }
  virtual void Enter() = 0;
  virtual void Finish();  // reports it to the statistics
  virtual void Skip() { IsComplete = Skipped = true; }

  bool IsComplete = false, Skipped = false;
  const ProtoAction& Data() const { return data_; }

 protected:
  void completeAtOnce() { IsComplete = true; }  // nothing to wait for
  // A callback that completes this step if it still exists.
  std::function<void()> completionCallback() {
    return [self = weak_from_this()] {
      if (const auto step = self.lock()) step->IsComplete = true;
    };
  }
  FTUEController* controller_ = nullptr;
  ProtoAction data_;

 private:
  int32_t stepNumber_ = 0;
};

class FTUEController final : public GameController {
 public:
  using Undone = std::function<void()>;
  using UndoAction = std::function<void(Undone)>;
  using InputFilter = std::function<bool(InputRole, engine::SceneObject&)>;

  static void Show(FTUESystem& system, const ProtoFTUE& lesson);
  FTUEController(FTUESystem& system, const ProtoFTUE& lesson);

  std::string Name() const override { return "FTUE"; }
  int32_t GetPriority() const override { return MID; }
  State CheckState() override;
  void Enter() override;
  void Suspend() override { isSuspended_ = true; }
  void Resume() override { isSuspended_ = false; }
  void Exit() override;
  void Cleanup() override;
  const InputLimits::Roots* EnabledUI() const override { return &enabledUI_; }
  bool FilterInput(InputRole role, engine::SceneObject& object) override {
    return !filterInput_ || filterInput_(role, object);
  }

  // ---- for its steps ----
  void RegisterUndo(std::string step, UndoAction undo) { undoActions_.emplace_back(std::move(step), std::move(undo)); }
  bool IsUnderWay(std::string_view step) const {
    return std::ranges::any_of(undoActions_, [&](const auto& entry) { return entry.first == step; });
  }
  void Undo(const std::string& step, Undone undone);
  // Lets the player touch these objects, as far as the filter allows it.
  void AllowInput(InputLimits::Roots objects, InputFilter filter) {
    enabledUI_ = std::move(objects);
    filterInput_ = std::move(filter);
  }
  void BlockInput() { enabledUI_.clear(); }
  engine::Ref<engine::SceneObject> TouchedButton;  // the button the player touched; pressed once the lesson is over
  engine::RoutineRef StartRoutine(engine::Routine body);
  const CityRoot& Root() const { return root_; }

 private:
  std::vector<ProtoAction> expandMacros() const;
  void undoEverything();
  void runStep(ProtoActionController& step, void (ProtoActionController::*act)());
  void resumeSaving();
  engine::Routine run(std::shared_ptr<FTUEController> self);  // which it keeps alive
  base::Task<> completeFTUE();
  bool isSkipping() const;

  FTUESystem& system_;
  const CityRoot& root_;
  const ProtoFTUE& lesson_;
  InputLimits::Roots enabledUI_;
  InputFilter filterInput_;
  std::vector<std::pair<std::string, UndoAction>> undoActions_;
  std::vector<std::shared_ptr<ProtoActionController>> steps_;
  base::Subscriptions subscriptions_;
  engine::RoutineRef lessonRoutine_;
  bool wasChecked_ = false;
  bool isNoticed_ = false;     // the player has noticed the lesson
  bool isSkipped_ = false;     // it ends, and counts as done
  bool wantsRestart_ = false;  // it ends, and begins again later
  bool isSuspended_ = false, isSavingSuspended_ = false;
};

// The button below `above` at that point; null if there is none.
engine::Ref<engine::SceneObject> ButtonUnder(const glm::vec2& finger, const engine::SceneObject& above);

// By the name of its class; an unknown name gives a step that does nothing.
std::shared_ptr<ProtoActionController> MakeTutorialStep(const std::string& actionType);

}  // namespace game
