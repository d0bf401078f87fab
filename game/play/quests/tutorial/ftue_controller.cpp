#include "game/play/quests/tutorial/ftue_controller.h"

#include "engine/device/input.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "engine/ui/pointer/event_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/input/input_system.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/reports/stat_manager.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/complete_ftue.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

void FTUEController::Show(FTUESystem& system, const ProtoFTUE& lesson) {
  system.Root.OuterToDoList->Add(std::make_shared<FTUEController>(system, lesson));
}

FTUEController::FTUEController(FTUESystem& system, const ProtoFTUE& lesson)
    : system_(system), root_(system.Root), lesson_(lesson) {}

// Checks again a frame later: a save from the server is cleared and refilled in one step, and completed lessons look
// new in between.
GameController::State FTUEController::CheckState() {
  if (!std::exchange(wasChecked_, true)) return State::PENDING;
  return system_.CheckCriteriaAndBucket(lesson_) ? State::ABORT : State::READY;
}

engine::Ref<engine::SceneObject> ButtonUnder(const glm::vec2& finger, const engine::SceneObject& above) {
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(finger, hits);
  for (const engine::Hit& hit : hits) {
    if (hit.object && hit.object->get<BypassForcedInputFlows>()) break;  // a skip button hides those below it
    if (hit.object && hit.object->isBelow(above) && hit.object->get<engine::IClickHandler>()) return hit.object;
  }
  return {};
}

engine::RoutineRef FTUEController::StartRoutine(engine::Routine body) {
  engine::SceneObject* host = root_.UIContext->HUDRoot.get();
  return host ? host->root().start(std::move(body)) : engine::RoutineRef();
}

void FTUEController::Enter() {
  subscriptions_ += system_.OnFTUESkipped.on(engine::safely([this] { isSkipped_ = true; }));
  subscriptions_ += system_.OnFTUEReset.on(engine::safely([this](const std::string& id) {
    if (id == lesson_.id) wantsRestart_ = true;
  }));
  // If the player touches a button just as the lesson begins, they have not noticed it: it comes another time.
  subscriptions_ += root_.InputSystem->AnyTouch.on(engine::safely([this](const engine::PointerEvent& touch) {
    const auto& hud = root_.UIContext->HUDRoot;
    // Stays true for later movements and taps. With a filter the lesson asks for this very touch.
    isNoticed_ = isNoticed_ || filterInput_ || IsUnderWay("ShowTooltip");
    if (isNoticed_ || !hud) return;
    TouchedButton = ButtonUnder(touch.position, *hud);
    if (TouchedButton) wantsRestart_ = true;
  }));
  // If the player acts in the lesson, that counts once it is complete. If it only explains something, just the city
  // earns, and that counts at once: the purse would otherwise show coins that are gone when the game ends before the
  // lesson does.
  isSavingSuspended_ = std::ranges::any_of(expandMacros(), [](const ProtoAction& action) {
    return action.actionType == "LimitInteraction";  // lets the player touch the game
  });
  if (isSavingSuspended_) sdk::LogExceptions(root_.TransactionProcessor->SuspendAsync());
  lessonRoutine_ = StartRoutine(run(std::static_pointer_cast<FTUEController>(shared_from_this())));
  if (!lessonRoutine_ && root_.OuterToDoList->Controller() == this) Exit();
}

void FTUEController::resumeSaving() {
  if (std::exchange(isSavingSuspended_, false) && ModelRoot::Current())
    sdk::LogExceptions(root_.TransactionProcessor->ResumeAsync(ResumeType::SaveChanges));
}

// Presses the button as if a finger had just left it.
static engine::Routine press(engine::Ref<engine::SceneObject> button) {
  co_yield engine::NextFrame{};
  if (!button || !button->active() || ToDoList::Busy() || ToDoList::OuterInstance().Controller()) co_return;
  engine::PointerEvent event;
  engine::eachWithRole<engine::IClickHandler>(*button,
                                              [&](engine::IClickHandler& role) { role.OnPointerClicked(event); });
}

void FTUEController::Exit() {
  resumeSaving();
  subscriptions_.end();
  const bool beginsAgain = wantsRestart_ && !system_.CheckCriteriaAndBucket(lesson_);
  FTUESystem& system = system_;
  const ProtoFTUE& lesson = lesson_;
  const auto touchedButton = std::exchange(TouchedButton, {});
  GameController::Exit();
  if (touchedButton) StartRoutine(press(touchedButton));
  if (!beginsAgain) return;
  if (touchedButton) {
    system.TryStart(lesson);  // when the player is idle again
  } else {
    Show(system, lesson);
  }
}

