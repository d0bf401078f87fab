#include "game/ui/screens/to_do_list.h"

#include "engine/device/input.h"
#include "engine/scene/faults.h"
#include "engine/scene/object.h"
#include "game/input/input_system.h"
#include "game/shell/model_root.h"

namespace game {

ToDoList& ToDoList::Instance() { return *ModelRoot::Instance().InnerToDoList; }
ToDoList& ToDoList::OuterInstance() { return *ModelRoot::Instance().OuterToDoList; }

void GameController::Exit() {
  roomHold_.release();  // before the next screen begins, which may need the same place
  if (list_) list_->Continue(*this);
}

ToDoList::ToDoList(engine::SceneObject& host, BackButtonStack& backButton, const ToDoList* outer)
    : host_(host), backButton_(backButton), outerList_(outer) {}

ToDoList::~ToDoList() {
  startRoutine_.stop();
  if (top_) suspended_.push_back(top_);
  for (const auto* list : {&suspended_, &pending_}) {
    for (const Pointer& controller : *list) {
      controller->list_ = nullptr;  // a dialog that is still sliding out may keep it alive
      controller->roomHold_.release();
    }
  }
  setTop(nullptr);
}

// The last call that a controller gets from its list. From then on its `Exit` does nothing.
void ToDoList::endController(const Pointer& controller) {
  controller->list_ = nullptr;
  controller->roomHold_.release();
  engine::guarded(controller->Name(), [&] { controller->Cleanup(); });
}

bool ToDoList::Contains(std::string_view name) const {
  const auto named = [&](const Pointer& controller) { return controller->Name() == name; };
  return (top_ && named(top_)) || std::ranges::any_of(suspended_, named) || std::ranges::any_of(pending_, named);
}

void ToDoList::setTop(Pointer top, bool hasOpenedByItself) {
  top_ = std::move(top);
  InputSystem& input = InputSystem::Instance();
  outerList_ ? input.NoteScreenChange(hasOpenedByItself) : input.ForgetClick();
  (outerList_ ? backButton_.InnerToDoListHandler : backButton_.OuterToDoListHandler) = top_.get();
}

void ToDoList::Add(Pointer controller) {
  const int32_t priority = controller->GetPriority();
  const auto it = std::find_if(pending_.begin(), pending_.end(),
                               [&](const Pointer& other) { return other->GetPriority() < priority; });
  const auto index = it - pending_.begin();
  controller->list_ = this;
  controller->answersTap_ = InputSystem::Instance().IsAnsweringTap();
  if (controller->answersTap_) InputSystem::Instance().ForgetClick();  // although it may have to wait
  pending_.insert(pending_.begin() + index, std::move(controller));
  startIfReady();
}

void ToDoList::Enable() {
  isEnabled_ = true;
  startIfReady();
}

void ToDoList::startIfReady() {
  if (!isEnabled_ || isStarting_ || host_.gone()) return;
  isStarting_ = true;
  const engine::RoutineRef started = host_.start(startUntilSettled());
  if (started) startRoutine_ = started;
}

bool ToDoList::isSettled() const { return pending_.empty() || blocksPriority(pending_.front()->GetPriority()); }

engine::Routine ToDoList::startUntilSettled() {
  while (!isSettled()) {
    engine::guarded("screens", [this] { startNextReady(); });  // an error must not keep all later screens closed
    co_yield engine::NextFrame{};
  }
  isStarting_ = false;
  OnControllerChanged.raise();
  Settled.raise();
}

// Checks waiting controllers in order, until the running one outranks the rest.
void ToDoList::startNextReady() {
  for (size_t i = 0; i < pending_.size() && !blocksPriority(pending_[i]->GetPriority());) {
    const Pointer next = pending_[i];
    auto state = GameController::State::ABORT;
    engine::guarded(next->Name(), [&] { state = next->CheckState(); });
    if (!next->list_) continue;  // it has ended itself
    // A dialog that opens by itself must not cover what the player is touching.
    const bool opensByItself = next->CoversCity() && !next->answersTap_;
    if (state == GameController::State::READY && opensByItself && engine::input().isTouched())
      state = GameController::State::PENDING;
    if (state == GameController::State::PENDING) {
      ++i;
      continue;
    }
    std::erase(pending_, next);
    const bool isDropped = IsLessonOpen() && !next->MayOpenDuringLesson();
    if (state == GameController::State::ABORT || isDropped) {
      endController(next);
    } else {
      enter(next);
    }
  }
}

// Any of the calls here may end a controller, also the new one.
void ToDoList::enter(const Pointer& next) {
  while (const Pointer interrupted = top_) {
    engine::guarded(interrupted->Name(), [&] { interrupted->Suspend(); });
    if (interrupted != top_) continue;  // it has ended; an earlier one may have resumed
    suspended_.insert(suspended_.begin(), interrupted);
    break;
  }
  if (!next->list_) return resumeSuspended();
  setTop(next, next->CoversCity() && !next->answersTap_);
  for (const Pointer& waiting : pending_) waiting->History.push_back(next);
  OnControllerChanged.raise();
  if (next != top_) return;
  // One that fails to start must not block all others.
  if (!engine::guarded(next->Name(), [&] { next->Enter(); })) next->Exit();
  InputSystem::Instance().CancelInput();
}

void ToDoList::Continue(GameController& finished) {
  const Pointer controller = finished.shared_from_this();
  controller->list_ = nullptr;  // the next controller may call its `Exit` once more
  if (controller == top_) {
    resumeSuspended();
  } else {
    std::erase(suspended_, controller);
    std::erase(pending_, controller);
  }
  endController(controller);
}

// The controller that was interrupted last resumes. Without one, those that wait may start.
void ToDoList::resumeSuspended() {
  if (suspended_.empty()) {
    setTop(nullptr);
    startIfReady();
    if (!top_ && isStarting_) OnControllerChanged.raise();  // those that wait aren't ready yet
    return;
  }
  const Pointer resumed = suspended_.front();
  suspended_.erase(suspended_.begin());
  setTop(resumed);
  engine::guarded(resumed->Name(), [&] { resumed->Resume(); });
  OnControllerChanged.raise();
}

}  // namespace game
