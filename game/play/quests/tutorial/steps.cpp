// All steps of lessons. What a step shows stays until another step hides it, or until the lesson ends.
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "engine/ui/pointer/event_system.h"
#include "game/city/board/gameboard_model.h"
#include "game/input/input_system.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/tutorial/focus_rect.h"
#include "game/play/quests/tutorial/ftue_controller.h"
#include "game/play/quests/tutorial/skip_button.h"
#include "game/reports/stat_manager.h"
#include "game/shell/bindable.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/modal_controller.h"
#include "game/ui/screens/scrim.h"
#include "game/ui/widgets/tooltip.h"
#include "sdk/tasks/task.h"

namespace game {

using engine::SceneObject;
using Undone = FTUEController::Undone;

namespace {

// An empty name counts as not found, without a search.
SceneObject* find(const std::string& name) { return name.empty() ? nullptr : engine::World::current().find(name); }

// ---- showing and hiding --------------------------------------------------------------------------------------------

class ShowDialogStep : public ProtoActionController {
 public:
  void Enter() override {
    SceneObject* instance = SpawnFromRecord(data_.protoId, controller_->Root().UIContext->DialogRoot.get());
    // With nothing to show, no callback would ever complete the step and the lesson would stand
    // still. The other steps complete at once for the same reason.
    if (!instance) return completeAtOnce();
    open(*instance, "ShowDialog", std::make_shared<base::Hold>(DialogScrimSystem::GetHandle()));
  }

 protected:
  // Shared by dialogs and arrows. An object without a dialog component gets a simple one, so that
  // showing and hiding work the same way for both. The undo action is registered before Show, and
  // the step completes when Show calls back.
  void open(SceneObject& instance, const char* step, std::shared_ptr<base::Hold> scrim) {
    auto* dialog = instance.get<DialogBase>();
    if (!dialog) dialog = &static_cast<DialogBase&>(instance.add<DialogSimple>());
    dialog->HideImmediate();
    controller_->RegisterUndo(step, [dialog = engine::Ref<DialogBase>(dialog), scrim](Undone undone) {
      // The order counts: the scrim is released and the object destroyed before undone() tells the
      // waiting step that the removal is over.
      const auto finish = [dialog, scrim, undone = std::move(undone)] {
        if (scrim) scrim->release();
        if (dialog) engine::destroy(engine::Ref<SceneObject>(dialog->object()));
        undone();
      };
      if (dialog) {
        dialog->Hide(finish);
      } else {
        // The dialog may be gone by now. The scrim must still be released and the caller told, or
        // the undoing would never end.
        finish();
      }
    });
    dialog->Show(completionCallback());
  }
};

class ShowArrowStep final : public ShowDialogStep {
 public:
  void Enter() override {
    SceneObject* target = find(data_.locator);
    SceneObject* instance =
        target ? SpawnFromRecord(data_.protoId, controller_->Root().UIContext->TooltipRoot.get()) : nullptr;
    if (!instance) return completeAtOnce();
    if (auto* words = instance->get<TooltipViewModel>())
      words->Initialize(*target, {0, 0, 0}, data_.header, data_.body);
    // Null means that there is no scrim to release later.
    open(*instance, "ShowArrow", nullptr);
  }
};

class ShowFocusRectStep final : public ProtoActionController {
 public:
  void Enter() override {
    SceneObject* target = find(data_.locator);
    auto* rect = target ? target->get<engine::Rect>() : nullptr;
    if (!rect || !FocusRect::Instance()) return completeAtOnce();
    // The focus is looked up again when undoing, since the instance found now may no longer exist
    // then.
    controller_->RegisterUndo("ShowFocusRect", [](Undone undone) {
      if (FocusRect* focus = FocusRect::Instance()) {
        focus->Hide(std::move(undone));
      } else {
        undone();
      }
    });
    FocusRect::Instance()->Focus(*rect, data_.durationSeconds, completionCallback());
  }
};

// Shows a bubble. Any touch closes it; a touch on a button presses that button, too, even if it is darkened.
class ShowTooltipStep final : public ProtoActionController {
 public:
  void Enter() override {
    SceneObject* target = find(data_.locator);
    if (!target || data_.body.empty()) return completeAtOnce();
    Tooltip::Show(*target, {0, 0, 0}, data_.protoId, "", data_.body);
    // If no bubble appeared, there is none whose hiding could complete the step.
    if (!Tooltip::Shown()) return completeAtOnce();
    controller_->RegisterUndo("ShowTooltip", [](Undone undone) {
      Tooltip::Hide();
      undone();
    });
    // Every way of closing the bubble ends here: a touch, the timed routine below or an undo. They
    // only hide it, and this event completes the step.
    subscriptions_ += Tooltip::OnTooltipHidden().on(engine::safely(completionCallback()));
    subscriptions_ +=
        controller_->Root().InputSystem->AnyTouch.on(engine::safely([this](const engine::PointerEvent& touch) {
          const auto& hud = controller_->Root().UIContext->HUDRoot;
          if (const auto button = hud ? ButtonUnder(touch.position, *hud) : nullptr)
            controller_->TouchedButton = button;
          Tooltip::Hide();
        }));
    controller_->StartRoutine(giveWay(weak_from_this(), controller_->Root()));
  }
  void Finish() override {
    // The touch handler hides whatever bubble is shown, so a finished step that kept listening
    // could close the bubble of a later one.
    subscriptions_.end();
    ProtoActionController::Finish();
  }