void FTUEController::Cleanup() {
  resumeSaving();
  steps_.clear();
}

void FTUEController::Undo(const std::string& step, Undone undone) {
  const auto found =
      std::find_if(undoActions_.rbegin(), undoActions_.rend(), [&](const auto& entry) { return entry.first == step; });
  if (found == undoActions_.rend()) return undone();
  const UndoAction undo = std::move(found->second);
  undoActions_.erase(std::next(found).base());
  undo(std::move(undone));
}

void FTUEController::undoEverything() {
  const auto actions = std::exchange(undoActions_, {});
  for (auto it = actions.rbegin(); it != actions.rend(); ++it)
    engine::guarded("tutorial " + lesson_.id, [&] { it->second([] {}); });
}

// A failing step is skipped; otherwise the screen would stay locked and saving suspended.
void FTUEController::runStep(ProtoActionController& step, void (ProtoActionController::*act)()) {
  if (!engine::guarded("tutorial " + lesson_.id, [&] { (step.*act)(); })) step.IsComplete = true;
}

std::vector<ProtoAction> FTUEController::expandMacros() const {
  std::vector<ProtoAction> actions;
  for (const ProtoAction& action : lesson_.actions) {
    const auto* macro = root_.ProtoDB->GetDataByTypeAndId<ProtoActionSequenceMacro>(action.actionType);
    if (!macro) {
      actions.push_back(action);
      continue;
    }
    for (ProtoAction part : macro->actions) {
      part.skip |= action.skip;
      actions.push_back(std::move(part));
    }
  }
  return actions;
}

bool FTUEController::isSkipping() const { return isSkipped_ || wantsRestart_ || FTUESystem::IsFTUEDisabled(); }

engine::Routine FTUEController::run(std::shared_ptr<FTUEController> /*self*/) {
  int32_t number = 0;
  for (const ProtoAction& action : expandMacros()) {
    steps_.push_back(MakeTutorialStep(action.actionType));
    steps_.back()->Bind(*this, action, number++);
  }
  for (size_t i = 0; i < steps_.size(); ++i) {
    const std::shared_ptr<ProtoActionController> step = steps_[i];
    if (step->Data().skip) {
      step->Skipped = true;
      continue;
    }
    while (step->Data().actionType == "ShowTooltip" && engine::input().isTouched() && !isSkipping())
      co_yield engine::NextFrame{};
    if (isSkipping()) step->Skip();
    if (step->IsComplete) continue;
    runStep(*step, &ProtoActionController::Enter);
    while (!step->IsComplete || isSuspended_) {
      co_yield engine::NextFrame{};
      if (!isSuspended_ && isSkipping()) runStep(*step, &ProtoActionController::Skip);
    }
    runStep(*step, &ProtoActionController::Finish);
  }
  undoEverything();
  if (!wantsRestart_) {
    const base::Task<> completing = completeFTUE();
    while (!completing.ended()) co_yield engine::NextFrame{};
  }
  Exit();
}

static base::Task<> trackCompletion(const CityRoot& root, std::string id) {
  try {
    const auto report = StatManager::TrackMilestone(&root, std::move(id), "1");
    co_await report;
  } catch (const std::exception& error) {
    sdk::Log<FTUESystem>::Error("Encountered an error running StatManager.TrackMilestone: {0}", error.what());
  }
}

// Once this is saved, other lessons may follow; the milestone is only for the statistics.
base::Task<> FTUEController::completeFTUE() {
  const std::string id = lesson_.id;
  const auto self = std::static_pointer_cast<FTUEController>(shared_from_this());
  const auto committing = root_.TransactionProcessor->CommitAsync(std::make_shared<CompleteFTUE>(id));
  co_await committing;
  sdk::LogExceptions(trackCompletion(root_, id));
}

void ProtoActionController::Finish() {
  const GameController* top = controller_->Root().InnerToDoList->Controller();
  const std::string screen = top ? top->Name() : "unknown";
  TrackCount({.counter = "ftue",
              .kingdom = screen,
              .phylum = Skipped ? "skip" : "step",
              .class_ = screen,
              .family = screen,
              .genus = std::to_string(stepNumber_)});
}

}  // namespace game
