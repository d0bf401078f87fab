// Decides what has the player's attention. Every screen, dialog and mode of play is a `GameController` that waits in a
// list; only one runs at a time. A more important one interrupts it, and hands back when it ends:
//
//   ToDoList::Instance().Add(std::make_shared<SettingsDialog>());
//
// The outer list holds only lessons and the developer's menu. While one of them runs, it controls touches and the
// back key, and controllers of the inner list that become ready are dropped, unless they `MayOpenDuringLesson`.
#pragma once

#include <memory>
#include <string>

#include "base/data/event.h"
#include "base/data/hold.h"
#include "engine/scene/routine.h"
#include "game/input/input_limits.h"
#include "game/ui/screens/back_button.h"

namespace game {

class ToDoList;

class GameController : public IBackButtonHandler, public std::enable_shared_from_this<GameController> {
 public:
  enum Priority : int32_t { LOW, MID, INSPECT, MINIGAME, HIGH, EXITGAME, MAX, SUPERMAX };
  enum class State : int32_t { PENDING, READY, ABORT };  // not yet; may run; must not run any more

  virtual std::string Name() const = 0;
  virtual int32_t GetPriority() const = 0;
  virtual State CheckState() { return State::READY; }
  virtual bool MayOpenDuringLesson() const { return false; }
  virtual bool CoversCity() const { return false; }  // true for dialogs
  virtual void Enter() = 0;
  virtual void Suspend() {}
  virtual void Resume() {}
  virtual void Exit();       // called by the controller itself when it is done
  virtual void Cleanup() {}  // the last call from its list
  bool OnBackButton() override { return false; }
  // What can be touched while it runs: these objects and all below them. Null: everything.
  virtual const InputLimits::Roots* EnabledUI() const { return nullptr; }
  virtual bool FilterInput(InputRole, engine::SceneObject&) { return true; }

  std::vector<std::weak_ptr<GameController>> History;  // controllers that ran while it waited

 protected:
  base::Hold roomHold_;  // what has stepped aside for it; released when the screen ends, for whatever reason

 private:
  friend class ToDoList;
  ToDoList* list_ = nullptr;
  bool answersTap_ = false;  // a click has asked for it
};

class ToDoList {
 public:
  // `ModelRoot::InnerToDoList` and `OuterToDoList`, for code that isn't given a `ModelRoot`.
  static ToDoList& Instance();  // for all ordinary screens
  static ToDoList& OuterInstance();
  static bool Busy() { return Instance().top_ != nullptr; }

  // `host` must outlive this. The inner list gets the outer one.
  ToDoList(engine::SceneObject& host, BackButtonStack& backButton, const ToDoList* outer = nullptr);
  ~ToDoList();
  ToDoList(const ToDoList&) = delete;

  void Add(std::shared_ptr<GameController> controller);  // a ready one starts inside the call
  void Enable();                                         // until then all wait
  void Continue(GameController& finished);               // for `GameController::Exit`

  GameController* Controller() const { return top_.get(); }
  bool IsLessonOpen() const { return outerList_ && outerList_->top_; }  // or the developer's menu is open
  bool IsOnTop(std::string_view name) const { return top_ && top_->Name() == name; }
  bool Contains(std::string_view name) const;  // it runs, was interrupted, or waits
  base::Event<> OnControllerChanged;           // another one may be running now
  base::Event<> Settled;                       // nothing that waits can run any more

 private:
  using Pointer = std::shared_ptr<GameController>;
  void startIfReady();
  void endController(const Pointer& controller);
  engine::Routine startUntilSettled();
  bool isSettled() const;
  void startNextReady();
  void enter(const Pointer& next);
  void setTop(Pointer top, bool hasOpenedByItself = false);
  void resumeSuspended();
  bool blocksPriority(int32_t priority) const { return top_ && top_->GetPriority() >= priority; }

  engine::SceneObject& host_;
  BackButtonStack& backButton_;
  const ToDoList* const outerList_;
  engine::RoutineRef startRoutine_;
  Pointer top_;
  std::vector<Pointer> suspended_;  // the one interrupted last is first
  std::vector<Pointer> pending_;    // the most important first, equal ones in order of arrival
  bool isEnabled_ = false, isStarting_ = false;
};

}  // namespace game