 private:
  // After enough time to read it, closes for a quest's outro or for offline earnings.
  static engine::Routine giveWay(std::weak_ptr<ProtoActionController> self, const CityRoot& root) {
    constexpr double kReadSeconds = 4;
    co_yield engine::Seconds{kReadSeconds};
    // The reading time comes first. If earnings are already waiting after 1 second, the bubble
    // still stays for 4; if they arrive after 10, it closes then. The weak pointer lets the step
    // go while the routine waits.
    const engine::Wait interruption([self, &root] {
      return self.expired() || root.GameboardModel->AreOfflineEarningsWaiting() || root.QuestStory->IsCompletePending();
    });
    co_yield interruption;
    // Hide is not tied to this step, so it is called only while the step is still open.
    if (const auto step = self.lock(); step && !step->IsComplete) Tooltip::Hide();
  }
  base::Subscriptions subscriptions_;
};

// Also runs if the lesson is skipped, as the object must be removed then, too.
class UndoStep final : public ProtoActionController {
 public:
  explicit UndoStep(const char* step) : undoneStep_(step) {}
  void Enter() override { controller_->Undo(undoneStep_, completionCallback()); }
  // Unlike the base method, this leaves IsComplete alone; the callback passed to Undo sets it once
  // the removal is done.
  void Skip() override { Skipped = true; }

 private:
  const char* const undoneStep_;
};

// ---- waiting -------------------------------------------------------------------------------------------------------

class WaitStep final : public ProtoActionController {
 public:
  explicit WaitStep(bool waitsForObject) : waitsForObject_(waitsForObject) {}
  void Enter() override { controller_->StartRoutine(wait(weak_from_this(), data_, waitsForObject_)); }

 private:
  // For a plain wait the duration is the whole wait; for an object it is the time limit, after
  // which the step completes even if nothing was found. With a duration of 1 and frames of 0.25
  // seconds, a plain wait yields four times in the loop and once after it. An object wait with a
  // duration of 0 skips the loop and never searches.
  static engine::Routine wait(std::weak_ptr<ProtoActionController> self, ProtoAction data, bool waitsForObject) {
    for (float secondsLeft = data.durationSeconds; secondsLeft > 0 || !waitsForObject;) {
      if (self.expired() || (waitsForObject && find(data.locator)) || secondsLeft <= 0) break;
      co_yield engine::NextFrame{};
      secondsLeft -= engine::frameSeconds();
    }
    co_yield engine::NextFrame{};
    if (const auto step = self.lock()) step->IsComplete = true;
  }
  const bool waitsForObject_;
};

// Only these can be touched, until one of them was.
class LimitInteractionStep final : public ProtoActionController {
 public:
  void Enter() override {
    InputLimits::Roots roots;
    for (SceneObject* root : engine::World::current().roots()) gather(*root, roots);
    // If no active object bears the name itself, the world's own search gets a try.
    if (SceneObject* atPath = find(data_.locator); roots.empty() && atPath) roots.emplace_back(atPath);
    if (roots.empty()) completeAtOnce();
    // The filter stays set after the step has finished, as BlockInput clears only the list of
    // objects. It therefore tests the weak pointer before it uses the step.
    controller_->AllowInput(std::move(roots), [this, self = weak_from_this()](InputRole role, SceneObject& touched) {
      if (role == InputRole::Click && !self.expired()) {
        IsComplete = true;
        // No screen opens during a lesson, so the button is only pressed afterwards.
        const auto& hud = controller_->Root().UIContext->HUDRoot;
        if (hud && touched.isBelow(*hud) && !ToDoList::Busy()) {
          controller_->TouchedButton = touched;
          // The click has completed the step but is kept from the button, which the controller now
          // remembers.
          return false;
        }
      }
      // Press and release must pass, or no click could come about; any other role is refused.
      return role == InputRole::Click || role == InputRole::Press || role == InputRole::Release;
    });
  }
  void Finish() override {
    // From here on nothing can be touched until another step allows it.
    controller_->BlockInput();
    ProtoActionController::Finish();
  }

 private:
  void gather(SceneObject& object, InputLimits::Roots& roots) const {
    // An inactive object hides its whole branch, so its children are not searched. Below a match
    // the search goes on, so nested objects of the same name are all added.
    if (!object.active() || object.gone()) return;
    if (object.name() == data_.locator) roots.emplace_back(&object);
    for (SceneObject* child : object.children()) gather(*child, roots);
  }
};

// ---- without waiting ------------------------------------------------------------------------------------------------

class PlaySoundStep final : public ProtoActionController {
 public:
  void Enter() override {
    // The step's duration serves as the fade time; the lesson does not wait for the sound to end.
    RaiseAudio({.id = data_.protoId, .fadeSeconds = data_.durationSeconds});
    completeAtOnce();
  }
};

// The milestone is sent in Finish, not in Enter, and nothing waits for the sending. An empty name
// sends nothing, but the step itself is still reported by the base method.
class MilestoneStep final : public ProtoActionController {
 public:
  void Enter() override { completeAtOnce(); }
  void Finish() override {
    if (!data_.milestone.empty()) {
      sdk::LogExceptions(
          StatManager::TrackMilestone(&controller_->Root(), data_.milestone, std::to_string(data_.integer)));
    }
    ProtoActionController::Finish();
  }
};

class NoStep final : public ProtoActionController {
 public:
  void Enter() override { completeAtOnce(); }
};

using Step = std::shared_ptr<ProtoActionController>;
// The arguments are template parameters, so each use is a plain function without captures and fits
// the function pointer in the table.
template <class T, auto... Arguments>
Step make() {
  return std::make_shared<T>(Arguments...);
}
// These are named arrays because a string literal cannot be a template argument. Their text must
// equal the names the steps pass to RegisterUndo, or the matching Hide step would find nothing to
// undo.
constexpr char kArrow[] = "ShowArrow", kDialog[] = "ShowDialog", kFocus[] = "ShowFocusRect", kTooltip[] = "ShowTooltip";

constexpr struct {
  std::string_view name;
  Step (*make)();
} kSteps[] = {{kArrow, make<ShowArrowStep>},
              {kDialog, make<ShowDialogStep>},
              {kFocus, make<ShowFocusRectStep>},
              {kTooltip, make<ShowTooltipStep>},
              {"HideArrow", make<UndoStep, kArrow>},
              {"HideDialog", make<UndoStep, kDialog>},
              {"HideFocusRect", make<UndoStep, kFocus>},
              {"HideTooltip", make<UndoStep, kTooltip>},
              {"WaitForDurationSeconds", make<WaitStep, false>},
              {"WaitForLocator", make<WaitStep, true>},
              {"LimitInteraction", make<LimitInteractionStep>},
              {"PlaySoundAction", make<PlaySoundStep>},
              {"StatTrackMilestone", make<MilestoneStep>},
              {"LogMessage", make<NoStep>},
              {"ErrorAction", make<NoStep>}};
// Names and order must match the list in the records; a step added to only one of them stops the
// build.
static_assert(std::ranges::equal(kSteps, kTutorialSteps, {}, [](const auto& step) { return step.name; }));

}  // namespace

std::shared_ptr<ProtoActionController> MakeTutorialStep(const std::string& actionType) {
  for (const auto& step : kSteps) {
    if (step.name == actionType) return step.make();
  }
  return std::make_shared<NoStep>();
}

}  // namespace game

AUTHORED(BypassForcedInputFlows);

namespace game {

void RegisterForcedInput() { engine::registerComponent<BypassForcedInputFlows>(); }

}  // namespace game
